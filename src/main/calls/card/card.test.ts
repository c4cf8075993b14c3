/*
 * Checks what the card says about a party, where it sits, how its window follows a call and which
 * keys act on it. The text, position and key rules are plain functions compared with expected
 * results. The window tests run the surface against a fake shell that records each window's
 * heights, updates and destruction. Work there is queued behind promises, so a test makes a
 * change, lets the queue settle and only then compares.
 */
import { expect, test, vi } from 'vitest'

import { newCall } from '#main/calls/manager/callRules.ts'
import { DEFAULT_SHORTCUTS } from '#shared/account/computerPrefs.ts'
import type { ActiveCall } from '#shared/calls/calls.ts'
import type { DesktopShell, Rect, ShellWindow } from '#shell/api.ts'

import { callActionFor, createCallShortcuts } from './callShortcutsCore.ts'
import { createCallWindow } from './callWindowCore.ts'
import { cardPosition, resizedCard } from './cardGeometry.ts'
import { createCardSurface, type CardSurfaceDeps } from './cardSurface.ts'
import { partyDisplay } from './partyDisplay.ts'
// A window loads these when it opens, which must not outlast the tests.
import './page/cardFonts.ts'
import './page/cardPage.ts'

const number = '+15551234567'
const byName = { label: '', whisper: null, method: 'say_name' } as const
const settle = () => new Promise((resolve) => setTimeout(resolve, 5))

test.each([
  { party: { number: 'Unknown' }, shows: { title: 'Unknown caller', contactable: false, place: null } },
  { party: { number: '../settings' }, shows: { title: '../settings', contactable: false } },
  { party: { number, name: '555 1234' }, shows: { title: '(555) 123-4567', known: false, contactable: true } },
  {
    party: { number, screening: byName },
    shows: { title: 'Unknown caller', subtitle: '(555) 123-4567', screened: true },
  },
  { party: { number, name: ' 王芳 ', screening: byName }, shows: { title: '王芳', screened: false, whisper: '' } },
  {
    party: { number, name: 'Maya', screening: { label: 'Sales', whisper: 'Sales calling' }, locked: true },
    shows: { title: '(555) 123-4567', whisper: '', contactable: false },
  },
])('the card shows $party as $shows', ({ party, shows }) => expect(partyDisplay(party)).toMatchObject(shows))

test('the card sits in the main window’s corner, on that window’s display, and grows upwards', () => {
  const areas = [
    { x: 0, y: 30, width: 1000, height: 770 },
    { x: 1000, y: 0, width: 2000, height: 1000 },
  ]
  // Without an anchor the first area counts: 0 + 1000 - 24 - 380 = 596 across and 30 + 770 - 24 -
  // 100 = 676 down.
  expect(cardPosition(100, null, areas)).toMatchObject({ x: 596, y: 676 })
  // This window covers 100 by 770 of the first area but 1000 by 900 of the second, so the second
  // one sets the limits.
  expect(cardPosition(100, { x: 900, y: 0, width: 1100, height: 900 }, areas)).toMatchObject({ x: 1596, y: 776 })
  // The window's corner would put the card at -204 and 1276. Both are clamped into the first area,
  // where the lowest top edge is 30 + 770 - 100 = 700.
  expect(cardPosition(100, { x: -900, y: 500, width: 1100, height: 900 }, areas)).toMatchObject({ x: 0, y: 700 })
  expect(resizedCard({ x: 5, y: 600, width: 380, height: 100 }, 400, areas)).toMatchObject({ x: 5, y: 300 })
  // Keeping the bottom edge at 150 would put the top at -250, above the area, so it stops at 30.
  expect(resizedCard({ x: 5, y: 50, width: 380, height: 100 }, 400, areas)).toMatchObject({ y: 30 })
})

/** Each window loads its page as the next entry of `loads` says. */
function cardWithWindows(...loads: ((url: string) => Promise<void>)[]) {
  const windows: { visible: boolean; destroyed: boolean; updates: unknown[]; heights: number[] }[] = []
  let hear: Parameters<DesktopShell['listen']>[1] = () => {}
  // Speaks for the newest window's page. The surface compares both page and url, so an outdated
  // url is enough to have a height ignored.
  const tellHeight = (url: string, height: number) =>
    hear({ page: windows.at(-1) as unknown as ShellWindow, url }, 'height', height)
  const openWindow = async () => {
    const onClosed: (() => void)[] = []
    // Differs from the heights that the tests tell, so a card shown before it was fitted would
    // record 76.
    let height = 76
    const window = {
      visible: false,
      destroyed: false,
      updates: [] as unknown[],
      /** While it is on the screen. */
      heights: [] as number[],
      load: loads.shift() ?? (async () => {}),
      show: () => {
        window.visible = true
        window.heights.push(height)
      },
      send: (_channel: string, update: unknown) => window.updates.push(update),
      bounds: async () => ({ x: 0, y: 0, width: 380, height }),
      setBounds: (bounds: Partial<Rect>) => {
        height = bounds.height ?? height
        // A height set while hidden isn't recorded here; show records the one that the window
        // appears with.
        if (window.visible) window.heights.push(height)
      },
      on: (_event: string, listener: () => void) => onClosed.push(listener),
      onFocus: () => {},
      destroy: () => {
        window.destroyed = true
        for (const listener of onClosed) listener()
      },
    }
    windows.push(window)
    return window as unknown as ShellWindow
  }
  const shell: CardSurfaceDeps['shell'] = () => ({
    openWindow,
    windowOf: () => null,
    workAreas: async () => [],
    listen: (_channel, listener) => {
      hear = listener
      return () => {}
    },
  })
  const card = createCallWindow((source) =>
    createCardSurface({ ...source, shell, bridge: () => '', onAction: () => {}, onFocus: () => {}, warn: () => {} }),
  )
  return { card, windows, tellHeight }
}

test('a card appears at the height that its page has told, and follows it until another page is shown', async () => {
  const ringing = 'https://card.kivo.invalid/1'
  const { card, windows, tellHeight } = cardWithWindows(async (url) => tellHeight(url, url === ringing ? 162 : 158))
  card.show({ number })
  await settle()
  tellHeight(ringing, 104)
  await settle()
  card.showActive()
  // The second page is current by now, so a height from the first one's url is dropped. Otherwise
  // 300 would turn up in the list.
  tellHeight(ringing, 300)
  await settle()
  expect(windows).toMatchObject([{ heights: [162, 104, 158] }])
})
await settle()
test('a call that ends while its window opens leaves none, and an early update waits for the page', async () => {
  const { card, windows } = cardWithWindows()
  card.show({ number })
  // Lets the queued opening begin. Dismissed any earlier, its step would be dropped and no window
  // would be made.
  await Promise.resolve()
  card.dismiss()
  await settle()
  card.showOutbound({ number })
  card.updateControls({ muted: true })
  await settle()
  expect(windows).toMatchObject([
    { destroyed: true, visible: false },
    { destroyed: false, visible: true, updates: [{ muted: true }] },
  ])
})

test('neither a page that never loads nor one that fails keeps the next card from showing', async () => {
  const { card, windows } = cardWithWindows(
    () => new Promise(() => {}),
    () => Promise.reject(new Error('PAGE_NOT_LOADED')),
  )
  card.show({ number })
  await settle()
  // Destroying the window ends the wait for its page, which would otherwise hold up the queue for
  // good.
  card.dismiss()
  card.show({ number })
  await settle()
  // The second window's load is rejected, so the surface destroys it and tries once more in a
  // third, whose load succeeds.
  expect(windows).toMatchObject([{ destroyed: true }, { destroyed: true }, { destroyed: false, visible: true }])
})

const callIn = (status: ActiveCall['status'], direction: ActiveCall['direction'] = 'inbound') =>
  newCall({ lineId: 'front', direction, status, remoteNumber: number, lineNumber: '' }, 0)

// Null means that the key does nothing in that state. Both decline and end give up an outbound
// call that still rings, while end leaves an inbound one ringing.
test.each([
  { call: callIn('ringing'), gives: ['answer', 'decline', null, null] },
  { call: callIn('ringing', 'outbound'), gives: [null, 'decline', null, 'decline'] },
  { call: callIn('held'), gives: [null, null, 'hold', 'decline'] },
  { call: callIn('failed'), gives: [null, null, null, null] },
])('the answer, decline, hold and end keys of an $call.direction call that is $call.status', ({ call, gives }) =>
  expect((['answer', 'decline', 'hold', 'end'] as const).map((key) => callActionFor(key, call))).toEqual(gives),
)

test('keys are held only during a call, not while recording, and without "background" only in front', async () => {
  const held = new Set<string>()
  // The answer key fails to register, and the count of 3 below shows that other keys are held all
  // the same.
  const prefs = { keys: { ...DEFAULT_SHORTCUTS, answer: 'unreadable', decline: '' }, background: true }
  const appIsFocused = vi.fn<() => boolean>(() => false)
  const shortcuts = createCallShortcuts({
    shortcuts: () => prefs,
    register: async (keys) => {
      if (keys === 'unreadable') throw new Error('UNKNOWN_KEY')
      held.add(keys)
      return () => void held.delete(keys)
    },
    appIsFocused,
    activeCall: () => null,
    runCallAction: async () => {},
    warn: () => {},
  })
  const heldAfter = async (change: () => unknown) => {
    change()
    await settle()
    return held.size
  }
  // The entries are awaited in order, and each starts from the state that the one before it left.
  expect([
    await heldAfter(() => [shortcuts.setOnCall(true), shortcuts.setOnCall(false)]),
    await heldAfter(() => [shortcuts.setPaused(true), shortcuts.setOnCall(true)]),
    await heldAfter(() => shortcuts.setPaused(false)),
    await heldAfter(() => [(prefs.background = false), shortcuts.refresh()]),
    await heldAfter(() => [appIsFocused.mockReturnValue(true), shortcuts.focusChanged(true)]),
    await heldAfter(() => shortcuts.setOnCall(false)),
  ]).toEqual([0, 0, 3, 0, 3, 0])
})
