import { isRecordObject, listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull } from './read.ts'

const MODES = ['988_only', 'oncall_then_988'] as const
export type CrisisMode = (typeof MODES)[number]

export interface OnCallContact {
  name: string
  /** E.164. Empty for a member of the practice, whose mobile the service rings. */
  number: string
  user_id?: string
}

/** What the service does with a caller who may be in crisis. Nobody is ever hung up on. */
export interface CrisisConfig {
  mode: CrisisMode
  /** In the order of ringing; each must press 1 to be connected. */
  oncall: OnCallContact[]
  ring_secs: number
}

export interface CrisisTestStatus {
  /** "running", then "done". */
  status: string
  results: { name?: string; result: string }[]
  contacts: number
  /** Whom the test is calling now, counted from 0. */
  current: number
}

const DEFAULT_RING_SECS = 25

/** What the service stores, with the defaults for what it lacks. */
export function crisisConfigOf(stored: unknown): CrisisConfig {
  const { mode, oncall, ring_secs, ...others } = recordOf(stored)
  return {
    ...others,
    mode: oneOf(MODES, mode) ?? '988_only',
    oncall: listOf(oncall)
      .filter(isRecordObject)
      .map(({ user_id, ...one }) => {
        const member = textOrNull(user_id)
        return { ...one, name: textOf(one.name), number: textOf(one.number), ...(member && { user_id: member }) }
      }),
    ring_secs: numberOrNull(ring_secs) ?? DEFAULT_RING_SECS,
  }
}

export function crisisTestOf(answer: unknown): CrisisTestStatus {
  const { status, results, contacts, current } = recordOf(answer)
  return {
    status: textOf(status),
    results: listOf(results)
      .map(recordOf)
      .map(({ name, result }) => ({ result: textOf(result), ...(typeof name === 'string' && { name }) })),
    contacts: numberOrNull(contacts) ?? 0,
    current: numberOrNull(current) ?? 0,
  }
}

const OUTCOMES = new Map([
  ['lifeline', 'Transferred to 988'],
  ['caller_left', 'Caller hung up before connecting'],
  ['failed', 'Transfer to 988 failed'],
  ['dialing', 'Calling on-call contacts'],
  ['awaiting_press', 'Calling on-call contacts'],
])

/** How a crisis call's escalation ended, or where it stands. */
export function crisisOutcomeText(status: string | null, connectedTo: string | null): string {
  if (status === 'connected') return `Connected to ${connectedTo || 'an on-call contact'}`
  return OUTCOMES.get(status ?? '') ?? 'Crisis call'
}
