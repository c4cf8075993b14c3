/*
 * Sends texts through window.kivo and turns each answer into a small result that the caller can
 * branch on. Single and group texts are first checked here for emergency numbers, and a refusal in
 * the service's answer then counts the same way. A group goes through sendToEach, which chooses
 * between a broadcast and a plain send. Times come in as milliseconds and leave as ISO strings. An
 * error thrown by a send passes through to the caller, who can word it with sendFailureText.
 */
import { skippedPeople } from '#renderer/messages/newText/recipients.ts'
import { isEmergencyTextRefusal, textRefusalFor } from '#shared/calls/emergencyWording.ts'
import type { BroadcastResult } from '#shared/messages/bulkTexts.ts'
import type { CancelledTexts, SentMessage } from '#shared/messages/messages.ts'
import { plural } from '#shared/values/words.ts'

export const ENTER_HINT = 'Enter sends. Shift+Enter starts a new line.'

const SERVER_REFUSAL = 'Texts can’t reach emergency services. Call instead.'
const TOO_MANY_TEXTS = 'Too many texts at once. Wait a moment and try again.'

/** The text was meant for an emergency number: the screens noticed ("refused") or the service did. */
type EmergencyRefusal = { kind: 'refused' } | { kind: 'server-refused'; message: string }

/**
 * Null lets the callers fall through with ?? to their ordinary result.
 */
function serverRefusal(answer: SentMessage | BroadcastResult): EmergencyRefusal | null {
  if (!isEmergencyTextRefusal(answer.error_code)) return null
  return { kind: 'server-refused', message: answer.error_message || SERVER_REFUSAL }
}

/**
 * Null, undefined and 0 all give undefined, so the text goes without a time.
 */
const isoTime = (at: number | null | undefined) => (at ? new Date(at).toISOString() : undefined)

export async function sendOneText(
  lineId: string,
  phone: string,
  body: string,
  sendAt?: number | null,
  fileIds?: string[],
  isReply?: boolean,
): Promise<EmergencyRefusal | { kind: 'sent'; sent: SentMessage }> {
  // Comes before the send, so a number refused here never reaches the service.
  if (textRefusalFor(phone)) return { kind: 'refused' }
  const sent = await window.kivo.messages.send(lineId, phone, body, undefined, isoTime(sendAt), fileIds, isReply)
  return serverRefusal(sent) ?? { kind: 'sent', sent }
}

/**
 * An error code counts as a failure whatever the status says.
 */
const hasFailed = ({ status, error_code }: SentMessage) => status === 'failed' || status === 'rejected' || !!error_code

/** For a text outside a conversation: whether it went out, as a result that `useAction` and `settle` read. */
export async function textOutcome(lineId: string, phone: string, body: string, sendAt?: number | null) {
  const outcome = await sendOneText(lineId, phone, body, sendAt, undefined, false)
  if (outcome.kind === 'refused') return { ok: false }
  if (outcome.kind === 'server-refused') return { ok: false, message: outcome.message }
  const { error_code: code, error_message: message } = outcome.sent
  return hasFailed(outcome.sent) ? { ok: false, code, message } : { ok: true }
}

/** The same words to each. What the service sends to one person alone would count as the answer to their last text. */
export async function sendToEach(
  lineId: string,
  phones: string[],
  body: string,
  sendAt?: number | null,
): Promise<BroadcastResult> {
  // A check that fails becomes null, then an empty object below, so it doesn't hold up the send.
  const check = phones.length > 1 ? await window.kivo.lines.checkRecipients(lineId, phones).catch(() => null) : null
  const skipped = skippedPeople(phones, check ?? {}).map(({ phone: to, reason }) => ({ to, reason }))
  // With three numbers of which two are skipped, `only` is the third and `others` is empty, so it
  // gets a plain send. With nobody left, or two or more, the whole list goes to the broadcast,
  // skipped numbers included.
  const [only, ...others] = phones.filter((phone) => skipped.every(({ to }) => to !== phone))
  if (!only || others.length > 0) return window.kivo.lines.sendBroadcast(lineId, phones, body, isoTime(sendAt))
  const sent = await window.kivo.messages.send(lineId, only, body, undefined, isoTime(sendAt), undefined, false)
  const failed = hasFailed(sent)
  // Gives the single answer the shape of a broadcast's, so callers needn't know which way the text
  // went.
  return {
    ok: !failed,
    sent: failed ? 0 : 1,
    failed: failed ? 1 : 0,
    skipped,
    scheduled: !!sendAt,
    textingPaused: false,
    error_code: failed ? (sent.error_code ?? 'NOT_SENT') : null,
    error_message: sent.error_message,
  }
}

export async function sendManyTexts(
  lineId: string,
  phones: string[],
  body: string,
  sendAt?: number | null,
): Promise<EmergencyRefusal | { kind: 'broadcast'; result: BroadcastResult }> {
  // One emergency number stops the whole group before anything goes out.
  if (phones.some(textRefusalFor)) return { kind: 'refused' }
  const result = await sendToEach(lineId, phones, body, sendAt)
  return serverRefusal(result) ?? { kind: 'broadcast', result }
}

/** The sentence for a send that threw. */
export const sendFailureText = (error: unknown, otherwise: string): string =>
  /429|rate limit/i.test(String(error)) ? TOO_MANY_TEXTS : otherwise

export function cancelManyNotice({ cancelled, alreadySent, failed }: CancelledTexts): { ok: boolean; text: string } {
  // A count of 0 leaves false, which the filter drops. Only failures make the result not ok: 2
  // cancelled and 1 already sent is still ok, in two sentences.
  const parts = [
    cancelled > 0 && `Cancelled ${plural(cancelled, 'text')}.`,
    alreadySent > 0 && `${plural(alreadySent, 'text')} had already gone out.`,
    failed > 0 && `${plural(failed, 'text')} couldn’t be cancelled and will still go out unless you try again.`,
  ]
  return { ok: failed === 0, text: parts.filter(Boolean).join(' ') || 'Nothing to cancel.' }
}
