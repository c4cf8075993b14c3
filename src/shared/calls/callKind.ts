import type { CallHistoryRow } from './callHistory.ts'

export type CallKind = 'outgoing' | 'crisis' | 'screened' | 'ai' | 'forwarded' | 'voicemail' | 'missed' | 'answered'

interface Sorted extends Pick<CallHistoryRow, 'direction' | 'outcome' | 'screening' | 'ai_transfer'> {
  /** What the caller asked of the AI receptionist. */
  callback: unknown
}

type GivenUp = Pick<CallHistoryRow, 'outcome' | 'screening' | 'duration_s' | 'ai_transfer' | 'callback'>

/** The last call with a number, on any line. */
export interface LatestCall {
  phone: string
  at: number
  kind: CallKind
  line_id: string
}

const UNANSWERED = new Set(['voicemail', 'missed', 'no_answer'])
/** What a call can still say after the AI receptionist has taken it. */
const NOT_FINAL_FOR_AI = new Set(['missed', 'no_answer', 'ringing', 'answered'])

export const remoteNumber = (row: Pick<CallHistoryRow, 'direction' | 'from_number' | 'to_number'>): string =>
  row.direction === 'outbound' ? row.to_number : row.from_number

/** Where to call back. Whoever gave the AI receptionist another number may not be free to talk where they called from. */
export const callBackNumber = (
  row: Pick<CallHistoryRow, 'direction' | 'from_number' | 'to_number' | 'callback'>,
): string => row.callback?.phone ?? remoteNumber(row)

export const isCrisisOutcome = (outcome: string): boolean => outcome === 'crisis_escalated' || outcome === 'crisis_988'

/** A possible crisis also concerns whoever runs the practice: the people on its line may be away. */
export const concerns = (
  { line_id, outcome }: Pick<CallHistoryRow, 'line_id' | 'outcome'>,
  linesOfOthers: ReadonlySet<string>,
  admin: boolean,
): boolean => !linesOfOthers.has(line_id) || (admin && isCrisisOutcome(outcome))

export const nobodyAnswered = ({ outcome }: Pick<CallHistoryRow, 'outcome'>): boolean =>
  outcome === 'missed' || outcome === 'no_answer'

/** Nobody gets an answer from the AI receptionist within these seconds, which its greeting takes. */
export const AI_GREETING_S = 10

/**
 * The caller hung up while call screening still asked, or while the AI receptionist greeted them: a robocall, or a client
 * who gave up.
 */
export const gaveUp = ({ outcome, screening, duration_s, ai_transfer, callback }: GivenUp): boolean => {
  if (outcome === 'screened_out') return screening?.caller_left === true
  const seconds = duration_s ?? 0
  return outcome === 'ai_handled' && !ai_transfer && !callback && seconds > 0 && seconds < AI_GREETING_S
}

/** Whether the call can have a voicemail. The audio of any other is a recording. */
export const mayHaveVoicemail = ({ outcome }: Pick<CallHistoryRow, 'outcome'>): boolean => UNANSWERED.has(outcome)

/** The AI receptionist put the caller through, nobody took the call, and the caller left no request. */
const reachedNobody = (row: Sorted): boolean => row.ai_transfer?.status === 'missed' && !row.callback

const isAiCallRow = (row: Sorted): boolean =>
  row.direction !== 'outbound' &&
  NOT_FINAL_FOR_AI.has(row.outcome) &&
  !!(row.ai_transfer ?? row.callback) &&
  !reachedNobody(row)

export function kindOf(row: Sorted, hasVoicemail: boolean): CallKind {
  const { outcome } = row
  if (row.direction === 'outbound') return 'outgoing'
  if (isCrisisOutcome(outcome)) return 'crisis'
  if (outcome === 'screened_out' || outcome === 'screening' || row.screening?.action === 'end') return 'screened'
  if (isAiCallRow(row)) return 'ai'
  if (outcome === 'voicemail' || (hasVoicemail && nobodyAnswered(row))) return 'voicemail'
  if (reachedNobody(row)) return 'missed'
  if (outcome === 'ai_handled') return 'ai'
  if (outcome === 'forwarded') return 'forwarded'
  // Somebody pressed "Answer", and the caller was never put through.
  return nobodyAnswered(row) || outcome === 'failed' ? 'missed' : 'answered'
}
