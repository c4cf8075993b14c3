/*
 * Turns a refused group text request into a sentence for the person. A known code decides the
 * wording, and otherwise the status does, with the server's message as a help.
 */
import { failureSentence, shortMessage } from '#main/core/api/failureSentence.ts'

const FORBIDDEN = 'Only owners and admins can send group texts. Ask one of them to send it.'

/**
 * The codes are matched exactly, upper and lower case included. A Map also keeps a code such as
 * constructor from finding an inherited property.
 */
const SENTENCES = new Map(
  Object.entries({
    QUIET_HOURS: 'That time is in quiet hours, when texts don’t go out. Pick a time in the sending window.',
    NO_RECIPIENTS: 'Nobody in this audience can be texted from this line.',
    DAILY_LIMIT: 'That’s more people than a practice can text in one day. Pick a smaller audience.',
    TEXTING_STILL_PAUSED: 'Outgoing texts are still paused for today. Resume after they reset.',
    SMS_NOT_ENABLED: 'Texting isn’t approved on this line yet. To reach people now, call them from Schedule.',
    LIST_NOT_FOUND: 'That list was deleted.',
    NOT_FOUND: 'This group text wasn’t found.',
    ALREADY_DONE: 'This group text has finished sending.',
    NOT_PAUSED: 'Only a paused group text can be resumed.',
    CANCEL_NOT_ALLOWED: 'Appointments can only be cancelled for a closure or a clinician who’s out.',
    GROUP_VISIT_NOT_FOUND: 'That group visit wasn’t found. It may have been cancelled or moved.',
    NO_BOOKING_LINK: 'There’s no booking page to link to yet. Remove {booking_link} or set up booking first.',
    QUEUE_UNAVAILABLE: 'Sending couldn’t be queued. Try again in a minute.',
    rate_limited: 'Too many tries right now. Wait a minute and try again.',
    FORBIDDEN,
  }),
)

/**
 * Taken from the map, so a code added there is listed here as well.
 */
export const BULK_ERROR_CODES = [...SENTENCES.keys()]

export function bulkErrorFrom(status: number, code: string | null, message: string | null): string {
  if (code === 'NO_SESSION') return failureSentence(status)
  // The server's message names the limit.
  const own = code === 'DAILY_LIMIT' ? shortMessage(message) : null
  // The order matters: a daily limit without a usable message falls back to its sentence above,
  // and a 403 gets the general wording only when its code is unknown.
  return own ?? SENTENCES.get(code ?? '') ?? (status === 403 ? FORBIDDEN : failureSentence(status, message))
}
