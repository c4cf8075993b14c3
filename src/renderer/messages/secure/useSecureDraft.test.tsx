/*
 * Checks that a draft lives outside the hook: a second mount with the same session id finds the
 * text, and clearing all drafts empties it while the hook is mounted.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'

import { clearAllDrafts } from '#renderer/data/saving/drafts.ts'

import { useSecureDraft } from './useSecureDraft.ts'

test('a secure draft outlives its pane, but goes with the other drafts at a lock', () => {
  const openPane = () => renderHook(() => useSecureDraft('chat', []))
  const first = openPane()
  act(() => first.result.current.set('Half a thought'))
  first.unmount()
  const { result } = openPane()
  expect(result.current.text).toBe('Half a thought')
  act(clearAllDrafts)
  expect(result.current.text).toBe('')
})
