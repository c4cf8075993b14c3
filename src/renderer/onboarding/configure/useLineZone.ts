import { useId, useState } from 'react'

import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'

export interface LineZone {
  loading: boolean
  /** Null while it can't be told whether the line has one. */
  zone: string | null
  choose: (zone: string) => void
  /** Before hours are saved. */
  save: () => Promise<void>
}

/**
 * The clock of a line's hours. The service takes hours without a time zone for Chicago's, so a new line gets the practice's
 * zone, or else this computer's, which the person sees and can change.
 */
export function useLineZone(lineId: string): LineZone {
  const [chosen, choose] = useState<string | null>(null)
  const { data, loading, set } = useLoad({
    key: ['onboarding', 'zone', lineId, useId()],
    load: async () => {
      const [lines, practiceZone] = await Promise.all([window.kivo.lineControls.all(), readPracticeZone()])
      const line = lines.find(({ id }) => id === lineId)
      if (!line) throw new Error('This line has been removed.')
      const stored = line.timezone || null
      return { stored, zone: stored ?? practiceZone ?? new Intl.DateTimeFormat().resolvedOptions().timeZone }
    },
  })
  const zone = data ? (chosen ?? data.zone) : null

  async function save() {
    if (!zone || zone === data?.stored) return
    await window.kivo.lines.update(lineId, { timezone: zone })
    set({ stored: zone, zone })
  }
  return { loading, zone, choose, save }
}
