import { setTimeout as wait } from 'node:timers/promises'

import { expect, test, vi } from 'vitest'
import type { TestInput } from 'x11'

import { openX11 } from '#shell/x11Display.ts'

import { createShortcuts } from './shortcuts.ts'
import { testDisplay } from './testDisplay.ts'

// Keycodes of the server's keyboard.
const [CONTROL, SHIFT, A] = [37, 50, 38]

test('registers a global shortcut, fires once for each press, and releases it', async () => {
  await testDisplay()
  const [ours, others] = await Promise.all([openX11(), openX11()])
  if (!ours || !others) throw new Error('NO_DISPLAY')
  const pressed = vi.fn<() => void>()
  const shortcut = createShortcuts(ours)
  const giveBack = await shortcut('CmdOrCtrl+Shift+A', pressed)
  expect(await createShortcuts(others)('Ctrl+Shift+a', pressed), 'keys that another program has taken').toBeNull()
  await expect(shortcut('Ctrl+Shift+Hyper', pressed)).rejects.toThrow('UNKNOWN_KEY')

  const keyboard = await others.ask<TestInput>((done) => others.client.require('xtest', done))
  const press = async (heldMs: number) => {
    for (const key of [CONTROL, SHIFT, A]) keyboard.FakeInput(keyboard.KeyPress, key, 0, others.root, 0, 0)
    await wait(heldMs)
    for (const key of [A, SHIFT, CONTROL]) keyboard.FakeInput(keyboard.KeyRelease, key, 0, others.root, 0, 0)
    await wait(50)
  }
  await press(1000)
  expect(pressed).toHaveBeenCalledOnce()
  giveBack?.()
  await press(0)
  expect(pressed).toHaveBeenCalledOnce()
})
