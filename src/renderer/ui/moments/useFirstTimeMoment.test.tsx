/*
 * Follows one list through loading, empty, filled and empty again, then mounts the hook afresh to
 * check what was stored.
 */
import { renderHook } from '@testing-library/react'
import { beforeEach, expect, test } from 'vitest'

import { firstTimeKey, useFirstTimeMoment } from './useFirstTimeMoment.ts'

// The hook reads storage when it mounts, so a leftover mark would change the first results.
beforeEach(() => localStorage.clear())

const KEY = firstTimeKey('forms-inbox', '')

test('the illustration shows until the list has been seen with items, and never again', () => {
  expect(KEY).toBe('kivo.moment.forms-inbox.seen.default')
  const list = (items: number, more = {}) => ({ items, loading: false, ...more })
  const { result, rerender } = renderHook((options) => useFirstTimeMoment(KEY, options), {
    initialProps: list(0, { loading: true }),
  })
  // The mount counts as the first result, so four rerenders give five values.
  const shown = [result.current]
  for (const options of [list(0, { settled: false }), list(0), list(3), list(0)]) {
    rerender(options)
    shown.push(result.current)
  }
  expect(shown).toEqual([false, false, true, false, false])
  // A new mount has no state of its own and must read the stored mark; with persist off it ignores
  // that mark and shows the picture again.
  expect(renderHook(() => useFirstTimeMoment(KEY, list(0))).result.current).toBe(false)
  expect(renderHook(() => useFirstTimeMoment(KEY, list(0, { persist: false }))).result.current).toBe(true)
})
