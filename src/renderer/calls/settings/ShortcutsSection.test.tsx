/*
 * Checks how key presses become stored shortcuts and how the settings page records them. The table
 * feeds each press through the recorder's conversion and then through the matcher, so the two
 * can't drift apart. The page test goes through refused, saved and abandoned recordings.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { matchesAccelerator } from '#renderer/frame/shell/accelerators.ts'
import { DEFAULT_PREFS, mergePrefs } from '#shared/account/computerPrefs.ts'

import { acceleratorOf } from './recordedKeys.ts'
import { ShortcutsSection } from './ShortcutsSection.tsx'

const press = (key: string, code: string, held = {}) => ({
  key,
  code,
  ctrlKey: false,
  metaKey: false,
  altKey: false,
  shiftKey: false,
  ...held,
})

// The letter or digit comes from the physical key: Shift turns 1 into ! and Alt turns M into µ,
// yet they are recorded as 1 and M. On a Mac, Ctrl stays Ctrl and the Command key gives CmdOrCtrl.
// Shift with a letter, or a modifier by itself, gives null.
test.each([
  { keys: press('m', 'KeyM', { ctrlKey: true, altKey: true }), mac: false, gives: 'CmdOrCtrl+Alt+M' },
  { keys: press('!', 'Digit1', { ctrlKey: true, shiftKey: true }), mac: false, gives: 'CmdOrCtrl+Shift+1' },
  { keys: press('µ', 'KeyM', { ctrlKey: true, altKey: true }), mac: true, gives: 'Ctrl+Alt+M' },
  { keys: press('F9', 'F9', { metaKey: true }), mac: true, gives: 'CmdOrCtrl+F9' },
  { keys: press('A', 'KeyA', { shiftKey: true }), mac: false, gives: null },
  { keys: press('Control', 'ControlLeft', { ctrlKey: true }), mac: false, gives: null },
])('$keys.key is recorded as $gives, which the same press then matches', ({ keys, mac, gives }) => {
  expect(acceleratorOf(keys, mac)).toBe(gives)
  expect(matchesAccelerator(keys, gives ?? '', mac)).toBe(gives !== null)
})

test('recording refuses taken keys, saves free ones, and always gives the call keys back', async () => {
  const recording = vi.fn<(on: boolean) => Promise<void>>(async () => {})
  playKivo({
    computerPrefs: {
      get: async () => DEFAULT_PREFS,
      update: async (patch) => mergePrefs(DEFAULT_PREFS, patch),
      recording,
    },
  })
  const { unmount } = render(<ShortcutsSection />)
  const record = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))
  const type = (key: string) => fireEvent.keyDown(window, press(key, '', { ctrlKey: true }))

  await record('Answer: Ctrl Shift A. Change')
  type('k')
  expect(screen.getByRole('alert').textContent).toBe('Ctrl K is already Search.')
  type('c')
  expect(screen.getByRole('alert').textContent).toContain('kept for your computer')
  type('1')
  await record('Answer: Ctrl 1. Change')
  act(() => screen.getByText('Press new keys…').blur())
  await record('Answer: Ctrl 1. Change')
  unmount()
  // Three recordings, each a true followed by a false: the first ends with the save of Ctrl 1, the
  // second when the box loses focus, the third when the page unmounts. The two refused presses add
  // nothing, because the recorder stays open.
  expect(recording.mock.calls.flat()).toEqual([true, false, true, false, true, false])
})
