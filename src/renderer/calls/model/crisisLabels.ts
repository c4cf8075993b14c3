/*
 * Describes a possible crisis as a subtitle, a banner and a timeline. The timeline uses the
 * recorded steps, or derives them from the escalation's status when there are none, and turns each
 * into a row after an opening row for who answered. While contacts are still being called and no
 * step has ended the escalation, a last row says so.
 */
import type { CallHistoryRow, CrisisStep } from '#shared/calls/callHistory.ts'

export interface CrisisRow {
  kind: 'ai' | 'flag' | 'call'
  text: string
  at: number | null
}

/**
 * Stands in wherever a contact's name is missing or empty.
 */
const ON_CALL = 'an on-call contact'

const STEP_TEXT = {
  flagged: 'Flagged as a possible crisis',
  lifeline: 'Connected the caller to 988',
  '988_given': 'Gave the caller the 988 number',
  caller_left: 'The caller hung up before being connected',
  failed: 'Couldn’t connect the caller to 988',
}

/**
 * Has no entry for "connected", because `crisisStepText` returns before it looks a result up here.
 */
const TRIED_RESULT = { no_answer: 'no answer', voicemail: 'went to voicemail', failed: 'couldn’t reach them' }

const crisisAnsweredBy = ({ screening }: CallHistoryRow): string => (screening ? 'Call screening' : 'AI receptionist')

export const crisisSubtitle = ({ screening }: CallHistoryRow): string =>
  `${screening ? 'Screened' : 'AI receptionist'} · flagged as possible crisis`

export const crisisBanner = ({ screening }: CallHistoryRow): string =>
  `${screening ? 'Call screening' : 'The AI receptionist'} flagged this call as a possible crisis.`

/**
 * A tried step without a result reads as failed: with no name either, it becomes "Tried an on-call
 * contact · couldn’t reach them".
 */
function crisisStepText({ kind, name, result = 'failed' }: CrisisStep): string {
  if (kind !== 'tried') return STEP_TEXT[kind]
  if (result === 'connected') return `Connected the caller to ${name || ON_CALL}`
  return `Tried ${name ? `${name}, who is on call` : ON_CALL} · ${TRIED_RESULT[result]}`
}

/** For a service that sends only the escalation's status. */
function stepsFromStatus({ crisis_status: status, crisis_connected_to: name }: CallHistoryRow): CrisisStep[] {
  const flagged: CrisisStep = { kind: 'flagged', at: null }
  if (status === 'connected') return [flagged, { kind: 'tried', at: null, name, result: 'connected' }]
  // These four statuses are also step kinds, so the status can serve as the second step's kind.
  // Others, such as "dialing" or null, leave just the flag.
  const ended = status === 'lifeline' || status === '988_given' || status === 'caller_left' || status === 'failed'
  return ended ? [flagged, { kind: status, at: null }] : [flagged]
}

/**
 * A tried contact ends the escalation only by connecting; after "no_answer" the next one may still
 * be called.
 */
const endsEscalation = ({ kind, result }: CrisisStep) =>
  kind === 'tried' ? result === 'connected' : kind !== 'flagged'

export function crisisSteps(row: CallHistoryRow, lineName: string): CrisisRow[] {
  // An empty list falls back to the status too, not just null.
  const steps = row.crisis_steps?.length ? row.crisis_steps : stepsFromStatus(row)
  const rows: CrisisRow[] = [
    { kind: 'ai', text: `${crisisAnsweredBy(row)} answered${lineName && ` on ${lineName}`}`, at: row.created_at },
    ...steps.map((step): CrisisRow => ({
      kind: step.kind === 'flagged' ? 'flag' : 'call',
      text: crisisStepText(step),
      at: step.at,
    })),
  ]
  // A recorded end outweighs a status that still says "dialing", so a finished escalation doesn't
  // look as if it were going on.
  const calling = row.crisis_status === 'dialing' || row.crisis_status === 'awaiting_press'
  if (calling && !steps.some(endsEscalation)) rows.push({ kind: 'call', text: 'Calling on-call contacts', at: null })
  return rows
}
