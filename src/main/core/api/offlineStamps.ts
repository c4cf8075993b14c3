import { HOUR_MS } from '#shared/time/day.ts'

const OFFLINE_LIMIT_MS = 72 * HOUR_MS
const CLOCK_BACK_TOLERANCE_MS = 10 * 60 * 1000
const STAMP_WRITE_INTERVAL_MS = 60 * 1000

export interface Stamps {
  /** The time of the last successful signed-in request. */
  lastServerOkAt: number | null
  highestSeenAt: number | null
}

export type StampWriter = (stamps: Stamps) => void

export interface OfflineLimitState {
  locked: boolean
  reason?: 'never_checked' | 'clock_back' | 'past_limit'
  hoursSinceCheck: number | null
}

/** A finite, positive timestamp; anything else counts as missing. */
export function stampOrNull(value: unknown): number | null {
  return typeof value === 'number' && Number.isFinite(value) && value > 0 ? value : null
}

/** A computer that was cut off for long, or whose clock was turned back, no longer shows payments. */
export function offlineLimitState(stamps: Stamps, now: number, limitMs?: number): OfflineLimitState {
  const okAt = stampOrNull(stamps.lastServerOkAt)
  const limit = Math.min(stampOrNull(limitMs) ?? OFFLINE_LIMIT_MS, OFFLINE_LIMIT_MS)
  if (!stampOrNull(now)) return { locked: true, reason: 'clock_back', hoursSinceCheck: null }
  if (!okAt) return { locked: true, reason: 'never_checked', hoursSinceCheck: null }

  const hoursSinceCheck = Math.max(0, Math.floor((now - okAt) / HOUR_MS))
  const seenAt = stampOrNull(stamps.highestSeenAt) ?? okAt
  if (now < seenAt - CLOCK_BACK_TOLERANCE_MS) return { locked: true, reason: 'clock_back', hoursSinceCheck }
  if (now - okAt > limit) return { locked: true, reason: 'past_limit', hoursSinceCheck }
  return { locked: false, hoursSinceCheck }
}

export function createOfflineStamps() {
  const stamps: Stamps = { lastServerOkAt: null, highestSeenAt: null }
  const writtenAt: { ok: number | null; seen: number | null } = { ok: null, seen: null }
  let sink: StampWriter | null = null

  function write(kind: 'ok' | 'seen', now: number, force = false) {
    if (!sink) return
    const last = writtenAt[kind]
    if (!force && last !== null && now >= last && now - last < STAMP_WRITE_INTERVAL_MS) return
    writtenAt[kind] = now
    try {
      sink({ ...stamps })
    } catch {
      // The next due write tries again.
    }
  }

  function noteClockSeen(now = Date.now()) {
    if (!stampOrNull(now) || now <= (stamps.highestSeenAt ?? 0)) return
    stamps.highestSeenAt = now
    write('seen', now)
  }

  return {
    load: (stored: Stamps, writer: StampWriter | null) => {
      sink = writer
      // A success in this run is more reliable than the stored times.
      if (stamps.lastServerOkAt !== null) return
      stamps.lastServerOkAt = stampOrNull(stored.lastServerOkAt)
      const seenAt = stampOrNull(stored.highestSeenAt)
      if (seenAt && seenAt > (stamps.highestSeenAt ?? 0)) stamps.highestSeenAt = seenAt
    },
    noteServerOk: (now = Date.now()) => {
      if (!stampOrNull(now)) return
      const clockWasAhead = (stamps.highestSeenAt ?? 0) > now
      stamps.lastServerOkAt = now
      stamps.highestSeenAt = now
      write('ok', now, clockWasAhead)
    },
    noteClockSeen,
    state: (now = Date.now()) => {
      const state = offlineLimitState(stamps, now)
      // Recorded after the check, so that a clock that is later set back is noticed.
      noteClockSeen(now)
      return state
    },
    /** For when this computer starts afresh. */
    forget: () => {
      stamps.lastServerOkAt = null
      stamps.highestSeenAt = null
      writtenAt.ok = null
      writtenAt.seen = null
    },
  }
}

export const offlineStamps = createOfflineStamps()
