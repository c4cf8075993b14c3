/*
 * Turns a failed response into an Error whose message can be shown as it stands. The status
 * decides first, then a known code, then the service's own message, and last a general sentence.
 */
import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { errorIn } from '#shared/values/read.ts'

const MESSAGES = new Map([
  ['ADMIN_REQUIRED', 'Only owners and admins can change quick replies.'],
  ['QUICK_REPLIES_FULL', 'You can have up to 50 quick replies. Delete one to add another.'],
  ['NOT_FOUND', 'Someone else deleted this reply. The list is up to date now.'],
  ['LABEL_TOO_LONG', 'Labels can be up to 40 characters.'],
  ['BODY_TOO_LONG', 'Messages can be up to 1000 characters.'],
])

/** The message that the person sees when a change of the quick replies failed. */
export function errorOf({ status, data }: ApiResponse): Error {
  const { code, message } = errorIn(data)
  return new Error(sentenceFor(status, typeof code === 'string' ? code : '', message))
}

function sentenceFor(status: number, code: string, message: unknown): string {
  if (status === 0) return 'You’re offline. Try again when you’re connected.'
  // Codes are compared exactly, so a 404 with 'not_found' ends here as well.
  if (status === 404 && code !== 'NOT_FOUND') return 'This needs a newer Kivo server.'
  // An empty message is kept, because only a message that isn't a string gets the general
  // sentence.
  return MESSAGES.get(code) ?? (typeof message === 'string' ? message : 'Something went wrong. Try again.')
}
