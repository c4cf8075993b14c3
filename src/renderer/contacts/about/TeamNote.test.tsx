/*
 * Takes a note through a failed save, closing and reopening, and checks that the unsaved text
 * returns for that person alone and is gone once saved.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

import { TeamNote } from './TeamNote.tsx'

test('a note that couldn’t be saved is there when its contact is opened again, until it is saved', async () => {
  // Only the first call fails. The second returns undefined, which counts as saved.
  const onSave = vi.fn<(text: string) => Promise<void>>().mockRejectedValueOnce(new Error('offline'))
  const open = (personId: string) =>
    render(<TeamNote personId={personId} note="" gone={false} onWriting={() => {}} onSave={onSave} />)
  const save = () => fireEvent.click(screen.getByRole('button', { name: 'Save' }))

  const first = open('theo')
  fireEvent.click(screen.getByRole('button'))
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Prefers mornings' } })
  save()
  await screen.findByRole('alert')
  first.unmount()
  const other = open('maya')
  expect(screen.queryByRole('textbox')).toBeNull()
  other.unmount()

  const again = open('theo')
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').value).toBe('Prefers mornings')
  save()
  await vi.waitFor(() => expect(screen.queryByRole('textbox')).toBeNull())
  // Opening once more shows that the kept text itself was dropped, not just the editor closed.
  again.unmount()
  open('theo')
  expect(screen.queryByRole('textbox')).toBeNull()
})
