/*
 * Sorts refused template writes into the problems that the screens know, holds a sentence for
 * each, and decides when the service's own sentence may be shown instead.
 */
import { CONFLICT_TEXT, MEMBER_NOTE, type TemplateProblem } from '#shared/email/emailTemplates.ts'
import { textOrNull } from '#shared/values/read.ts'

export const WRITE_TEXT: Record<TemplateProblem, string> = {
  template_changed: CONFLICT_TEXT,
  template_in_use: 'An automatic email uses this template, so it can’t be removed.',
  template_secure_only: 'This template can only be sent as a secure message.',
  template_invalid: 'This template can’t be saved. Check what you entered.',
  not_allowed: MEMBER_NOTE,
  not_found: 'This template isn’t there any more. Reload the list.',
  offline: 'You’re offline. Your changes are saved on this computer; save again when you’re back online.',
  unknown: 'Kivo can’t tell whether this was saved. Check your connection, then save again.',
  failed: 'Couldn’t save. Try again.',
}

export function writeProblemOf(status: number, code: unknown): TemplateProblem {
  // These two codes count only with a 409; a 409 with an unfamiliar code ends as failed. The next
  // test must come before the one for 422, which would turn template_secure_only into
  // template_invalid.
  if (status === 409 && (code === 'template_changed' || code === 'template_in_use')) return code
  if (code === 'template_secure_only') return code
  if (status === 422) return 'template_invalid'
  if (status === 403) return 'not_allowed'
  return status === 404 ? 'not_found' : 'failed'
}

const MAX_MESSAGE_CHARS = 200

/** The service's own sentence, unless it is too long to read or holds markup. */
export function safeServerText(message: unknown): string | null {
  const text = textOrNull(message)
  // Null sends the caller to its own wording. A text of 200 characters passes and one of 201
  // doesn't; an angle bracket rules out the whole text.
  return text && text.length <= MAX_MESSAGE_CHARS && !/[<>]/.test(text) ? text : null
}
