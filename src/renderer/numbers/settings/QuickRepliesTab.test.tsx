/*
 * Checks on two pages that a quick reply with an unfilled placeholder shows a message and never
 * reaches the create call. Both pages run through the same steps against a stubbed bridge,
 * differing only in the label of the message field and the name of the save button.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { QuickReplies } from '#renderer/practice/calling/QuickReplies.tsx'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { QuickRepliesTab } from './QuickRepliesTab.tsx'

// Removes stubbed globals, so that one case can't leak into the next.
afterEach(() => void vi.unstubAllGlobals())

test.each([
  { page: <QuickReplies admin />, field: 'Message', save: 'Save' },
  { page: <QuickRepliesTab admin />, field: 'Message text', save: 'Add' },
])('no quick reply is saved with a placeholder that clients would read ($save)', async ({ page, field, save }) => {
  // Has no implementation, as the test passes only if it isn't called.
  const create = vi.fn<() => Promise<never>>()
  const state = async () => ({ replies: [], can_edit: true, source: 'practice' as const })
  playKivo({ quickReplies: { state, list: async () => [], create } })
  render(page, { wrapper: KivoThemeProvider })
  await screen.findByText(/^No (quick replies|templates) yet/)
  // One form may have to be opened first, the other is already there. queryByRole gives null where
  // getByRole would throw.
  const add = screen.queryByRole('button', { name: 'Add a quick reply' })
  if (add) fireEvent.click(add)
  fireEvent.change(screen.getByLabelText('Button label'), { target: { value: 'Hello' } })
  fireEvent.change(screen.getByLabelText(field), { target: { value: 'Hi {first_name}' } })
  fireEvent.click(screen.getByRole('button', { name: save }))
  // Waiting for the message first makes sure that the page has reacted before the call count is
  // checked.
  await screen.findByText('A quick reply can’t fill in {first_name}.')
  expect(create).not.toHaveBeenCalled()
})
