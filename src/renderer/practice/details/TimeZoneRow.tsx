/*
 * Lets the practice's time zone be chosen and keeps two copies of it in step: the one in the
 * settings snapshot and the one inside the saved open hours. A pick is saved to the practice
 * first. `onDone` then updates the snapshot and, if the practice has saved hours, passes the zone
 * on to them, which starts a save of their own.
 */
import './practiceDetails.css'
import { Select } from 'antd'
import { useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import type { useSettingsSnapshot } from '#renderer/data/practice/useSettingsSnapshot.ts'
import { MAYBE_SAVED } from '#renderer/data/saving/maybeSaved.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { timezoneOptions } from '#shared/schedule/booking.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import type { OpenHours } from './useOpenHours.ts'

interface TimeZoneRowProps {
  snapshot: ReturnType<typeof useSettingsSnapshot>
  hours: OpenHours
}

export function TimeZoneRow({ snapshot, hours }: TimeZoneRowProps) {
  const saved = useSaved()
  const [choice, setChoice] = useState<string | null>(null)
  const save = useAction((timezone: string) => window.kivo.practice.setTimezone(timezone), {
    failure: 'The time zone couldn’t be saved. Try again.',
    codes: MAYBE_SAVED,
    check: snapshot.reload,
    inline: true,
    // `isSaved` is also false while the hours are still unread, and the zone would then not be
    // passed on to them. That is why the select stays disabled until `hours.from.data` is known.
    onDone: (_nothing, timezone) => {
      snapshot.set((current) => ({ ...current, practice: { ...current.practice, timezone } }))
      // The lines follow the hours' zone, so it is saved only once those have it too.
      if (hours.isSaved) hours.setZone(timezone)
      else saved()
    },
  })
  // Saved hours win over the practice's own setting: with America/Chicago in the hours and
  // America/Denver in the practice, Chicago is shown. Suggested hours don't count, and null brings
  // up the placeholder.
  const shown = (hours.isSaved && hours.value?.timezone) || snapshot.data?.practice.timezone || null
  const hoursUnread = hours.from.failed

  // The pick covers `shown` until the attempt has ended, then gives way to whatever the snapshot
  // and the hours hold by then.
  async function choose(timezone: string) {
    setChoice(timezone)
    await save.attempt(timezone)
    setChoice(null)
  }

  return (
    <SettingsRow
      label="Time zone"
      description={
        <ErrorLine>
          {save.error ??
            (hoursUnread && (
              <>
                Your open hours couldn’t be loaded, and they follow the time zone.{' '}
                <LinkButton onClick={() => void hours.from.reload()}>Try again</LinkButton>
              </>
            ))}
        </ErrorLine>
      }
      control={
        <Select
          className="kivo-practice-details__select"
          aria-label="Time zone"
          placeholder={snapshot.data && 'Choose a time zone'}
          disabled={!snapshot.data || hours.from.data === undefined || save.busy}
          options={timezoneOptions(choice ?? shown)}
          value={choice ?? shown}
          onChange={(timezone: string) => void choose(timezone)}
        />
      }
    />
  )
}
