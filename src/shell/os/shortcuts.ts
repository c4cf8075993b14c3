import type { Off } from '#shell/api.ts'
import type { X11Display } from '#shell/x11Display.ts'

import { readAccelerator } from './accelerator.ts'

/** Caps lock and num lock count as modifiers, and must not stand in the way. */
const LOCKS = [0, 2, 16, 18]
const REAL_MODIFIERS = 0xff & ~18

/** Global shortcuts, which work whichever program has the focus. */
export function createShortcuts({ client, root, ask }: X11Display) {
  const taken = new Map<string, () => void>()
  const nameOf = (keycode: number, modifiers: number) => `${modifiers & REAL_MODIFIERS} ${keycode}`
  let released = { keycode: 0, time: 0 }

  client.on('event', ({ name, keycode, buttons, time }) => {
    if (name === 'KeyRelease') released = { keycode, time }
    // A key held down counts as released and pressed again in the same moment.
    const repeated = released.keycode === keycode && released.time === time
    if (name === 'KeyPress' && !repeated) taken.get(nameOf(keycode, buttons))?.()
  })

  async function keycodeOf(sign: number): Promise<number | null> {
    const { min_keycode: first, max_keycode: last } = client.display
    const rows = await ask<number[][]>((done) => client.GetKeyboardMapping(first, last - first + 1, done))
    const row = rows.findIndex((signs) => signs.includes(sign))
    return row === -1 ? null : first + row
  }

  return async (keys: string, pressed: () => void): Promise<Off | null> => {
    const { modifiers, sign } = readAccelerator(keys)
    const keycode = await keycodeOf(sign)
    if (keycode === null) return null
    const name = nameOf(keycode, modifiers)
    if (taken.has(name)) return null

    const giveBack = () => {
      taken.delete(name)
      for (const lock of LOCKS) client.UngrabKey(root, keycode, modifiers | lock)
    }
    taken.set(name, pressed)
    try {
      await Promise.all(
        LOCKS.map((lock) => ask((done) => client.GrabKey(root, 0, modifiers | lock, keycode, 1, 1, done))),
      )
      return giveBack
    } catch {
      giveBack()
      return null
    }
  }
}
