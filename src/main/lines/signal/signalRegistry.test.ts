/*
 * Sends frames through `handleMessage` as the socket would, with the push to the screens and the
 * reading of feeds replaced by recorders. This shows the order from a frame to its work, to a
 * repeat after a failure, to the event.
 */
import { beforeEach, expect, test, vi } from 'vitest'

import { push } from '#main/core/push.ts'
import { lineSyncService } from '#main/lines/feed/lineSyncService.ts'

import { notifyRenderer } from './screenEvents.ts'
import { handleMessage } from './signalMessages.ts'
import { catchUpOnSignals, onSignal } from './signalRegistry.ts'

/**
 * What the screens were sent, and which feeds were read; null in `read` stands for all lines.
 */
const events: unknown[] = []
const read: (string | null)[] = []
const send = (frame: object) => handleMessage(JSON.stringify({ type: 'envelope:new', ...frame }))

beforeEach(() => {
  // Emptied in place, since the recorders below keep writing to these same arrays.
  events.length = 0
  read.length = 0
  vi.spyOn(push, 'toAll').mockImplementation((...pushed: unknown[]) => void events.push(pushed[1]))
  vi.spyOn(lineSyncService, 'sync').mockImplementation(async (lineId) => {
    read.push(lineId)
    return { ok: true, count: 1 }
  })
  vi.spyOn(lineSyncService, 'syncAll').mockImplementation(async () => {
    read.push(null)
    return true
  })
})

test('work that fails is repeated, again when the socket opens, and the screens hear of each success', async () => {
  const frames: object[] = []
  // Registered in the module's own map, which outlives the test, so no other test here may claim
  // the same kind.
  onSignal('test_work', {
    run: async (frame) => {
      frames.push(frame)
      if (frames.length === 1) throw new Error('no connection')
      return true
    },
    event: () => ({ type: 'people' }),
  })
  send({ content_type: 'test_work', id: 1 })
  // The first run gets the frame and throws; the repeat gets an empty frame and succeeds.
  await vi.waitFor(() => expect(frames).toMatchObject([{ id: 1 }, {}]))
  // Both in one step, in which no screen can read.
  expect(events).toHaveLength(1)
  catchUpOnSignals()
  await vi.waitFor(() => expect(events).toHaveLength(2))
  // The handler isn't marked `ofLine`, so no feed is read for it.
  expect(read).toEqual([])
})

test('the screens hear of each step that changed something, however soon one follows the other', async () => {
  // Two separate turns of the event loop, so the two equal events must not be merged into one.
  for (let steps = 0; steps < 2; steps += 1) setImmediate(notifyRenderer, { type: 'people' })
  await vi.waitFor(() => expect(events).toHaveLength(2))
})

test('a kind that no feature knows is looked up in the feed of its line alone', async () => {
  send({ content_type: 'something_new', line_id: 'l1' })
  await vi.waitFor(() => expect(events).toEqual([{ type: 'line', lineId: 'l1' }]))
  expect(read).toEqual(['l1'])
})
