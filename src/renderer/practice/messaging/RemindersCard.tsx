import { Checkbox, Dropdown } from 'antd'

import { CardBody } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import {
  addTiming,
  MAX_REMINDER_TIMES,
  REMINDER_PRESETS,
  removeTiming,
  timingLabel,
} from '#renderer/practice/reminders/reminderWording.ts'
import type { ReminderSettings } from '#shared/messagingSettings.ts'
import { Hint } from '#ui/Hint.tsx'
import { PlusIcon, XIcon } from '#ui/icons/icons.ts'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

interface RemindersCardProps {
  reminders: ReminderSettings
  canEdit: boolean
  onChange: (changes: Partial<ReminderSettings>) => void
}

export function RemindersCard({ reminders, canEdit, onChange }: RemindersCardProps) {
  const { enabled, hours_before: times, channels } = reminders
  const presets = REMINDER_PRESETS.filter((hours) => !times.includes(hours))
  const setTimes = (hours_before: readonly number[]) => onChange({ hours_before: [...hours_before] })

  const channel = (label: string, name: keyof typeof channels) => {
    const others = { ...channels, [name]: false }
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
          <strong>When</strong>
          <div className="kivo-messaging__chips">
            {times.map((hours) => (
              <span key={hours} className="kivo-messaging__chip">
                {timingLabel(hours)}
                {canEdit && times.length > 1 && (
                  <button
                    type="button"
                    aria-label={`Remove ${timingLabel(hours)}`}
                    onClick={() => setTimes(removeTiming(times, hours))}
                  >
                    <XIcon size={13} />
                  </button>
                )}
              </span>
            ))}
            {canEdit && times.length < MAX_REMINDER_TIMES && presets.length > 0 && (
              <Dropdown
                trigger={['click']}
                menu={{
                  items: presets.map((hours) => ({
                    key: hours,
                    label: timingLabel(hours),
                    onClick: () => setTimes(addTiming(times, hours)),
                  })),
                }}
              >
                <button type="button" className="kivo-link kivo-link--with-icon" aria-haspopup="menu">
                  <PlusIcon size={14} />
                  Add a time
                </button>
              </Dropdown>
            )}
          </div>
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
