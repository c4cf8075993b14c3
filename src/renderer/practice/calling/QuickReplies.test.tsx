/*
 * Renders the card on a fake bridge whose single reply changes between opening and saving, as if a
 * colleague had edited it. Saving must then combine the typed label with the newer message.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { QuickReplies } from './QuickReplies.tsx'

afterEach(() => void vi.unstubAllGlobals())

test('a reply’s new label keeps the message that a colleague has written since', async () => {
  const reply = { id: 'late', label: 'Late', body: 'I’m late.', sort_order: 0 }
  const update = vi.fn<(id: string, label: string, body: string) => Promise<void>>(async () => {})
  // Hands out a copy, so changing `reply` later leaves the card with the old words until it reads
  // the state again.
  const state = async () => ({ replies: [{ ...reply }], can_edit: true, source: 'practice' as const })
  playKivo({ quickReplies: { state, update } })
  render(<QuickReplies admin />, { wrapper: KivoThemeProvider })
  fireEvent.click(await screen.findByRole('button', { name: /I’m late/ }))
  reply.body = 'We’re running late.'
  // The space at the end also checks that the label is trimmed before it is stored.
  fireEvent.change(screen.getByLabelText('Button label'), { target: { value: 'Running late ' } })
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await waitFor(() => expect(update).toHaveBeenCalledWith('late', 'Running late', 'We’re running late.'))
})
