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
    /** The days on which `findDays` found times, free or taken. */
    days: [] as string[],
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

  /** For a step whose hours only the source knows. */
  async function findDays(among: readonly string[]) {
    const isNewest = startPass()
    const found = new Set<string>()
    let isComplete = true
    if (state.days.length === 0) {
      state.load = 'loading'
      changed()
    }
    for (const range of rangeChunks(among)) {
      const slots = await source(range).catch(() => null)
      if (!isNewest()) return
      if (!slots) {
        isComplete = false
        break
      }
      for (const slot of slots) {
        const day = dayOfSlot(slot)
        if (!found.has(day)) state.full.set(day, true)
        found.add(day)
        if (slot.available) state.full.set(day, false)
      }
      if (found.size === 0) continue
      state.days = [...found].sort()
      changed()
    }
    if (state.days.length > 0) return
    state.load = isComplete ? 'loaded' : 'failed'
    changed()
  }

  return { state, loadDay, loadFullDays, findDays }
}
