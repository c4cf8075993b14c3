import type { BuiltinAutomation, BuiltinChange } from '#shared/emailAutomations.ts'

export interface BuiltinPartProps {
  builtin: BuiltinAutomation
  /** Read-only, or a change is being saved. */
  disabled: boolean
  onChange: (change: BuiltinChange) => Promise<boolean>
}

/** What the practice chose, or else what is in effect. */
export const channelsOf = ({ channels, settings }: BuiltinAutomation) => ({ ...channels, ...settings.channels })
export const timesOf = ({ timing, settings }: BuiltinAutomation): number[] =>
  settings.hours_before ?? timing.hours_before ?? []
