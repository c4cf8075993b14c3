import type { ApiRequest, ServiceCall } from '#main/core/signedInRequest.ts'
import { recordOf } from '#shared/read.ts'

import { bodyOrThrow, type Failing } from './bodyOrThrow.ts'

/** An id as a part of a path; an empty one or a dot would name something else than what was meant. */
export function idInPath(id: unknown): string {
  if (typeof id !== 'string' || /^\.{0,2}$/.test(id)) throw new Error('Invalid id')
  return encodeURIComponent(id)
}

export const linePath = (lineId: string, rest = '') => `/lines/${idInPath(lineId)}${rest}`

/** What is about to be saved. A page's mistake must not wipe what is stored; null clears it on purpose. */
export function settingsFrom(value: unknown): object | null {
  if (typeof value !== 'object') throw new Error('Invalid settings')
  return value
}

export interface AskDeps {
  request: ApiRequest
  /** Rejects when nobody is signed in. */
  requireSession: () => Promise<unknown>
}

/** One call to the service: the body of what was done, or the error that its screen reads. */
export function createAsk({ request, requireSession }: AskDeps) {
  return async (path: string, tag: string, failing: Failing, call?: ServiceCall): Promise<unknown> => {
    await requireSession()
    return bodyOrThrow(tag, await request(path, call), failing)
  }
}

/** What most answers carry their record in. */
export const recordIn = (body: unknown): unknown => recordOf(body).data ?? null

/** Whether someone is on a line; null when there is no telling. */
export async function membership(request: ApiRequest, lineId: string, userId: string): Promise<boolean | null> {
  const { outcome, data } = await request(linePath(lineId, '/members'))
  const { members } = recordOf(data)
  if (outcome !== 'done' || !Array.isArray(members)) return null
  return userId !== '' && members.some((member) => recordOf(member).user_id === userId)
}
