/*
 * Edits the daily window in which automatic and bulk texts may go out. One switch turns the rule
 * on, and two selects set the edges, each limited by the other so that the start stays before the
 * end. Nothing is stored here: every edit is handed to the parent as a complete set of quiet
 * hours, and the time zone is only shown, since it is set in Practice details.
 */
import { Select } from 'antd'

import { CardBody, RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import type { MessagingSettings } from '#shared/messages/messagingSettings.ts'
import { timezoneName } from '#shared/schedule/booking.ts'
import { clockLabel } from '#shared/schedule/booking.ts'
import { HALF_HOURS } from '#shared/time/day.ts'
import { Hint } from '#ui/Hint.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

type Quiet = MessagingSettings['quiet_hours']

interface QuietHoursCardProps {
  quiet: Quiet
  timezone: string | null
  canEdit: boolean
  /**
   * Gets the whole object, not just the changed part, so switching quiet hours off and on again
   * keeps the chosen times.
   */
  onChange: (quiet: Quiet) => void
}

export function QuietHoursCard({ quiet, timezone, canEdit, onChange }: QuietHoursCardProps) {
  // Texts would go out at night if the window could end before it starts.
  const fits = (changes: Partial<Quiet>) => {
    // Lays the change over the current window and compares the times as text. That orders them
    // rightly only with leading zeros: “08:00” sorts before “20:00”, but “8:00” would not. Equal
    // edges don't fit either, so a window can't be empty.
    const { start, end } = { ...quiet, ...changes }
    return start < end
  }
  // Times that would break the window are disabled, and `onChange` tests again before reporting.
  // `labelRender` words the stored time itself, so it reads properly even if it isn't on a half
  // hour.
  const time = (label: string, edge: 'start' | 'end') => (
    <Select
      className="kivo-messaging__time"
      aria-label={label}
      disabled={!canEdit}
      options={HALF_HOURS.map((value) => ({
        value,
        label: clockLabel(value),
        disabled: !fits({ [edge]: value }),
      }))}
      labelRender={() => clockLabel(quiet[edge])}
      value={quiet[edge]}
      onChange={(value: string) => fits({ [edge]: value }) && onChange({ ...quiet, [edge]: value })}
    />
  )
  return (
    <SettingsSection>
      <SwitchRow
        label="Quiet hours"
        description="Automatic and bulk texts wait until the window opens. Replies you type always go now."
        checked={quiet.enabled}
        disabled={!canEdit}
        onChange={(enabled) => onChange({ ...quiet, enabled })}
      />
      {quiet.enabled && (
        <>
          <SettingsRow
            label="Texts can go out"
            control={
              <RowEnd>
                {time('From', 'start')} to {time('Until', 'end')}
              </RowEnd>
            }
          />
          <CardBody>
            <Hint>
              {timezone
                ? `${timezoneName(timezone)}.${canEdit ? ' Change the time zone in Practice details.' : ''}`
                : `Your practice has no time zone yet. ${canEdit ? 'Choose one' : 'An owner or admin chooses it'} in Practice details.`}
            </Hint>
          </CardBody>
        </>
      )}
    </SettingsSection>
  )
}
