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
