/*
 * Turns raw call rows into the entries of the activity log, and times into its day headings. Each
 * call yields one entry or none, depending on its outcome.
 */
import { fmtDuration } from '#renderer/calls/model/callLabels.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { isCrisisOutcome, remoteNumber } from '#shared/calls/callKind.ts'
import { crisisOutcomeText } from '#shared/calls/crisis.ts'
import { dayOffset, formatDate, sameYear } from '#shared/time/day.ts'

export type EntryType = 'crisis' | 'ai_call' | 'intake' | 'missed' | 'voicemail' | 'call'

export interface LogEntry {
  key: string
  type: EntryType
  title: string
  outbound: boolean
  phone: string
  duration: string
  lineId: string
  time: number
}

/**
 * Crisis outcomes are tested before the switch, so they take precedence over its cases. Null means
 * that the call doesn't belong in the log.
 */
function typeAndTitle(call: CallHistoryRow): [EntryType, string] | null {
  const { outcome, direction, crisis_status, crisis_connected_to } = call
  if (isCrisisOutcome(outcome))
    return [
      'crisis',
      crisis_status ? `Crisis call: ${crisisOutcomeText(crisis_status, crisis_connected_to)}` : 'Crisis escalated',
    ]
  switch (outcome) {
    case 'ai_handled':
      return ['ai_call', 'AI handled call']
    case 'intake_completed':
      return ['intake', 'Intake completed']
    case 'missed':
      return ['missed', 'Missed call']
    case 'voicemail':
      return ['voicemail', 'Voicemail']
    case 'answered':
      return ['call', direction === 'inbound' ? 'Inbound call' : 'Outbound call']
    default:
      return null
  }
}

/** The notable calls, newest first. */
export function logEntries(calls: readonly CallHistoryRow[]): LogEntry[] {
  return calls
    .flatMap((call) => {
      // Null becomes an empty array, which leaves `type` undefined; the empty array returned next
      // adds nothing to the flattened list.
      const [type, title = ''] = typeAndTitle(call) ?? []
      if (!type) return []
      return {
        key: `${type}_${call.id}`,
        type,
        title,
        outbound: call.direction === 'outbound',
        phone: remoteNumber(call),
        duration: type === 'missed' ? '' : fmtDuration(call.duration_s),
        lineId: call.line_id,
        time: call.created_at,
      }
    })
    .sort((one, other) => other.time - one.time)
}

/**
 * Past days have negative offsets, so -1 is yesterday. The year is decided by the calendar, not by
 * distance: on 2 January, 31 December is two days back but gets the format for another year.
 */
export function formatDateLabel(time: number, now: number): string {
  const offset = dayOffset(time, now)
  if (offset === 0) return 'Today'
  if (offset === -1) return 'Yesterday'
  return formatDate(time, sameYear(time, now) ? 'longWeekdayMonthDay' : 'longDate')
}
