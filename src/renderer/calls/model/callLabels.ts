// The short phrases that subtitles, steps and history rows are put together from.
import type { AiTransfer, CallHistoryRow } from '#shared/calls/callHistory.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { dots, firstName, fmtClock } from '#shared/values/words.ts'

import type { CallItem } from './callItems.ts'

export function fmtDuration(seconds: number | null | undefined): string {
  if (!seconds) return ''
  return seconds >= 60 ? `${Math.floor(seconds / 60)} min` : `${seconds} s`
}

const first = (name: string | null | undefined) => name?.trim().split(/\s/, 1)[0] || null
const by = (action: string, name: string | null | undefined) => (name ? `${action} by ${name}` : action)

/** Who placed the call that followed. The service names whoever called back first, and a colleague may have called since. */
export const followedBy = ({ called_back_at, called_back_by_name, followed_by }: CallHistoryRow): string | undefined =>
  called_back_at && followed_by && called_back_at < followed_by.at - MINUTE_MS
    ? undefined
    : firstName(called_back_by_name)

/**
 * Whoever still waits may not have been reached by a short call, so it says how long it was: "Sam called, 0:40". Until the
 * call is over, that isn't known.
 */
export function followedWords(
  { was, outbound, seconds }: NonNullable<CallHistoryRow['followed_by']>,
  by: string | null | undefined,
): string {
  const who = outbound ? (by ? `${by} called` : 'called back') : 'called again'
  return [who, was === 'unanswered' ? 'no answer' : fmtClock(seconds || null)].filter(Boolean).join(', ')
}

/** Empty while there was no call with the client since. */
export function calledBackLabel({ call, calledBack, calledBackBy }: CallItem): string {
  if (!calledBack) return ''
  const waits = call.waits !== null || call.callback?.waits === true
  // Nobody has talked with them, though nothing is left to do here.
  const ended = call.ended_by === 'done' ? call.followed_by?.was : call.ended_by
  const isUnreached = ended === 'unanswered' || ended === 'opened'
  // It was the client who called, and a forwarded call may have reached no more than a mailbox.
  const calledAgain = !calledBackBy && call.followed_by?.outbound === false
  return (waits || isUnreached || calledAgain) && call.followed_by
    ? followedWords(call.followed_by, followedBy(call))
    : by('called back', calledBackBy)
}

/** For a caller without a number: it was withheld, or can't be opened here. */
export const noCallerName = ({ caller_shut }: CallHistoryRow): string => (caller_shut ? 'A caller' : 'Unknown caller')

/** The service lists a call while it still rings. */
export const answeredLabel = ({ call, answeredBy }: CallItem): string =>
  call.outcome === 'ringing' ? 'Ringing' : by('Answered', answeredBy)

export const callbackLabel = (bestTime: string | null | undefined): string => dots('Wants a call back', bestTime)

export const voicemailClock = (item: CallItem): string => fmtClock(item.voicemail?.durationS ?? item.call.duration_s)

export const voicemailLabel = (item: CallItem): string => `Voicemail ${voicemailClock(item)}`.trim()

export const doneWords = ({ done }: CallItem): string | null => (done ? by('done', first(done.by)) : null)

export const handledWords = ({ handled }: CallItem): string | null =>
  handled ? by('handled', first(handled.by)) : null

export function aiTransferLabel(transfer: AiTransfer | null): string | null {
  if (!transfer) return null
  const { status, to_name: to, answered_by_name: answeredBy } = transfer
  if (status === 'ringing') return `Transferring to ${to}`
  if (status === 'missed') return `Transfer to ${to} not answered`
  return dots(`Transferred to ${to}`, first(answeredBy) && by('Answered', first(answeredBy)))
}
