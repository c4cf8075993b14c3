/*
 * Loads the waitlist under one shared key, so that other code can reload the same list by it, with
 * a five-minute poll beside the live signal.
 */
import { useLoad, type Load } from '#renderer/data/reading/useLoad.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

export const WAITLIST_KEY = ['schedule', 'waitlist'] as const

export const useWaitlist = (enabled = true): Load<WaitlistEntry[]> =>
  useLoad({
    key: WAITLIST_KEY,
    load: () => window.kivo.schedule.waitlist(),
    enabled,
    live: { signals: ['waitlist'], pollMs: 5 * MINUTE_MS },
  })
