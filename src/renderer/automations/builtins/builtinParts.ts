import { MAX_REMINDER_TIMES } from '#renderer/practice/reminders/reminderWording.ts'
import type { BuiltinAutomation, BuiltinChange } from '#shared/email/emailAutomations.ts'
import { mergeList } from '#shared/values/mergeList.ts'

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

/**
 * Times and channels are saved whole. A change to what the page has shown is made to what the service has now, so that a
 * colleague's changes stay. Where both don't go together, the person gets what they saw.
 */
export function mergeBuiltinChange(
  change: BuiltinChange,
  shown: BuiltinAutomation,
  newest: BuiltinAutomation,
): BuiltinChange {
  if (change.key === 'appointment_emails' && change.hours_before) {
    const times = mergeList(timesOf(shown), change.hours_before, timesOf(newest))
    const isAllowed = times.length > 0 && times.length <= MAX_REMINDER_TIMES
    return isAllowed ? { ...change, hours_before: times.toSorted((one, other) => other - one) } : change
  }
  if ((change.key === 'appointment_emails' || change.key === 'welcome_packet') && change.channels) {
    const [before, now] = [channelsOf(shown), channelsOf(newest)]
    const { email = now.email, sms = now.sms } = change.channels
    const channels = { email: email === before.email ? now.email : email, sms: sms === before.sms ? now.sms : sms }
    return channels.email || channels.sms ? { ...change, channels } : change
  }
  return change
}
