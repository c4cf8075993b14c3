/*
 * Tests the clearing of copied links and the memory for payment links. A variable stands in for
 * the clipboard, and timers wait in a set until the test runs them, so nothing here takes two
 * minutes.
 */
import { expect, test } from 'vitest'

import { createCopySensitive } from './copySensitive.ts'
import { createPaymentLinks } from './paymentLinks.ts'

test('a copied link leaves the clipboard after two minutes or at quit, unless something else is there', async () => {
  let held = ''
  let fails = false
  const timers = new Set<() => void>()
  // The timers start clear() without awaiting it, so one turn of the event loop has to pass before
  // its read and write show.
  const pass = async () => {
    for (const run of timers) run()
    timers.clear()
    await new Promise(setImmediate)
  }
  const { copy, clear } = createCopySensitive({
    clipboard: {
      read: async () => held,
      write: async (text) => {
        if (fails) throw new Error('busy')
        held = text
      },
    },
    later: (_ms, run) => {
      timers.add(run)
      return () => timers.delete(run)
    },
  })
  await copy('one')
  // The failed write throws before the first timer is cancelled, so 'one' is still cleared on
  // time.
  fails = true
  await expect(copy('two')).rejects.toThrow('busy')
  fails = false
  await pass()
  expect(held).toBe('')

  await copy('three')
  await copy('four')
  // Copying 'four' cancelled the timer of 'three'.
  expect(timers.size).toBe(1)
  held = 'a note'
  await pass()
  expect(held).toBe('a note')

  await copy('five')
  await clear()
  expect([held, timers.size]).toEqual(['', 0])
})

test('only payment links are remembered, the newest 200', () => {
  const links = createPaymentLinks()
  const link = 'https://pay.kivo.example:8443/r/abcd_123'
  // Without its last character the code has seven characters, one fewer than the pattern needs.
  for (const odd of [`${link}?x=1`, link.replace('https', 'http'), link.replace('/r/', '/s/'), link.slice(0, -1), null])
    expect(links.remember('odd', odd)).toBe(false)
  for (let at = 0; at < 200; at += 1) links.remember(`r${at}`, link)
  // Remembering r0 again moves it to the end of the map, so the 201st link pushes out r1.
  links.remember('r0', link)
  links.remember('one more', link)
  expect([links.size(), links.has('r0'), links.has('r1')]).toEqual([200, true, false])
})
