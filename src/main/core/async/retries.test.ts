/*
 * Counts the attempts of a `createRetries` loop under real timers. The attempts' answers are
 * scripted, so the count alone shows whether a start cut a pause short, asked for one more attempt
 * or opened a second loop.
 */
import { setTimeout as wait } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'

import { createRetries } from './retries.ts'

test('a start ends the pause after a failed attempt', async () => {
  const work = vi.fn<() => Promise<boolean>>().mockResolvedValueOnce(false).mockResolvedValue(true)
  const start = createRetries(work, () => () => true)
  start()
  await wait(5)
  // The pause would last 1000 ms, so a second attempt within 5 ms can only come from this start.
  start()
  await wait(5)
  expect(work).toHaveBeenCalledTimes(2)
})

test('a start during an attempt is followed by another, and a new session doesn’t wait for the old one’s', async () => {
  let epoch = 0
  let attempts = 0
  const answers: Promise<boolean>[] = []
  const start = createRetries(
    () => {
      attempts += 1
      return answers.shift() ?? Promise.resolve(true)
    },
    () => {
      const taken = epoch
      return () => taken === epoch
    },
  )
  answers.push(wait(5, true))
  start()
  start()
  // The second start came during the first attempt, so its true doesn't count. The next attempt
  // follows after the full pause of 1000 ms, hence the long limit.
  await vi.waitFor(() => expect(attempts).toBe(2), 3000)

  // Never settles, so the old session's loop is still inside its attempt when the epoch changes.
  answers.push(new Promise(() => {}))
  start()
  epoch += 1
  start()
  expect(attempts).toBe(4)
})
