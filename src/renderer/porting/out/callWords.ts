/*
 * Puts a past call into words by direction first and outcome second, leaving out whatever is
 * unknown.
 */
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { dots, firstName, fmtClock } from '#shared/values/words.ts'

type PastCall = Pick<CallHistoryRow, 'direction' | 'outcome' | 'duration_s' | 'answered_by_name'>

/** A call in one line: "Answered · 2 min · Dana". */
export function callWords({ direction, outcome, duration_s, answered_by_name }: PastCall): string {
  // Rounded, but at least 1: 20 seconds give "1 min", 150 give "3 min". Zero or null gives no
  // length at all.
  const length = duration_s && `${Math.max(1, Math.round(duration_s / 60))} min`
  const talk = [length || null, firstName(answered_by_name)]
  if (direction === 'outbound') return dots('Outgoing call', ...talk)
  // The trim removes the space left when there is no length.
  if (outcome === 'voicemail') return `Voicemail ${duration_s ? fmtClock(duration_s) : ''}`.trim()
  return outcome === 'answered' || outcome === 'completed' ? dots('Answered', ...talk) : 'Missed call'
}
