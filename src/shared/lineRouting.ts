export type CallFlowMode = 'ring' | 'ai' | 'voicemail' | 'forward'
export type RingTargets = 'mobile' | 'desktop' | 'both'

export interface ScheduleSlot {
  days: string[]
  /** "HH:MM" in the line's time zone. */
  start_time: string
  end_time: string
  mode: CallFlowMode
  forward_to?: string | null
}

/** Where a line's calls go. The service applies it; `schedule` counts only while the line isn't on practice hours. */
export interface ForwardingRule {
  default_mode?: CallFlowMode
  default_forward_to?: string | null
  hours?: 'practice'
  open_mode?: CallFlowMode
  open_forward_to?: string | null
  closed_mode?: CallFlowMode
  closed_forward_to?: string | null
  schedule?: ScheduleSlot[] | null
  ring_targets?: RingTargets
  temporary_forward?: unknown
}

/**
 * Whether the line rings people at any time of the week. The service decides each call, so a computer has to stay
 * reachable for a line that rings only while the practice is open.
 */
export function everRings(rule: ForwardingRule): boolean {
  const timed =
    rule.hours === 'practice'
      ? [rule.open_mode ?? 'ring', rule.closed_mode]
      : (rule.schedule ?? []).map((slot) => slot.mode)
  return [rule.default_mode ?? 'ring', ...timed].includes('ring')
}

export const ringsComputers = (ringTargets: unknown): boolean => ringTargets === 'desktop' || ringTargets === 'both'
