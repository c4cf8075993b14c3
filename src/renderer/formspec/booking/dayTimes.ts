// What a booking step knows about open times. It only reads; choosing is in bookingStep.ts.
import { createLatest } from '#ui/createLatest.ts'

import { dayOfSlot, rangeChunks } from './bookableDays.ts'
import type { BookingSlot } from './bookingValue.ts'

const CHUNKS_PER_PASS = 2

export type SlotSource = (range: { from: string; to: string }) => Promise<BookingSlot[]>

export function createDayTimes(source: SlotSource, changed: () => void) {
  const state = {
    load: 'loaded' as 'loading' | 'failed' | 'loaded',
    /** The open times of the day that was loaded last. */
    slots: [] as BookingSlot[],
    /** Whether a day is full. Days not asked about yet are absent. */
    full: new Map<string, boolean>(),
  }
  const [startLoad, startPass] = [createLatest(), createLatest()]

  const openTimes = async (range: { from: string; to: string }) =>
    (await source(range)).filter(({ available }) => available)

  /** `quietly` keeps the old times in view until there are new ones. */
  async function loadDay(day: string, quietly = false) {
    const isNewest = startLoad()
    if (!quietly) {
      Object.assign(state, { load: 'loading', slots: [] })
      changed()
    }
    const slots = await openTimes({ from: day, to: day }).catch(() => null)
    if (!isNewest() || (quietly && !slots && state.load === 'loaded')) return
    Object.assign(state, { load: slots ? 'loaded' : 'failed', slots: slots ?? [] })
    if (slots) state.full.set(day, slots.length === 0)
    changed()
  }

  /** A failure only means that fewer days are marked as full. What a day's own load found is kept. */
  async function loadFullDays(days: readonly string[]) {
    const isNewest = startPass()
    state.full.clear()
    for (const range of rangeChunks(days).slice(0, CHUNKS_PER_PASS)) {
      const slots = await openTimes(range).catch(() => null)
      if (!slots || !isNewest()) return
      const open = new Set(slots.map(dayOfSlot))
      for (const day of days)
        if (day >= range.from && day <= range.to && !state.full.has(day)) state.full.set(day, !open.has(day))
      changed()
    }
  }

  return { state, loadDay, loadFullDays }
}
