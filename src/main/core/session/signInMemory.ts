import type { MetaStore } from '#main/core/database/metaStore.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

/** Who signed in last. Sign-out keeps it, so that a shared computer knows whose device identity is whose. */
export interface SignInAccount {
  sub: string
  practiceId: string | null
}

export const LAST_SIGN_IN = 'last_sign_in'
export const LAST_SESSION_IDENTITY = 'last_session_identity'

/** Records from before people were told apart lack the person. Null for one that is missing or damaged. */
export function readSignIn(meta: MetaStore, key: string): { sub: string | null; practiceId: string | null } | null {
  try {
    const record = recordOf(JSON.parse(meta.get(key) ?? ''))
    return { sub: textOrNull(record.sub), practiceId: textOrNull(record.practice_id) }
  } catch {
    return null
  }
}

export function readAccount(meta: MetaStore, key: string): SignInAccount | null {
  const record = readSignIn(meta, key)
  return record?.sub ? { sub: record.sub, practiceId: record.practiceId } : null
}

export function writeAccount(meta: MetaStore, key: string, { sub, practiceId }: SignInAccount): void {
  meta.set(key, JSON.stringify({ sub, practice_id: practiceId }))
}
