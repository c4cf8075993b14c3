/*
 * Pins down the chat helpers that work on plain numbers, the bubble outline and the grouping into
 * runs, and then the composer field's choice of which Enter submits.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

import { bubblePath, pathNumber } from './bubbleShape.ts'
import { chatRuns, RUN_GAP_MS } from './chatRuns.ts'
import { ComposerField } from './ComposerField.tsx'

test('a left bubble mirrors a right one, and a low bubble starts its tail where the corner ends', () => {
  // The radius is min(16, 20 / 2, 100 / 2) = 10, and the tail starts at max(10, 20 - 12 * 0.61) =
  // 12.68.
  expect(bubblePath(100, 20, { side: 'right', tail: true })).toBe(
    'M10 0H90A10 10 0 0 1 100 10V12.68C100.61 16.95 102.44 19.7 104.88 20.61C101.83 21.59 96.95 21.4 93.9 20' +
      'H10A10 10 0 0 1 0 10V10A10 10 0 0 1 10 0Z',
  )
  // At height 14 the radius is 7, but 14 - 7.32 = 6.68 lies above the corner's end, so the tail
  // starts at 7. Mirroring turns x = 7 into 93.
  expect(bubblePath(100, 14, { side: 'left', tail: true })).toMatch(/^M93 0H7A7 7 0 0 0 0 7V7C-0.61 /)
  // Rounding -0.5 gives negative zero, which String writes without a sign.
  expect([-0.005, -1.236].map(pathNumber)).toEqual(['0', '-1.24'])
})

const noon = new Date(2026, 2, 4, 12).getTime()
const midnight = new Date(2026, 2, 5).getTime()

test.each([
  { why: 'exactly the gap apart', times: [noon, noon + RUN_GAP_MS], joined: true },
  { why: 'a millisecond more', times: [noon, noon + RUN_GAP_MS + 1], joined: false },
  { why: 'stamped earlier than the one before', times: [noon, noon - 1], joined: false },
  { why: 'across midnight', times: [midnight - 1, midnight], joined: false, newDay: true },
])('two messages of one speaker: $why', ({ times, joined, newDay = false }) => {
  // The items are their own timestamps, so Number reads the time. The first entry has nothing
  // before it and therefore opens a day.
  expect(chatRuns(times, () => 'client', Number)).toMatchObject([
    { first: true, last: !joined, newDay: true },
    { first: !joined, last: true, newDay },
  ])
})

test.each([
  { submitKey: 'enter', key: {}, submits: true },
  { submitKey: 'enter', key: { shiftKey: true }, submits: false },
  { submitKey: 'enter', key: { isComposing: true }, submits: false },
  { submitKey: 'mod-enter', key: {}, submits: false },
  { submitKey: 'mod-enter', key: { ctrlKey: true }, submits: true },
] as const)('submit key $submitKey, Enter with $key: submits $submits', ({ submitKey, key, submits }) => {
  const onSubmit = vi.fn<() => void>()
  render(<ComposerField value="Hello" onChange={() => {}} onSubmit={onSubmit} submitKey={submitKey} />)
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter', ...key })
  expect(onSubmit).toHaveBeenCalledTimes(submits ? 1 : 0)
})
