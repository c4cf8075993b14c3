/*
 * Checks that the hook picks a sender once and keeps to it while the lines around it change.
 */
import { renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'

import type { LineRecord } from '#shared/lines/lines.ts'

import { useSenderLine } from './useSenderLine.ts'

/**
 * The order is fixed, and only the lines named can text.
 */
const lines = (...texting: string[]) =>
  ['front', 'dana', 'ruth'].map((id) => ({ id, sms_enabled: Number(texting.includes(id)) }) as LineRecord)

test.each([
  { why: 'the first that can text', asked: undefined, from: 'dana' },
  { why: 'the one that was asked for', asked: 'ruth', from: 'ruth' },
  { why: 'another when that can’t text', asked: 'front', from: 'dana' },
])('a text goes from $why, and from no other once that stops texting', ({ asked, from }) => {
  const { result, rerender } = renderHook((now) => useSenderLine(now, asked).line?.id, {
    initialProps: lines('dana', 'ruth'),
  })
  expect(result.current).toBe(from)
  // The front line comes first and can text now, so choosing again on each render would switch to
  // it in the first and last cases.
  rerender(lines('front', 'dana', 'ruth'))
  expect(result.current).toBe(from)
  rerender(lines('front'))
  expect(result.current).toBeUndefined()
})
