/*
 * Drives the controller alone, without React, on a fake clock. The tests follow a press through
 * its phases and check when it commits, how undo, hold and the next press change that, and what
 * dispose does with pending rows.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { createDoneController } from './doneController.ts'

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

/**
 * The done list records commits as "a" and undos as "a undone", in the order in which they happen.
 */
function controllerWith(reduceMotion = false) {
  const done: string[] = []
  const controller = createDoneController({ reduceMotion })
  const press = (id: string) =>
    controller.press(id, { onCommit: () => void done.push(id), onUndo: () => void done.push(`${id} undone`) })
  return { controller, press, done }
}

// Each step holds the time since the press, the phase, and whether the toast is up. The undo
// window starts with the toast, so it ends at 120 + 6000 = 6120 ms, or at 6000 ms with reduced
// motion, where the toast comes at once.
test.each([
  {
    reduceMotion: false,
    course: [
      [0, 'pressed', false],
      [120, 'ticked', true],
      [600, 'folding', true],
      [840, 'hidden', true],
      [6119, 'hidden', true],
      [6120, 'rest', false],
    ],
  },
  {
    reduceMotion: true,
    course: [
      [0, 'ticked', true],
      [600, 'folding', true],
      [750, 'hidden', true],
      [5999, 'hidden', true],
      [6000, 'rest', false],
    ],
  },
])('marking a row done goes through every phase, reduced motion $reduceMotion', ({ reduceMotion, course }) => {
  const { controller, press, done } = controllerWith(reduceMotion)
  press('a')
  let now = 0
  for (const [at, phase, toast] of course as [number, string, boolean][]) {
    vi.advanceTimersByTime(at - now)
    now = at
    expect([at, controller.phase('a'), controller.snapshot().toast !== null]).toEqual([at, phase, toast])
  }
  expect(done).toEqual(['a'])
})

test('the next press commits the one before, also within the press itself', () => {
  const { controller, press, done } = controllerWith()
  press('a')
  vi.advanceTimersByTime(50)
  press('b')
  // Ignored, because b already has an entry.
  press('b')
  vi.advanceTimersByTime(120)
  // At 50 ms a had no toast, so pressing b left it pending. Its toast came at 120 ms, and b's
  // toast at 170 ms committed it.
  expect([done, controller.snapshot().toast?.id]).toEqual([['a'], 'b'])
  vi.advanceTimersByTime(900)
  expect(controller.snapshot().phases).toEqual({ b: 'hidden' })
  press('c')
  expect(done).toEqual(['a', 'b'])
})

test('undo brings a hidden row back, until it has committed', () => {
  const { controller, press, done } = controllerWith()
  expect(controller.undo()).toBe(false)
  press('a')
  vi.advanceTimersByTime(3000)
  expect([controller.undo(), controller.phase('a')]).toEqual([true, 'rest'])
  vi.advanceTimersByTime(9000)
  press('a')
  vi.advanceTimersByTime(200)
  controller.flush()
  expect([controller.undo('a'), controller.phase('a')]).toEqual([false, 'ticked'])
  // The press was 200 ms ago, so this reaches 840 ms, when the committed row is hidden and its
  // entry goes. Until then it kept its phase.
  vi.advanceTimersByTime(640)
  expect([controller.phase('a'), done]).toEqual(['rest', ['a undone', 'a']])
})

// Of 6000 ms, 2000 leave 4000. After 5500 only 500 would be left, which is raised to the least of
// 1000.
test.each([
  { heldAfter: 2000, left: 4000 },
  { heldAfter: 5500, left: 1000 },
])('the toast waits while it is held, then leaves $left ms', ({ heldAfter, left }) => {
  const { controller, press, done } = controllerWith()
  press('a')
  // The first 120 ms pass before the toast is up.
  vi.advanceTimersByTime(120 + heldAfter)
  controller.hold(true)
  vi.advanceTimersByTime(60_000)
  controller.hold(false)
  vi.advanceTimersByTime(left - 1)
  expect(done).toEqual([])
  vi.advanceTimersByTime(1)
  expect(done).toEqual(['a'])
})

test('leaving commits all that is pending in order, whatever one of them throws', () => {
  const reported = vi.fn<() => void>()
  vi.stubGlobal('reportError', reported)
  const { controller, press, done } = controllerWith()
  press('a')
  // Stands between two others, to show that its error is reported and b still commits.
  controller.press('broken', {
    onCommit: () => {
      throw new Error('no')
    },
  })
  press('b')
  controller.dispose()
  expect([done, reported.mock.calls.length]).toEqual([['a', 'b'], 1])
  // The timers were cleared, so nothing commits a second time.
  vi.advanceTimersByTime(9000)
  expect(done).toEqual(['a', 'b'])
  press('later')
  expect(controller.phase('later')).toBe('pressed')
  vi.unstubAllGlobals()
})
