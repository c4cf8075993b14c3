import { isEmergencyTextRefusal, textRefusalFor } from '#shared/calls/emergencyWording.ts'
import type { BroadcastResult } from '#shared/messages/bulkTexts.ts'
import type { CancelledTexts, SentMessage } from '#shared/messages/messages.ts'
import { plural } from '#shared/values/words.ts'

export const ENTER_HINT = 'Enter sends. Shift+Enter starts a new line.'

const SERVER_REFUSAL = 'Texts can’t reach emergency services. Call instead.'
const TOO_MANY_TEXTS = 'Too many texts at once. Wait a moment and try again.'

/** The text was meant for an emergency number: the screens noticed ("refused") or the service did. */
type EmergencyRefusal = { kind: 'refused' } | { kind: 'server-refused'; message: string }

function serverRefusal(answer: SentMessage | BroadcastResult): EmergencyRefusal | null {
  if (!isEmergencyTextRefusal(answer.error_code)) return null
  return { kind: 'server-refused', message: answer.error_message || SERVER_REFUSAL }
}

const isoTime = (at: number | null | undefined) => (at ? new Date(at).toISOString() : undefined)

export async function sendOneText(
  lineId: string,
  phone: string,
  body: string,
  sendAt?: number | null,
  fileIds?: string[],
  isReply?: boolean,
): Promise<EmergencyRefusal | { kind: 'sent'; sent: SentMessage }> {
  if (textRefusalFor(phone)) return { kind: 'refused' }
  const sent = await window.kivo.messages.send(lineId, phone, body, undefined, isoTime(sendAt), fileIds, isReply)
  return serverRefusal(sent) ?? { kind: 'sent', sent }
}

/** For a text outside a conversation: whether it went out, as a result that `useAction` and `settle` read. */
export async function textOutcome(lineId: string, phone: string, body: string, sendAt?: number | null) {
  const outcome = await sendOneText(lineId, phone, body, sendAt, undefined, false)
  if (outcome.kind === 'refused') return { ok: false }
  if (outcome.kind === 'server-refused') return { ok: false, message: outcome.message }
  const { status, error_code: code, error_message: message } = outcome.sent
  return status === 'failed' || status === 'rejected' || code ? { ok: false, code, message } : { ok: true }
}

export async function sendManyTexts(
  lineId: string,
  phones: string[],
  body: string,
  sendAt?: number | null,
): Promise<EmergencyRefusal | { kind: 'broadcast'; result: BroadcastResult }> {
  if (phones.some(textRefusalFor)) return { kind: 'refused' }
  const result = await window.kivo.lines.sendBroadcast(lineId, phones, body, isoTime(sendAt))
  return serverRefusal(result) ?? { kind: 'broadcast', result }
}

/** The sentence for a send that threw. */
export const sendFailureText = (error: unknown, otherwise: string): string =>
  /429|rate limit/i.test(String(error)) ? TOO_MANY_TEXTS : otherwise

export function cancelManyNotice({ cancelled, alreadySent, failed }: CancelledTexts): { ok: boolean; text: string } {
  const parts = [
    cancelled > 0 && `Cancelled ${plural(cancelled, 'text')}.`,
    alreadySent > 0 && `${plural(alreadySent, 'text')} had already gone out.`,
    failed > 0 && `${plural(failed, 'text')} couldn’t be cancelled and will still go out unless you try again.`,
  ]
  return { ok: failed === 0, text: parts.filter(Boolean).join(' ') || 'Nothing to cancel.' }
}
