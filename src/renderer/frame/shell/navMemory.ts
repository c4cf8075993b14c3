import { keepItem } from '#renderer/data/kept/keptItems.ts'
import { recordOf } from '#shared/values/read.ts'

import type { OptionalRoute } from './feature.ts'

const REMEMBERED = ['phone', 'forms', 'payments', 'forms-newsletters'] as const satisfies readonly (
  | 'phone'
  | 'forms'
  | OptionalRoute
)[]

/** Which groups this person has folded or opened in this practice, and which optional pages the practice last had. */
export type NavMemory = { readonly [Name in (typeof REMEMBERED)[number]]?: boolean | undefined }

/** A hash of the person and the practice, so that neither is stored in the clear. */
function navMemoryKey(userKey: string): string {
  let hash = 5381
  for (const char of userKey) hash = (hash * 33 + (char.codePointAt(0) ?? 0)) % 2 ** 32
  return `kivo.navGroups.${hash.toString(36)}`
}

export function readNavMemory(userKey: string): NavMemory {
  try {
    const stored = recordOf(JSON.parse(localStorage.getItem(navMemoryKey(userKey)) ?? '{}'))
    return Object.fromEntries(
      REMEMBERED.flatMap((name) => (typeof stored[name] === 'boolean' ? [[name, stored[name]]] : [])),
    )
  } catch {
    return {}
  }
}

export function writeNavMemory(userKey: string, changes: NavMemory): NavMemory {
  const memory = { ...readNavMemory(userKey), ...changes }
  try {
    keepItem(navMemoryKey(userKey), JSON.stringify(memory))
  } catch {
    // It then holds for this run.
  }
  return memory
}
