import { Select } from 'antd'
import { useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { useAction } from '#renderer/data/useAction.ts'
import type { useSnapshot } from '#renderer/data/useSnapshot.ts'
import { timezoneOptions } from '#shared/booking.ts'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'

import type { OpenHours } from './useOpenHours.ts'

const DEFAULT_ZONE = 'America/Chicago'

interface TimeZoneRowProps {
  snapshot: ReturnType<typeof useSnapshot>
  hours: OpenHours
}

export function TimeZoneRow({ snapshot, hours }: TimeZoneRowProps) {
  const saved = useSaved()
  const [choice, setChoice] = useState<string | null>(null)
  const save = useAction((timezone: string) => window.kivo.practice.setTimezone(timezone), {
    failure: 'The time zone couldn’t be saved. Try again.',
    inline: true,
    onDone: (_nothing, timezone) => {
      snapshot.set((current) => ({ ...current, practice: { ...current.practice, timezone } }))
      hours.setZone(timezone)
      saved()
    },
  })
  const ofPractice = snapshot.data?.practice.timezone
  const shown = (hours.isSaved && hours.value?.timezone) || ofPractice || hours.value?.timezone || DEFAULT_ZONE

  async function choose(timezone: string) {
    setChoice(timezone)
    await save.attempt(timezone)
    setChoice(null)
  }

  return (
    <SettingsRow
      label="Time zone"
      description={save.error && <ErrorLine>{save.error}</ErrorLine>}
      control={
        <Select
          className="kivo-practice-details__select"
          aria-label="Time zone"
          disabled={!snapshot.data || save.busy}
          options={timezoneOptions(choice ?? shown)}
          value={choice ?? shown}
          onChange={(timezone: string) => void choose(timezone)}
        />
      }
    />
  )
}
