/*
 * Takes the caller ID card through one story: an own name is typed, fails to save twice, is saved
 * and then undone. The `practice` object plays the server: the mocked save writes to it and the
 * mocked snapshot reads from it, so a reload finds what was saved. Each step builds on the one
 * before.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { CallerIdAnswer } from '#shared/ipcChannels/core.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { PracticeCallerId } from './PracticeCallerId.tsx'

afterEach(() => void vi.unstubAllGlobals())

const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))

test('an own name is folded, survives a failed save, and Undo goes back to following the suggestions', async () => {
  const practice = { caller_id_name: null as string | null, caller_id_suggestions: ['WILLOW THERAPY', 'WILLOW'] }
  const setCallerIdName = vi.fn<(name: string | null) => Promise<CallerIdAnswer>>(async (name) => {
    practice.caller_id_name = name
    return { ok: true, caller_id: null }
  })
  playKivo({ settings: { getSnapshot: async () => ({ practice }) as never, setCallerIdName } })
  const onValue = vi.fn<(name: string | null, dirty: boolean) => void>()
  render(
    <KivoThemeProvider>
      <PracticeCallerId practiceName="Willow Therapy" onValue={onValue} />
    </KivoThemeProvider>,
  )
  await screen.findByText('Calls show WILLOW THERAPY, from your practice name.')
  fireEvent.click(screen.getByRole('radio', { name: 'Write your own' }))
  const type = (value: string) => fireEvent.change(screen.getByRole('textbox'), { target: { value } })
  type('sixteen letters1')
  // These 16 characters can't be saved, so the preview stays on the saved name while the card
  // already counts as changed.
  expect(onValue).toHaveBeenLastCalledWith('WILLOW THERAPY', true)
  type('Zoé & Ana')

  // A `Once` answer serves a single call and skips the mock's own body, so the two failures leave
  // `practice` as it was and only the third try writes to it.
  setCallerIdName.mockRejectedValueOnce(new Error('offline'))
  await press('Save caller ID')
  await screen.findByText(/Couldn’t save. Calls still show WILLOW THERAPY\./)
  setCallerIdName.mockResolvedValueOnce({ ok: false, status: 0, code: 'UNKNOWN', message: 'Couldn’t save.' })
  await press('Try again')
  await screen.findByText('That may have been saved.')
  await press('Try again')
  await press('Undo')
  await screen.findByText('Calls show WILLOW THERAPY, from your practice name.')
  // Trying again repeats the folded name, hence three equal calls. Undo sends null because no name
  // had been chosen before.
  expect(setCallerIdName.mock.calls.flat()).toEqual([...Array<string>(3).fill('ZOE AND ANA'), null])
})
