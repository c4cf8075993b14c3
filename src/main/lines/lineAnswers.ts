import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import { apiErrorText } from '#shared/apiErrorText.ts'
import { listOf, recordOf } from '#shared/read.ts'

/** An id as a part of a path; an empty one or a dot would name something else than what was meant. */
export function idInPath(id: unknown): string {
  if (typeof id !== 'string' || /^\.{0,2}$/.test(id)) throw new Error('Invalid id')
  return encodeURIComponent(id)
}

export const linePath = (lineId: string, rest = '') => `/lines/${idInPath(lineId)}${rest}`

/** For operations whose refusal is told by its status alone; a request without an answer says so itself. */
export function failure(tag: string, { status, data }: ServiceAnswer): Error {
  return new Error(status >= 400 ? `${tag}:${status}` : apiErrorText(tag, status, data))
}

/** Whether someone is on a line; null when there is no telling. */
export async function membership(request: ApiRequest, lineId: string, userId: string): Promise<boolean | null> {
  const { outcome, data } = await request(linePath(lineId, '/members'))
  const { members } = recordOf(data)
  if (outcome !== 'done' || !Array.isArray(members)) return null
  return userId !== '' && listOf(members).some((member) => recordOf(member).user_id === userId)
}
