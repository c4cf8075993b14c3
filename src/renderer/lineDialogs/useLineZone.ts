import { useId, useState } from 'react'

import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { beforeSending } from '#renderer/data/reading/failure.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'

export interface LineZone {
  loading: boolean
  /** Null while it can't be told whether the line has one. */
  zone: string | null
  choose: (zone: string) => void
  /** Before hours are saved. Rejects if it still can't be told whether the line has one. */
  save: () => Promise<void>
}

/**
 * The clock of a line's hours. The service takes hours without a time zone for Chicago's, so a new line gets the practice's
 * zone, or else this computer's, which the person sees and can change.
 */
export function useLineZone(lineId: string): LineZone {
  const [chosen, choose] = useState<string | null>(null)
  const { data, loading, set } = useLoad({
    key: ['lineDialogs', 'zone', lineId, useId()],
    load: () => readZone(lineId),
  })

  async function save() {
    const known = data ?? (await beforeSending(readZone(lineId)))
    const zone = chosen ?? known.zone
    if (zone !== known.stored) await window.kivo.lines.update(lineId, { timezone: zone })
    set({ stored: zone, zone })
  }
  return { loading, zone: data ? (chosen ?? data.zone) : null, choose, save }
}

async function readZone(lineId: string) {
  const [lines, practiceZone] = await Promise.all([window.kivo.lineControls.all(), readPracticeZone()])
  const line = lines.find(({ id }) => id === lineId)
  if (!line) throw new Error('This line has been removed.')
  const stored = line.timezone || null
  return { stored, zone: stored ?? practiceZone ?? new Intl.DateTimeFormat().resolvedOptions().timeZone }
}
