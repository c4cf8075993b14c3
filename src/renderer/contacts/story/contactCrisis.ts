import { CRISIS_REASON_WORDS } from '#renderer/calls/crisis/useCrisisHandled.ts'
import type { CallHistoryRow } from '#shared/calls/callHistory.ts'
import { isCrisisOutcome } from '#shared/calls/callKind.ts'
import type { WasTheirs } from '#shared/clients/phoneOwners.ts'
import { DAY_MS } from '#shared/time/day.ts'

/** How long a handled crisis call stays in the header before it becomes a row of the story. */
const CRISIS_STORY_AFTER_MS = DAY_MS

const isCrisis = ({ direction, outcome }: CallHistoryRow) => direction !== 'outbound' && isCrisisOutcome(outcome)

/** The contact's newest crisis call that still waits for somebody, else the newest of all. */
export function contactCrisis(calls: readonly CallHistoryRow[], wasTheirs: WasTheirs): CallHistoryRow | null {
  const own = calls
    .filter((call) => isCrisis(call) && wasTheirs(call.from_number, call.created_at))
    .sort((one, other) => other.created_at - one.created_at)
  return own.find(({ waits }) => waits === 'crisis') ?? own[0] ?? null
}

export function crisisPlacement({ waits, crisis_handled_at: handledAt }: CallHistoryRow, now: number) {
  if (waits) return 'open'
  return handledAt && now - handledAt < CRISIS_STORY_AFTER_MS ? 'handled' : 'story'
}

/** The caller may have hung up before, or the transfer may have failed. */
export const gave988 = ({ outcome, crisis_status: status }: CallHistoryRow): boolean =>
  outcome === 'crisis_988' && (!status || status === 'lifeline' || status === '988_given')

export function crisisWords(call: CallHistoryRow, firstName: string) {
  const flagged = `${call.screening ? 'Call screening' : 'Kivo'} flagged this call as a possible crisis`
  return {
    title: `${firstName || 'This caller'} may be in crisis`,
    text: `${flagged}${gave988(call) ? ' and gave 988' : ''}.`,
  }
}

/** "Handled by Dana Reyes", the separator, "called back" */
export function handledHeading(call: CallHistoryRow, separator = ' · '): string {
  const name = call.crisis_handled_by_name?.trim()
  const reason = call.crisis_handled_reason && CRISIS_REASON_WORDS[call.crisis_handled_reason]
  return (name ? `Handled by ${name}` : 'Handled') + (reason ? separator + reason : '')
}
