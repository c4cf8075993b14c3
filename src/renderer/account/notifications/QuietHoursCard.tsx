/*
 * Edits the quiet hours it is given and reports each change as a patch, leaving the saving to its
 * caller. The two time fields show only while quiet hours are on. Labels are made by reading a
 * stored time as UTC and writing it in UTC, so the computer's own time zone can't shift them.
 */
import { Select } from 'antd'

import { RowEnd } from '#renderer/account/settings/SectionLayout.tsx'
import { SwitchRow } from '#renderer/account/settings/SwitchRow.tsx'
import type { NotificationPrefs } from '#shared/account/computerPrefs.ts'
import { HALF_HOURS, timeLabel } from '#shared/time/day.ts'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'

type Quiet = NotificationPrefs['quiet']

/** A stored time between the half hours stays a choice. */
const choicesWith = (stored: string) =>
  [...new Set([...HALF_HOURS, stored])]
    .toSorted()
    .map((value) => ({ value, label: timeLabel(Date.parse(`1970-01-01T${value}Z`), 'UTC') }))

export function QuietHoursCard({ quiet, onChange }: { quiet: Quiet; onChange: (changes: Partial<Quiet>) => void }) {
  // Each field builds its own choices, so an odd start such as 21:15 is offered under start and
  // not under end.
  const time = (label: string, field: 'start' | 'end') => (
    <Select
      aria-label={label}
      options={choicesWith(quiet[field])}
      popupMatchSelectWidth={120}
      value={quiet[field]}
      onChange={(value) => onChange({ [field]: value })}
    />
  )
  return (
    <SettingsSection>
      <SwitchRow
        label="Quiet hours"
        description="Crisis alerts still come through."
        checked={quiet.enabled}
        onChange={(enabled) => onChange({ enabled })}
      />
      {quiet.enabled && (
        <SettingsRow
          label="From"
          control={
            <RowEnd>
              {time('Quiet from', 'start')} to {time('Quiet until', 'end')}
            </RowEnd>
          }
        />
      )}
    </SettingsSection>
  )
}
