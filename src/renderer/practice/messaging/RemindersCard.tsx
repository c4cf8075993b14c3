/*
 * Edits whether appointment reminders go out, when, and by which channels. Every control reports a
 * partial change to the parent, which owns the settings and passes them back. The same settings,
 * joined with facts from `useSendingFacts`, yield the `sending` state that `NotWorking` is given.
 * With reminders off, only the switch remains.
 */
import { Checkbox } from 'antd'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import { NotWorking } from '#renderer/practice/reminders/NotWorking.tsx'
import { ReminderTimes } from '#renderer/practice/reminders/ReminderTimes.tsx'
import { MAX_REMINDER_TIMES } from '#renderer/practice/reminders/reminderWording.ts'
import { sendingOf } from '#renderer/practice/reminders/sending.ts'
import { useSendingFacts } from '#renderer/practice/reminders/useSendingFacts.ts'
import type { ReminderSettings } from '#shared/messages/messagingSettings.ts'
import { Hint } from '#ui/Hint.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

interface RemindersCardProps {
  reminders: ReminderSettings
  canEdit: boolean
  /**
   * Fields left out are meant to stay as they are, but `channels` is replaced as a whole, so both
   * channels must be in it.
   */
  onChange: (changes: Partial<ReminderSettings>) => void
}

export function RemindersCard({ reminders, canEdit, onChange }: RemindersCardProps) {
  const { enabled, hours_before: times, channels } = reminders
  // The hook runs on every render, also with reminders off, when its result isn't shown; moving it
  // inside the condition below would break React's rule on hook order.
  const sending = sendingOf({ key: 'appointment_emails', on: enabled, channels }, useSendingFacts())

  const channel = (label: string, name: keyof typeof channels) => {
    const others = { ...channels, [name]: false }
    // The last channel can't be unticked, so enabled reminders keep a way out. With only text on,
    // `others` has both off and the text box locks; with both on, email remains in `others` and
    // either box may be cleared. An unticked box isn't locked by this.
    const isOnly = channels[name] && !others.sms && !others.email
    return (
      <Checkbox
        checked={channels[name]}
        disabled={!canEdit || isOnly}
        onChange={({ target }) => onChange({ channels: { ...channels, [name]: target.checked } })}
      >
        {label}
      </Checkbox>
    )
  }

  return (
    <SettingsSection>
      <SwitchRow
        label="Appointment reminders"
        description="For every booking: booking pages, staff bookings and the AI receptionist."
        checked={enabled}
        disabled={!canEdit}
        onChange={(on) => onChange({ enabled: on })}
      />
      {enabled && (
        <CardBody>
          <NotWorking sending={sending} />
          <strong>When</strong>
          <ReminderTimes times={times} disabled={!canEdit} onChange={(hours_before) => onChange({ hours_before })} />
          <Hint>Up to {MAX_REMINDER_TIMES}. A reminder due in quiet hours goes out the evening before.</Hint>
          <strong>How</strong>
          <div className="kivo-messaging__chips">
            {channel('Text', 'sms')}
            {channel('Email', 'email')}
          </div>
          <Hint>
            Texts go from the calendar’s own line. Emails go only to clients who gave an address, so bookings made by
            phone get a text only.
          </Hint>
        </CardBody>
      )}
    </SettingsSection>
  )
}
