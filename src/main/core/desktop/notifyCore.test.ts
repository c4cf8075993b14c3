/*
 * Checks when a notice may show, what it says, and how it is held back, rewritten and closed. The
 * two tables call the pure rules directly. The other tests run createNotify against the fake
 * desktop of notifier, whose state they change between calls and whose events they send by hand.
 * Where waiting matters, fake timers stand in for the minute that a notice is held back.
 */
import { expect, onTestFinished, test, vi } from 'vitest'

import { DEFAULT_PREFS, type NotificationPrefs } from '#shared/account/computerPrefs.ts'
import type { Notice, NoticeEvent } from '#shell/api.ts'

import { inQuietHours, type NotifyRequest, shouldNotify } from './noticeRules.ts'
import { createNotify } from './notifyCore.ts'

/**
 * Without a zone the text is read as local time, which is also what inQuietHours reads through
 * getHours, so the cases don't depend on the computer's time zone.
 */
const at = (clock: string) => new Date(`2026-03-02T${clock}:00`)

// The start belongs to the quiet hours and the end doesn't. From 22:00 to 07:00 the range wraps
// past midnight: 06:59 is minute 419, below 420, and so quiet, while 07:00 is loud. Equal times
// give an empty range, not a whole day.
test.each([
  { start: '22:00', end: '07:00', quiet: ['22:00', '23:30', '06:59'], loud: ['07:00', '21:59'] },
  { start: '09:00', end: '17:00', quiet: ['09:00', '12:00'], loud: ['17:00', '08:59'] },
  { start: '09:00', end: '09:00', quiet: [], loud: ['09:00', '12:00'] },
])('quiet from $start to $end', ({ quiet, loud, ...hours }) => {
  const isQuiet = (clock: string) => inQuietHours({ enabled: true, ...hours }, at(clock))
  expect([quiet.filter(isQuiet), loud.filter(isQuiet)]).toEqual([quiet, []])
})

// Each case changes only what it names, on top of the default preferences and a request of the
// kind "texts". The two team chat cases hold only while the default for team chat is "dms": "all"
// would let the first through, and any other value would stop the second.
test.each<{ why: string; prefs: Partial<NotificationPrefs>; request: Partial<NotifyRequest>; shows: boolean }>([
  { why: 'all notices off', prefs: { enabled: false }, request: {}, shows: false },
  { why: 'a crisis passes', prefs: { enabled: false }, request: { crisis: true, lineId: 'L1' }, shows: true },
  { why: 'a silenced line', prefs: { lines_off: ['L1'] }, request: { lineId: 'L1' }, shows: false },
  { why: 'a kind turned off', prefs: { texts: false }, request: {}, shows: false },
  { why: 'a kind without a switch', prefs: { texts: false }, request: { kind: 'emergency' }, shows: true },
  { why: 'talk of the team', prefs: {}, request: { kind: 'team_chat' }, shows: false },
  { why: 'talk that names me', prefs: {}, request: { kind: 'team_chat', mentionsMe: true }, shows: true },
])('whether a notice may show: $why', ({ prefs, request, shows }) => {
  expect(shouldNotify({ ...DEFAULT_PREFS.notifications, ...prefs }, { kind: 'texts', ...request })).toBe(shows)
})

const TEXT: NotifyRequest = { kind: 'texts', title: 'Ada', body: 'I need help', key: 'm1', routeTo: '/messages' }

/**
 * The tests change "here" in place, and createNotify asks for it anew at each decision. With
 * usedAt at 0 the last input lies far in the past, so nobody counts as present until a test says
 * so. Only the listener of the latest notice is kept, so tell reaches that one alone.
 */
function notifier(showNames = false) {
  const shown: Notice[] = []
  const opened: (string | undefined)[] = []
  const here = { focused: false, locked: false, usedAt: 0 }
  const closed: string[] = []
  let listener: (event: NoticeEvent) => void = () => {}
  const made = createNotify({
    prefs: () => ({ ...DEFAULT_PREFS, notifications: { ...DEFAULT_PREFS.notifications, show_names: showNames } }),
    locked: () => here.locked,
    supported: () => true,
    focused: () => here.focused,
    isSomebodyThere: (withinMs) => Date.now() - here.usedAt < withinMs,
    show: (notice, heard) => {
      shown.push(notice)
      listener = heard
      return () => void closed.push(notice.title)
    },
    open: (route) => void opened.push(route),
    setBadge: () => {},
    warn: () => {},
  })
  // The arrow function looks up the listener when it is called. Handing out the variable itself
  // would pass on the empty function that it starts with.
  return { ...made, shown, closed, opened, here, tell: (event: NoticeEvent) => listener(event) }
}

test('a notice names a client only if the person chose so and Kivo is unlocked; an emergency is shown in full', () => {
  const hidden = notifier()
  hidden.notify(TEXT)
  // A new key is needed, or the ledger would drop this as a repeat of "m1".
  hidden.notify({ ...TEXT, key: 'm2', generic: { title: 'Kivo', body: 'A text on Main' } })
  hidden.notify({ kind: 'emergency', title: '911 call', body: 'Robin called 911' })
  expect(hidden.shown.map(({ body }) => body)).toEqual(['New message', 'A text on Main', 'Robin called 911'])
  const named = notifier(true)
  named.notify(TEXT)
  expect(named.shown).toEqual([{ title: 'Ada', body: 'I need help', silent: false }])
  named.here.locked = true
  named.notify({ ...TEXT, key: 'm2' })
  expect(named.shown[1]).toMatchObject({ title: 'Kivo', body: 'New message' })
})

test('a notice with a key shows exactly once', () => {
  const { notify, shown, opened, tell, resetNotifications } = notifier()
  // The ledger joins kind and key, so "texts:m1" stops the second call but not "faxes:m1".
  expect([notify(TEXT), notify(TEXT), notify({ ...TEXT, kind: 'faxes' })]).toEqual([true, false, true])
  tell({ kind: 'clicked' })
  expect(opened).toEqual(['/messages'])

  // The failure belongs to the fax, which was shown last. Its key leaves the ledger, so the same
  // request may be tried again.
  tell({ kind: 'failed', error: 'no daemon' })
  expect(notify({ ...TEXT, kind: 'faxes' })).toBe(true)
  // The ledger keeps 1000 keys and drops the oldest first. It holds two before the loop, so the
  // thousand new ones push out both, and "texts:m1" shows again. In all that makes 2 + 1 + 1000 +
  // 1 + 1 = 1005 notices.
  for (let n = 0; n < 1000; n += 1) notify({ ...TEXT, key: `other${n}` })
  expect(notify(TEXT)).toBe(true)
  resetNotifications()
  expect(notify(TEXT)).toBe(true)
  expect(shown).toHaveLength(1005)
})

test('a window in front holds a notice back only for whoever goes on working in it', () => {
  vi.useFakeTimers({ now: 1_000_000 })
  onTestFinished(() => void vi.useRealTimers())
  const { notify, shown, here } = notifier(true)
  here.focused = true
  notify({ ...TEXT, title: 'nobody there' })
  here.usedAt = Date.now()
  notify({ ...TEXT, title: 'seen', key: 'm2' })
  notify({ ...TEXT, title: 'crisis', key: 'm3', evenWhenFocused: true })
  // The timer of "seen" ends at 60 s, when the last input, at 30 s, is recent and the window is
  // still in front, so it is dropped. "just left" comes at 40 s and is checked at 100 s, 70 s
  // after that input, so it shows. Its repeat finds the key waiting and starts no second timer.
  vi.advanceTimersByTime(30_000)
  here.usedAt = Date.now()
  vi.advanceTimersByTime(10_000)
  notify({ ...TEXT, title: 'just left', key: 'm4' })
  notify({ ...TEXT, title: 'just left', key: 'm4' })
  vi.advanceTimersByTime(60_000)
  expect(shown.map(({ title }) => title)).toEqual(['nobody there', 'crisis', 'just left'])
})

test('a notice that was held back shows once Kivo is locked or behind another program, unless it is old news', () => {
  vi.useFakeTimers({ now: 1_000_000 })
  onTestFinished(() => void vi.useRealTimers())
  const { notify, shown, here } = notifier(true)
  // Each call plays one full minute, so its timer has run before the next call begins. The person
  // leaves after 1 s, and that last input is 59 s old at the check, just under the limit of 60 s.
  // Somebody therefore still counts as present, and the lock or isUnread decides.
  const heldBack = (title: string, left: Partial<typeof here>, more: Partial<NotifyRequest> = {}) => {
    Object.assign(here, { focused: true, locked: false, usedAt: Date.now() })
    notify({ ...TEXT, key: title, title, ...more })
    vi.advanceTimersByTime(1000)
    Object.assign(here, { focused: false, usedAt: Date.now(), ...left })
    vi.advanceTimersByTime(59_000)
  }
  heldBack('a chat, then the lock', { locked: true })
  heldBack('a chat, then a browser', {})
  heldBack('an unread text', {}, { isUnread: () => true })
  // An answer from isUnread outranks the lock: a text that was read stays away even then.
  heldBack('a text that was read', { locked: true }, { isUnread: () => false })
  expect(shown.map(({ title, body }) => `${title}: ${body}`)).toEqual([
    'Kivo: New message',
    'an unread text: I need help',
  ])
})

test('only notices that are still there are closed, once', () => {
  const { notify, closed, closeNotices, tell } = notifier(true)
  notify(TEXT)
  notify({ ...TEXT, title: 'Grace', key: 'm2' })
  // This closes Grace's notice, the latest one. It has left the map of open notices, so
  // closeNotices reaches only Ada's, and its second call finds the map empty.
  tell({ kind: 'closed' })
  closeNotices()
  closeNotices()
  expect(closed).toEqual(['Ada'])
})

// The emergency reads the same with names hidden, so hideNames leaves it alone. The second call
// changes nothing, since the rewritten text already equals the hidden one. The replacement skips
// the ledger, which would refuse its key, and keeps the original request, so the route survives.
test('a lock rewrites the notices that name a client, silently, and a click on them still leads there', () => {
  const { notify, hideNames, shown, closed, opened, tell } = notifier(true)
  notify({ kind: 'emergency', title: '911 call', body: 'Robin called 911' })
  notify(TEXT)
  hideNames()
  hideNames()
  expect(closed).toEqual(['Ada'])
  expect(shown.slice(2)).toEqual([{ title: 'Kivo', body: 'New message', silent: true }])
  tell({ kind: 'clicked' })
  expect(opened).toEqual(['/messages'])
})

test('a badge is a whole number', () => {
  const { setBadge } = notifier()
  // Fractions are cut off, negative numbers become 0, and so does whatever isn't a finite number.
  expect([-3, 2.7, 'x', Number.NaN].map(setBadge)).toEqual([0, 2, 0, 0])
})
