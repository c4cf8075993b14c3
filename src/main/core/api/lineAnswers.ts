import type { ApiRequest, ServiceCall } from '#main/core/signedInRequest.ts'
import { recordOf } from '#shared/read.ts'

import { bodyOrThrow, type Failing } from './bodyOrThrow.ts'

/** Encodes an id as a path segment. An empty id or a dot would address another resource, so they are refused. */
export function idInPath(id: unknown): string {
  if (typeof id !== 'string' || /^\.{0,2}$/.test(id)) throw new Error('Invalid id')
  return encodeURIComponent(id)
}

export const linePath = (lineId: string, rest = '') => `/lines/${idInPath(lineId)}${rest}`

/** Validates settings before a save, so that a page's mistake can't wipe them. Null clears them on purpose. */
export function settingsFrom(value: unknown): object | null {
  if (typeof value !== 'object') throw new Error('Invalid settings')
  return value
}

export interface AskDeps {
  request: ApiRequest
  /** Rejects when nobody is signed in. */
  requireSession: () => Promise<unknown>
}

/** One request to the service: resolves with the body on success, or throws the error that the screen shows. */
export function createAsk({ request, requireSession }: AskDeps) {
  return async (path: string, tag: string, failing: Failing, call?: ServiceCall): Promise<unknown> => {
    await requireSession()
    return bodyOrThrow(tag, await request(path, call), failing)
  }
}

/** Unwraps the record from the envelope that most responses use. */
export const recordIn = (body: unknown): unknown => recordOf(body).data ?? null

/** Whether someone is a member of a line; null when it can't be determined. */
export async function membership(request: ApiRequest, lineId: string, userId: string): Promise<boolean | null> {
  const { outcome, data } = await request(linePath(lineId, '/members'))
  const { members } = recordOf(data)
  if (outcome !== 'done' || !Array.isArray(members)) return null
  return userId !== '' && members.some((member) => recordOf(member).user_id === userId)
}
