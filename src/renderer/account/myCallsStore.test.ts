/*
 * Plays the service by hand: each read stays open until the test answers it, so answers can arrive
 * after a change or a sign-out. The steps build on one another in a single store.
 */
import { expect, test, vi } from 'vitest'

import type { MyCalls } from '#shared/lines/lines.ts'

import { createMyCallsStore } from './myCallsStore.ts'

/**
 * So far ahead that the pause still counts as running whenever the test runs.
 */
const PAUSED: MyCalls = { paused_until: '2999-03-05T18:00:00Z', pause_hours: 2 }
const RINGING: MyCalls = { paused_until: null, pause_hours: 2 }

test('a read that began before a pause doesn’t undo it, a lost response is settled, and one after sign-out is ignored', async () => {
  const reads: ((answer: MyCalls) => void)[] = []
  const store = createMyCallsStore(() => ({
    myCalls: () => new Promise((resolve) => reads.push(resolve)),
    pause: async () => PAUSED,
    resume: () => Promise.reject(new Error('offline')),
    setPauseHours: async () => PAUSED,
  }))
  const early = store.refresh()
  await store.pause()
  reads[0]?.(RINGING)
  await early
  expect(store.get()).toBe(PAUSED)

  // Whether a failed change went through is read back.
  const answerNext = async (answer: MyCalls) => {
    // Waits for the read that the failed `resume` starts, so an older, already answered one isn't
    // answered again.
    const before = reads.length
    await vi.waitUntil(() => reads.length > before)
    reads.at(-1)?.(answer)
  }
  await Promise.all([expect(store.resume()).rejects.toThrow('offline'), answerNext(PAUSED)])
  expect(store.get()).toBe(PAUSED)
  await Promise.all([expect(store.resume()).resolves.toBe(RINGING), answerNext(RINGING)])

  const late = store.refresh()
  store.clear()
  reads.at(-1)?.(PAUSED)
  await late
  expect(store.get()).toBeNull()
})
