/*
 * Plays one person through replacing a recovery code that still guards keys: refusal, list of
 * losses, consent, and the new code on show. The making dialog and the prompt are rendered
 * separately and meet only in the `newCode` store, which is what lets the code survive an unmount
 * of the prompt.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

import { KeyBackupPrompt } from './KeyBackupPrompt.tsx'
import { NewCodeModal } from './NewCodeModal.tsx'

afterEach(() => vi.unstubAllGlobals())

test('someone who would lose keys with their old code must agree first, and sees the new one until they have it', async () => {
  // Four entries become three lines in the dialog: both with `elsewhere: true` get the same
  // sentence, which is listed once.
  const onlyInBackup = [
    { scope_type: 'line', scope_id: 'l1', elsewhere: false },
    { scope_type: 'practice', scope_id: 'willow', elsewhere: false },
    { scope_type: 'practice', scope_id: 'harbor', elsewhere: true },
    { scope_type: 'line', scope_id: 'harbor-front', elsewhere: true },
  ]
  playKivo({
    recoveryCodes: {
      regenerate: async (loseKeys?: boolean) => {
        // The first press sends false and is refused with the text that `wouldLoseKeys` looks for;
        // the second sends true.
        if (!loseKeys) throw new Error('recovery_code_new_failed:keys_only_in_backup')
        return { codes: ['ABCD-EFGH-JKMN-PQRS'], backed_up: true }
      },
      backupStatus: async () => ({ state: 'on', updatedAt: null, codeOrigin: 'device', onlyInBackup }),
    },
    lines: { listKnown: async () => [{ id: 'l1', display_name: 'Front desk' } as LineRecord] },
  })
  const shell = <KeyBackupPrompt />
  // Unmounts itself when done, as its callers in the app do, leaving the prompt alone to show the
  // code.
  const dialog = render(<NewCodeModal onClose={() => {}} onDone={() => dialog.unmount()} />)
  const open = render(shell)
  await userEvent.click(screen.getByRole('button', { name: 'Make new code' }))
  const losses = await screen.findAllByRole('listitem')
  expect(losses.map((loss) => loss.textContent)).toEqual([
    'Texts and voicemails of Front desk',
    'Contacts and team chat',
    expect.stringContaining('your other practices'),
  ])
  await userEvent.click(screen.getByRole('button', { name: 'Lose them and make a new code' }))
  expect(await screen.findByText('ABCD-EFGH-JKMN-PQRS')).toBeTruthy()
  // As a lock does.
  open.unmount()
  // A fresh mount has no local state, so the code can only come from the store.
  render(shell)
  expect(await screen.findByText('ABCD-EFGH-JKMN-PQRS')).toBeTruthy()
  await userEvent.click(screen.getByRole('button', { name: 'Done' }))
  expect(screen.queryByText('ABCD-EFGH-JKMN-PQRS')).toBeNull()
})
