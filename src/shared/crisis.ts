export type CrisisMode = '988_only' | 'oncall_then_988'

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
