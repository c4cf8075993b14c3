import { useMemo, useState } from 'react'

import { useSaved } from '#renderer/account/settings/useSaved.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { savePracticeHours, usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { areSound, mergeHours, soundPart, suggestedHours, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

interface EditedHours {
  hours: PracticeHours
  /** Repeats the edits on the service's newest hours. */
  applyTo?: (newest: PracticeHours) => PracticeHours
  /** False for the suggested hours until someone edits or accepts them. */
  isSaved: boolean
}

export type OpenHours = ReturnType<typeof useOpenHours>

/** The practice's opening hours, which save themselves. Only what was edited here replaces the service's copy. */
export function useOpenHours(practiceZone: string | null | undefined) {
  const saved = useSaved()
  const from = usePracticeHours()
  const stored = from.data?.hours
  const zone = practiceZone ?? ''
  const copy = useMemo<EditedHours>(() => {
    const hours = stored ?? suggestedHours(zone)
    return { hours, isSaved: !!stored }
  }, [stored, zone])

  const saver = useSaver<EditedHours>({
    name: 'Open hours',
    key: 'practice hours',
    saved: copy,
    delayMs: 600,
    failure: 'The hours couldn’t be saved. Try again.',
    codes: { UNKNOWN: 'The hours may not have been saved. Try again.' },
    save: async ({ hours, applyTo = (theirs) => theirs }) => {
      from.set({ hours: await savePracticeHours(hours, applyTo) })
      tellPages('kivo:practice-hours-saved', null)
      saved()
    },
  })
  const { hours, applyTo } = saver.value
  // Of a day whose ranges overlap, the record keeps the last sound ones.
  const [unsound, setUnsound] = useState<PracticeHours | null>(null)
  const change = (next: PracticeHours) =>
    saver.change({
      hours: next,
      applyTo: (newest) => mergeHours(hours, next, applyTo?.(newest) ?? newest),
      isSaved: true,
    })
  function edit(next: PracticeHours) {
    const isSound = areSound(next)
    setUnsound(isSound ? null : next)
    const sound = soundPart(next, hours)
    if (isSound || JSON.stringify(sound) !== JSON.stringify(hours)) change(sound)
  }

  return {
    from,
    /** Undefined until they are known. */
    value: from.data ? (unsound ?? hours) : undefined,
    /** As the service has them; none until the practice has saved any. */
    stored,
    isSaved: !!stored,
    /** Hours mean nothing before the practice has chosen a time zone. */
    needsZone: !stored && !practiceZone,
    isSaving: saver.status === 'saving',
    failure: saver.failure,
    retry: () => void saver.flush(),
    edit,
    /** For saved hours; suggested ones take the practice's time zone by themselves. */
    setZone: useStableCallback((timezone: string) => {
      change({ ...hours, timezone })
      setUnsound((edited) => edited && { ...edited, timezone })
      void saver.flush()
    }),
    acceptSuggested: () => {
      change(hours)
      void saver.flush()
    },
  }
}
