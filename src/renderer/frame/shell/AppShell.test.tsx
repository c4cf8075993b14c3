/*
 * Renders the whole shell against a played bridge and checks what a person would see of it: lines,
 * locks, session renewal, the badge and the sidebar. Most tests go through one helper that mounts
 * the shell and returns the bridge, through which the test then pushes events as the main process
 * would. Location, storage and the listener for navigation requests are shared by the page, so
 * they are set up again before each test.
 */
import { act, render, renderHook, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { HashRouter } from 'react-router'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

import { onPageEvent, tellPages } from '#renderer/data/kept/pageEvents.ts'
import { resetPage } from '#renderer/data/kept/resets.ts'
import { queryClient } from '#renderer/data/reading/queryClient.ts'
import { draftKey, loadDraft, saveDraft } from '#renderer/data/saving/drafts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { LockReason, SessionContext } from '#shared/account/session.ts'
import type { InboxState } from '#shared/forms/formsInbox.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { onBeforeLeaving } from '#ui/beforeLeaving.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { AppShell } from './AppShell.tsx'
import { navigateTo } from './navigation.ts'
import { writeNavMemory } from './navMemory.ts'
import { navRequests } from './navRequests.ts'
import { useShellLines } from './useShellLines.ts'

const SESSION: SessionContext = {
  user_email: 'dana@example.com',
  practice_id: 'willow',
  practice_name: 'Willow Counseling',
  practice_role: 'Owner',
  products: [],
  baa_status: 'active',
  session_expires_at: null,
}
const LINE = { id: 'l1', display_name: 'Front desk', telnyx_number: '+15551234567' } as LineRecord
/**
 * A call that stays pending for good, which stands for a slow service without any timer.
 */
const never = () => new Promise<never>(() => {})

let stopListening = () => {}
beforeEach(() => {
  playKivo({})
  stopListening = navRequests.listen()
  location.hash = '#/dashboard'
  localStorage.clear()
  sessionStorage.clear()
})
afterEach(() => {
  stopListening()
  vi.unstubAllGlobals()
})

/**
 * A test's own session calls are merged with the default lock answer, so one that passes just
 * lockNow still starts unlocked. Its lines, in contrast, replace the default ones as a whole, so
 * it has to give both listKnown and refresh.
 */
async function open(played: Parameters<typeof playKivo>[0] = {}, session = SESSION, onSessionCheck = () => {}) {
  const isLocked = async () => ({ locked: false, reason: null })
  const lines = { listKnown: async () => [LINE], refresh: never }
  const kivo = playKivo({ lines, ...played, session: { isLocked, ...played.session } })
  const shell = (
    <KivoThemeProvider>
      <HashRouter>
        <AppShell session={session} onLogout={() => {}} onSessionCheck={onSessionCheck} />
      </HashRouter>
    </KivoThemeProvider>
  )
  // The features' parts suspend while they load.
  await act(async () => render(shell))
  // Any page will do, built or not.
  await waitFor(() => expect(page().textContent).not.toMatch(/^(Loading…?)?$/))
  return kivo
}
/**
 * Looked up anew at each call, because a lock replaces the main element and a kept reference would
 * point at the old one.
 */
const page = () => screen.getByRole('main')

// Both requests are made before anything is mounted. The later one wins, and /support ends up at
// #/help. As refresh never settles here, the shell has to open on the stored line alone.
test('stored lines open the shell while the service is slow; a path that came too early opens then', async () => {
  navigateTo('/calls')
  navigateTo('/support')
  await open()
  expect(location.hash).toBe('#/help')
})

// An empty stored list and a failed refresh together leave the status unknown, so the calls route
// offers a retry instead of its "no line" page.
test('"no line" is not shown just because the service couldn’t be reached', async () => {
  const failed = () => Promise.reject(new Error('offline'))
  await open({ lines: { listKnown: async () => [], refresh: failed } })
  await act(async () => navigateTo('/calls'))
  expect(await within(page()).findByText('Couldn’t load lines')).toBeTruthy()
})

test('an internet that is down behind a network that works counts as offline', async () => {
  await open({ lineSync: { state: async () => ({ isBehind: true, isCutOff: true, readsHistory: false }) } })
  expect(await screen.findByText(/Calls can’t ring this computer/)).toBeTruthy()
})

test('once a colleague has approved this computer, the line is there that they added its owner to', async () => {
  const lines: LineRecord[] = []
  const kivo = playKivo({ lines: { listKnown: async () => [...lines], refresh: async () => lines } })
  const { result } = renderHook(useShellLines)
  // The hook has to settle on a known, empty list first. Otherwise its first read could already
  // contain the line added below.
  await waitFor(() => expect(result.current).toMatchObject({ status: 'known', known: [] }))
  lines.push(LINE)
  act(() => kivo.push('deviceLinks', 'onOwnCodeChanged'))
  await waitFor(() => expect(result.current.known).toEqual([LINE]))
})

// The reason decides about the drafts: after an idle timeout the text is gone, while after an
// ended session it is still there for the person to go on with.
test.each<[LockReason, string]>([
  ['idle_timeout', ''],
  ['session_ended', 'See you at nine'],
])('a lock by %s shuts the frame, rebuilds the page and leaves "%s" as the draft', async (reason, left) => {
  const kivo = await open()
  const draft = draftKey('conversation', 'l1::+15551234567')
  saveDraft(draft, 'See you at nine')
  const dialled = vi.fn<() => void>()
  // Listens for the event that the shortcut sends, so the test needs no dialer on the page. The
  // count stays at one after the second key press, which shows that the shortcut is dead under the
  // lock.
  const stop = onPageEvent('kivo:open-dialer', dialled)
  const before = page()

  await userEvent.keyboard('{Control>}d{/Control}')
  expect(dialled).toHaveBeenCalledOnce()
  act(() => kivo.push('session', 'onLocked', reason))
  await userEvent.keyboard('{Control>}d{/Control}')
  expect(dialled).toHaveBeenCalledOnce()
  stop()

  // The old main element has left the document, so nothing typed or opened in it survives. A new
  // frame, with the practice's name, is already drawn under the lock, but inert.
  expect(before.isConnected).toBe(false)
  expect(document.querySelector('[inert]')?.textContent).toContain('Willow Counseling')
  expect(loadDraft(draft)).toBe(left)
  act(() => kivo.push('session', 'onUnlocked'))
  expect(document.querySelector('[inert]')).toBeNull()
})

test('pages are covered until it is known that Kivo isn’t locked, and stay so if the unlock left the keys shut', async () => {
  // Replaced by the promise's own resolve once the shell asks, so the test chooses when the answer
  // comes and can look at the covered page before it.
  let answer = (_lock: { locked: boolean; reason: null }) => {}
  const isLocked = () => new Promise<{ locked: boolean; reason: null }>((resolve) => (answer = resolve))
  const startOver = vi.fn<() => void>()
  const kivo = await open({ session: { isLocked } }, SESSION, startOver)
  const isCovered = () => document.querySelector('.kivo-overlay-host[inert]') !== null
  expect(isCovered()).toBe(true)
  await act(async () => answer({ locked: false, reason: null }))
  expect(isCovered()).toBe(false)

  act(() => kivo.push('session', 'onLocked', 'idle_timeout'))
  // The last argument says that the keys stayed shut. The cover then remains although the unlock
  // was announced, and the start-up check is asked for once.
  act(() => kivo.push('session', 'onUnlocked', {}, true))
  expect([isCovered(), startOver.mock.calls.length]).toEqual([true, 1])
})

// The shell starts with a session that ended a millisecond ago, so it locks at once. The bridge
// holds a renewed one with twelve hours left, which has to be fetched before the shell opens
// again.
test('a sign-in renewed on the lock screen doesn’t lock again by its old end', async () => {
  const lockNow = vi.fn<() => Promise<{ ok: true }>>(async () => ({ ok: true }))
  const renewed = { ...SESSION, session_expires_at: Date.now() + 12 * 3_600_000 }
  const kivo = await open(
    { session: { lockNow }, auth: { getSession: async () => renewed } },
    { ...SESSION, session_expires_at: Date.now() - 1 },
  )
  expect(lockNow).toHaveBeenCalled()
  act(() => kivo.push('session', 'onLocked', 'session_ended'))
  // Forgets the lock caused by the old end, so that the last check counts just the calls made
  // after the unlock.
  lockNow.mockClear()
  act(() => kivo.push('session', 'onUnlocked'))
  await waitFor(() => expect(document.querySelector('[inert]')).toBeNull())
  expect(lockNow).not.toHaveBeenCalled()
})

test('the badge counts waiting people, and is absent while the count is unknown', async () => {
  const setBadge = vi.fn<(count: number) => Promise<number>>(async (count) => count)
  await open({
    computerPrefs: { setBadge },
    formsInbox: { state: async () => ({ newCount: 3, unopened: 1 }) as InboxState },
  })
  // Three new forms and one unopened add up to four, in the sidebar as well as on the badge.
  await screen.findByRole('button', { name: 'Forms, 4 unread' })
  expect(setBadge).toHaveBeenLastCalledWith(4)
  // The name is matched in full, so a count behind "Phone" would make this fail.
  expect(screen.getByRole('button', { name: 'Phone' })).toBeTruthy()
})

test('an optional page stays in the sidebar while nobody knows better: after a lock, and while its read fails', async () => {
  const list = vi.fn<KivoBridge['mailingLists']['list']>(async () => ({ available: true, lists: [] }))
  const capability = vi.fn<KivoBridge['payments']['capability']>(async () => ({ error: { code: 'OFFLINE' } }))
  const userKey = `${SESSION.practice_id}:${SESSION.user_email}`
  // Stands for the answer of an earlier start. Payments can't be read at first, so its button
  // depends on this memory.
  writeNavMemory(userKey, { forms: true, payments: true })
  const kivo = await open({ mailingLists: { list }, payments: { capability } })
  await screen.findByRole('button', { name: 'Newsletters' })
  // After the unlock the lists are asked for again and no answer comes, so the button can't owe
  // its place to a new one.
  list.mockImplementation(never)
  await act(async () => kivo.push('session', 'onLocked', 'idle_timeout'))
  await act(async () => kivo.push('session', 'onUnlocked'))
  expect(screen.getByRole('button', { name: 'Newsletters' })).toBeTruthy()

  await userEvent.click(screen.getByRole('button', { name: 'Payments' }))
  await within(page()).findByText('Couldn’t load payments')
  // A clear refusal differs from a failed read: it overrides the remembered answer, removes the
  // button and takes the person from the page that is gone to the dashboard.
  capability.mockResolvedValue({ error: { code: 'NOT_ALLOWED' } })
  await userEvent.click(within(page()).getByRole('button', { name: 'Try again' }))
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Payments' })).toBeNull())
  expect(location.hash).toBe('#/dashboard')
})

test('a lock sends waiting work and empties the cache; after another person’s sign-in the shell starts over', async () => {
  const [flush, startOver] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const kivo = await open({}, SESSION, startOver)
  const stop = onBeforeLeaving(flush)
  queryClient.setQueryData(['contacts', 'directory'], ['Maya'])
  await act(async () => kivo.push('session', 'onLocked', 'session_ended'))
  stop()
  expect([flush.mock.calls.length, queryClient.getQueryData(['contacts', 'directory'])]).toEqual([1, undefined])

  // Marks the page as no longer belonging to the person it was opened for. Under the lock nothing
  // happens yet; the unlock makes the shell start over, and a later session refresh does so again
  // instead of renewing the session in place.
  act(resetPage)
  expect(startOver).not.toHaveBeenCalled()
  await act(async () => kivo.push('session', 'onUnlocked'))
  expect(startOver).toHaveBeenCalledOnce()
  act(() => tellPages('kivo-session-refresh', null))
  expect(startOver).toHaveBeenCalledTimes(2)
})
