/*
 * Checks matchesAccelerator with plain objects in place of keyboard events, and passes the
 * platform explicitly so that the result doesn't depend on the machine.
 */
import { expect, test } from 'vitest'

import { matchesAccelerator } from './accelerators.ts'

const keys = (key: string, code: string, held = '') => ({
  key,
  code,
  ctrlKey: held.includes('ctrl'),
  metaKey: held.includes('meta'),
  altKey: held.includes('alt'),
  shiftKey: held.includes('shift'),
})

// An extra Shift is refused, Ctrl doesn't stand in for Command on a Mac, Alt+K is known by its
// code although the character is "˚", and an empty accelerator matches nothing.
test.each([
  { press: keys('k', 'KeyK', 'ctrl'), is: 'CmdOrCtrl+K', mac: false, yes: true },
  { press: keys('k', 'KeyK', 'meta'), is: 'CmdOrCtrl+K', mac: true, yes: true },
  { press: keys('k', 'KeyK', 'ctrl'), is: 'CmdOrCtrl+K', mac: true, yes: false },
  { press: keys('K', 'KeyK', 'ctrl shift'), is: 'CmdOrCtrl+K', mac: false, yes: false },
  { press: keys('˚', 'KeyK', 'alt'), is: 'Alt+K', mac: true, yes: true },
  { press: keys('k', 'KeyK'), is: '', mac: false, yes: false },
])('$press.key with $is: $yes', ({ press, is, mac, yes }) => expect(matchesAccelerator(press, is, mac)).toBe(yes))
