import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import type { ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'

/** Clients whom a group text doesn't tell what they need to know, so that somebody calls them. Each with hour and phone. */
export interface Untold {
  /** They get no text. */
  missed: string[]
  /** It goes out so late that they may be on their way, or there. */
  late: string[]
  /** Several visits have their phone, which gets one text that names one of them. */
  sharing: string[]
  /** Their visit names nobody of the team, so nobody knows whether they are meant. */
  perhaps: string[]
  /** They were told the hour on another clock than the practice's. */
  otherClock: string[]
  /** The text can't cancel their visits, such as those booked on a page. */
  staying: string[]
  /** Some calendars couldn't be read. */
  incomplete: boolean
  /** Those that the text can cancel. */
  visits: Pick<ScheduleItem, 'id' | 'clientName' | 'clientPhone' | 'clientEmail'>[]
}

export const NOBODY: Untold = {
  missed: [],
  late: [],
  sharing: [],
  perhaps: [],
  otherClock: [],
  staying: [],
  incomplete: false,
  visits: [],
}

/** What the composer found, by group text. After a restart, only the service's counts tell of them. */
const found = createStore<Record<string, Untold>>({})

export const keepUntold = (groupTextId: string, untold: Untold): void =>
  found.set((all) => ({ ...all, [groupTextId]: untold }))

export const untoldOf = (groupTextId: string): Untold => found.get()[groupTextId] ?? NOBODY

export const useUntoldOf = (groupTextId: string): Untold => useStore(found, (all) => all[groupTextId]) ?? NOBODY
