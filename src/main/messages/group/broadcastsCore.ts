/*
 * Sends one text to many recipients through the service and turns the answer into a result for the
 * screens. A send whose answer is lost stays unsettled: when the same text is sent again, the
 * copies on the line's feed are looked at first, and it is posted again only if they show no trace
 * of it. Known refusals and unknown outcomes come back as results, while other failures throw.
 */
import { byStatus } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, type AskDeps } from '#main/core/api/createAsk.ts'
import { linePath } from '#main/core/api/paths.ts'
import { saysWhetherOk, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { unsettled } from '#main/core/unsettled.ts'
import type { SentCopies } from '#main/lines/sentCopies.ts'
import { isEmergencyTextRefusal } from '#shared/calls/emergencyWording.ts'
import { samePhone } from '#shared/clients/phone.ts'
import type { BroadcastResult, RecipientCheck } from '#shared/messages/bulkTexts.ts'
import { errorIn, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull, textsIn } from '#shared/values/read.ts'

/**
 * Used twice: the request is told to expect these codes, and sendBroadcast returns them as results
 * instead of throwing.
 */
const REFUSALS = ['texting_paused', 'no_sendable_recipients'] as const

const NOBODY: RecipientCheck = { opted_out: [], blocked: [] }

export interface BroadcastsDeps extends AskDeps {
  unsettled: Pick<typeof unsettled, 'send'>
  sentCopies: SentCopies
}

/** One text to many, each of whom gets it in a conversation of their own. */
export function createBroadcasts({ request, requireSession, unsettled, sentCopies }: BroadcastsDeps) {
  const ask = createAsk({ request, requireSession })

  async function sendBroadcast(
    lineId: string,
    recipients: string[],
    body: string,
    sendAt?: string,
  ): Promise<BroadcastResult> {
    await requireSession()
    const path = linePath(lineId, '/sms/broadcast')
    const text = { recipients, body, ...(sendAt ? { send_at: sendAt } : {}) }
    // The content identifies the text, so a changed recipient, wording or time makes it a
    // different one. The sender posts the stored body, which keeps a repeat identical to the first
    // request, and the last callback looks only for copies since that first attempt.
    const answer = await unsettled.send(
      { operation: 'broadcast', target: lineId, content: text, outlivesRestart: true },
      () => text,
      (sent) => request(path, { method: 'POST', body: sent.body, refusals: REFUSALS, usable: saysWhetherOk }),
      (sent) => whatArrived(lineId, text, sent.at),
    )
    if (answer.outcome === 'done') return sentResult(answer.data, Boolean(sendAt))
    const code = codeIn(answer)
    // This comes before the refusals because a lost answer proves no failure. Failed stays 0, and
    // sent holds the copies found so far, such as 1 of 2.
    if (answer.outcome === 'unknown') return { ...refusedResult(answer, 'UNKNOWN', 0), sent: sentIn(answer.data) }
    if (oneOf(REFUSALS, code) || isEmergencyTextRefusal(code)) return refusedResult(answer, code, recipients.length)
    throw byStatus('broadcast_failed', answer)
  }

  /** What became of a text whose answer was lost; null when no copy of it has come back. */
  async function whatArrived(
    lineId: string,
    { recipients, body }: { recipients: string[]; body: string },
    since: number,
  ): Promise<ServiceAnswer | null> {
    // The feed holds other texts of the line too, so a copy counts only if both its wording, apart
    // from outer spaces, and its number match.
    const copies = (await sentCopies(lineId, since)).filter(
      (copy) => copy.body.trim() === body.trim() && recipients.some((to) => samePhone(to, copy.to)),
    )
    if (copies.length === 0) return null
    // If the check fails, nobody counts as skipped. A recipient without a copy then keeps the
    // outcome unknown, which is the cautious side.
    const { opted_out, blocked } = await checkRecipients(lineId, recipients).catch(() => NOBODY)
    const skipped = [
      ...opted_out.map((to) => ({ to, reason: 'opted_out' })),
      ...blocked.map((to) => ({ to, reason: 'blocked' })),
    ]
    // Skipped recipients are taken out before counting, since no copy of theirs will ever come.
    // With three recipients, one of them opted out, two copies make the text whole.
    const results = recipients
      .filter((to) => !skipped.some((one) => samePhone(one.to, to)))
      .map((to) => {
        const copy = copies.find((one) => samePhone(one.to, to))
        return { to, ok: copy !== undefined, telnyx_message_id: copy?.telnyx_message_id }
      })
    const sent = results.filter((one) => one.ok).length
    // The result has the shape of the service's own answer, so sendBroadcast reads both in the
    // same way.
    const isWhole = sent === results.length
    // Copies may still be on their way, so a missing one doesn't mean that nothing was sent.
    return { status: 200, outcome: isWhole ? 'done' : 'unknown', data: { ok: isWhole, sent, skipped, results } }
  }

  /** The recipients that a broadcast would skip. */
  async function checkRecipients(lineId: string, recipients: string[]): Promise<RecipientCheck> {
    const call = { method: 'POST', body: { recipients } }
    const found = recordOf(
      await ask(linePath(lineId, '/sms/recipients/check'), 'recipients_check_failed', byStatus, call),
    )
    return { opted_out: textsIn(found.opted_out), blocked: textsIn(found.blocked) }
  }

  return { sendBroadcast, checkRecipients }
}

const codeIn = ({ data }: ServiceAnswer) => textOrNull(errorIn(data).code)

/**
 * An answer without a number counts as nobody sent.
 */
const sentIn = (data: unknown) => numberOrNull(recordOf(data).sent) ?? 0

function skippedIn(data: unknown): BroadcastResult['skipped'] {
  return listOf(recordOf(data).skipped)
    .map(recordOf)
    .map(({ to, reason }) => ({ to: textOf(to), reason: textOf(reason) }))
}

function sentResult(data: unknown, scheduled: boolean): BroadcastResult {
  const answer = recordOf(data)
  const results = listOf(answer.results).map(recordOf)
  // An item without the field adds an empty list, which flattening removes, so the ids may be
  // fewer than the items.
  const idsOf = (items: Record<string, unknown>[], field: string) =>
    items.flatMap((item) => textOrNull(item[field]) ?? [])
  // Results are matched against true and false exactly, so an item without a clear ok lands in
  // neither list. Ids are given only for a scheduled text, as one sent at once can't be cancelled
  // any more.
  return {
    ok: answer.ok === true,
    sent: sentIn(data),
    failed: numberOrNull(answer.failed) ?? 0,
    skipped: skippedIn(data),
    scheduled,
    textingPaused: answer.texting_paused === true,
    error_code: null,
    error_message: null,
    not_sent: idsOf(
      results.filter((item) => item.ok === false),
      'to',
    ),
    scheduled_ids: scheduled
      ? idsOf(
          results.filter((item) => item.ok === true),
          'telnyx_message_id',
        )
      : [],
  }
}

/**
 * The code is passed in because UNKNOWN replaces whatever the answer says, while the message and
 * the skipped recipients still come from the answer itself.
 */
function refusedResult(answer: ServiceAnswer, code: string | null, failed: number): BroadcastResult {
  return {
    ok: false,
    sent: 0,
    failed,
    skipped: skippedIn(answer.data),
    scheduled: false,
    textingPaused: code === 'texting_paused',
    error_code: code,
    error_message: textOrNull(errorIn(answer.data).message),
  }
}
