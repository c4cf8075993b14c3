/*
 * Plays one save of the spam filter against a stubbed bridge, with a colleague's change arriving
 * in between and the first attempt failing. The order matters: edit, change the stored record,
 * save, wait for the failure, save again.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { SpamFilterModal } from './SpamFilterModal.tsx'

afterEach(() => void vi.unstubAllGlobals())

test('a save keeps what a colleague has blocked meanwhile, and takes the number still in the field, also at a second try; a client’s number brings a warning', async () => {
  // Builds a whole `spam_filter` record, used both for what is stored and for what should be sent.
  const withNumbers = (...blocked_numbers: string[]) => ({ spam_filter: { enabled: true, blocked_numbers } })
  // Reassigned further down; `getSettings` reads the variable at each call and so returns the
  // later record.
  let stored = withNumbers('+15035550101', '+15035550102')
  // Only the first call rejects, so the second save can go through.
  const update = vi.fn<typeof window.kivo.lines.update>().mockRejectedValueOnce(new Error('UNKNOWN'))
  playKivo({
    lines: { getSettings: async () => stored, update },
    contacts: {
      // Knows a single contact, whose number is the one typed below.
      batchLookupNames: async (phones) => (phones.includes('+15035550104') ? { '+15035550104': 'Maya' } : {}),
    },
  })
  const line = { id: 'front', display_name: 'Desk', telnyx_number: '+15035550110' }
  render(
    <KivoThemeProvider>
      <SpamFilterModal line={line} onClose={() => {}} onChanged={() => {}} />
    </KivoThemeProvider>,
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Unblock (503) 555-0101' }))
  fireEvent.change(screen.getByLabelText('Block a number'), { target: { value: '5035550104' } })
  await screen.findByText('Maya is a saved contact.')
  // The colleague blocks 0103 after the dialog has read its settings.
  stored = withNumbers('+15035550101', '+15035550102', '+15035550103')
  fireEvent.click(screen.getByRole('button', { name: 'Save' }))
  await screen.findByText(/can’t tell whether that was saved/)
  const save = screen.getByRole<HTMLButtonElement>('button', { name: 'Save' })
  // The button ignores presses for as long as it looks busy.
  await waitFor(() => expect([save.disabled, save.classList.contains('ant-btn-loading')]).toEqual([false, false]))
  fireEvent.click(save)
  await waitFor(() => expect(update).toHaveBeenCalledTimes(2))
  // Checks both attempts: 0101 was unblocked, 0103 came from the colleague and 0104 was still in
  // the field. From 01, 02, 03 that leaves 02, 03, 04 each time.
  for (const [, sent] of update.mock.calls)
    expect(sent).toEqual(withNumbers('+15035550102', '+15035550103', '+15035550104'))
})
