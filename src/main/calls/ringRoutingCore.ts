import type { LogEvent } from '#main/core/logEvent.ts'
import { everRings, ringsComputers, type ForwardingRule } from '#shared/lines/lineRouting.ts'

export interface RingRoutingDeps {
  /** The line's forwarding rule as stored JSON. */
  storedRule: (lineId: string) => string | null
  warn: LogEvent
}

export function createRingRouting({ storedRule, warn }: RingRoutingDeps) {
  /** A line without a rule rings. */
  function decide(lineId: string, rings: (rule: ForwardingRule) => boolean, whenUnreadable: boolean): boolean {
    try {
      const rule = JSON.parse(storedRule(lineId) || 'null') as ForwardingRule | null
      return rule === null || rings(rule)
    } catch {
      warn('forwarding_rule_unreadable', { line_id: lineId })
      return whenUnreadable
    }
  }

  return {
    isRingMode: (lineId: string): boolean => decide(lineId, everRings, true),
    /** The ring targets that a ring itself carries are newer than the stored rule. */
    shouldRingOnDevice: (lineId: string, ringTargets?: unknown): boolean =>
      ringTargets
        ? ringsComputers(ringTargets)
        : decide(lineId, (rule) => everRings(rule) && ringsComputers(rule.ring_targets), false),
  }
}
