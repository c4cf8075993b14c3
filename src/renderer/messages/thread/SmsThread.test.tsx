/*
 * Mounts the whole thread pane against a bridge made of spies, then looks at the screen, the kept
 * drafts and the bridge calls after typing, sending, leaving and coming back. `openThread` does
 * the mounting and hands back the spies. Its texts are read from the caller's array at each fetch,
 * so a test changes that array and calls `reloadThread('c1')` to bring the change in. Stores
 * outside React outlast an unmount, which the tests on drafts and files rely on. The last two
 * tests call `optOutCaption` and `addFiles` directly.
 */
import { act, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'

import { useInputWatch } from '#renderer/data/kept/presence.ts'
import { resetPage } from '#renderer/data/kept/resets.ts'
import { loadDraft } from '#renderer/data/saving/drafts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { testConversation, testText } from '#renderer/messages/testTexts.ts'
import type { PastOwner } from '#shared/clients/phoneOwners.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { KnownLine } from '#shared/lines/lines.ts'
import { UNREADABLE_TEXT, type DecryptedMessage } from '#shared/messages/messages.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { addFiles } from './attachedFiles.ts'
import { conversationDraftKey, outbox } from './outbox.ts'
import { SmsThread } from './SmsThread.tsx'
import { optOutCaption } from './threadWords.ts'
import { reloadThread } from './useThread.ts'

// Some tests pin `Date.now` and `document.hasFocus` with spies. Left in place, a clock moved ahead
// would carry over into the next test.
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

/**
 * One `calls` object serves as messages, conversations and links at once, so the spies of all
 * three come back together. `open` renders the same element again: after an unmount that is a new
 * mount with fresh state.
 */
function openThread(
  texts: DecryptedMessage[],
  {
    conv = testConversation(),
    lines = [] as KnownLine[],
    saved = false,
    onOtherLine = () => {},
    owners = [] as PastOwner[],
  } = {},
) {
  // Does nothing until `send` has been called, because only then does the promise below put its
  // own reject here. That promise never resolves, so a text stays under way until the test refuses
  // it.
  let refuse = (_error: Error) => {}
  const calls = {
    send: vi.fn<KivoBridge['messages']['send']>(() => new Promise((_resolve, reject) => (refuse = reject))),
    retryFailed: vi.fn<KivoBridge['messages']['retryFailed']>(async () => 1),
    markRead: vi.fn<KivoBridge['conversations']['markRead']>(async () => 1),
    preview: vi.fn<KivoBridge['links']['preview']>(async () => null),
  }
  // `listDecrypted` copies the array at each call, so a reload gets a new list with whatever the
  // test has put in since.
  const { push } = playKivo({
    messages: { ...calls, listDecrypted: async () => [...texts] },
    conversations: calls,
    links: calls,
    quickReplies: { list: async () => [{ id: 'q1', label: 'Confirmed', body: 'You’re all set.', sort_order: 0 }] },
    people: { pastOwners: async () => owners },
    session: { noteInput: async () => {} },
  })
  const thread = (
    <SmsThread {...{ conv, lines, saved, onOtherLine }} name="Maya" onOpenContact={String} onSecureChat={String} />
  )
  const open = () => render(thread, { wrapper: KivoThemeProvider })
  const { unmount } = open()
  // `refuse` is looked up when called, so it rejects the latest send. `act` lets the updates that
  // follow from the rejection finish before the test goes on.
  return { ...calls, push, open, unmount, refuse: () => act(async () => refuse(new Error('VAULT_LOCKED'))) }
}

/**
 * Looked up anew at each use, since a reopened pane has another element. It throws when a block
 * stands in the composer's place.
 */
const field = () => screen.getByRole<HTMLTextAreaElement>('textbox')
const type = (value: string) => fireEvent.change(field(), { target: { value } })

// "First" is under way and its field emptied when "Second" is typed. The refusal puts the unsent
// words ahead of the newer ones, which gives "First\nSecond", whether the pane is still there or
// not. After a sign-out nothing may come back, so the draft stays empty.
test.each([
  { why: 'with the pane open', leaves: false, signsOut: false, draft: 'First\nSecond' },
  { why: 'after the pane was left', leaves: true, signsOut: false, draft: 'First\nSecond' },
  { why: 'after a sign-out', leaves: true, signsOut: true, draft: '' },
])('a send that throws $why leaves the draft "$draft"', async ({ leaves, signsOut, draft }) => {
  const { send, unmount, refuse } = openThread([])
  type('First')
  fireEvent.keyDown(field(), { key: 'Enter' })
  // Without this wait `refuse` could still be the empty function, and nothing would be rejected.
  await waitFor(() => expect(send).toHaveBeenCalled())
  type('Second')
  if (leaves) unmount()
  // Comes before the refusal on purpose: the case is about words that return after the page was
  // reset.
  if (signsOut) resetPage()
  await refuse()
  expect(loadDraft(conversationDraftKey('c1'))).toBe(draft)
})

// Anna had the number until 5 and her text is from 4, so nobody after her has written and the
// banner leads to her new number. A text at 6 lies past 5 and ends that: an inbound one by itself,
// an outbound one only because `saved` is true in that round.
test('whoever answers a client that has another number by now is led there, until somebody else is the one to answer', async () => {
  const conv = testConversation()
  const phoneNow = '+15035550211'
  const anna = { phone: conv.contact_phone, until: 5, personId: 'anna', name: 'Anna Brandt', phoneNow, shared: false }
  const hers = testText({ id: 'hers', direction: 'inbound', created_at: 4 })
  const { unmount } = openThread([hers], { conv, owners: [anna] })
  await screen.findByText('Anna Brandt has another number now: (503) 555-0211.')
  unmount()
  for (const direction of ['inbound', 'outbound'] as const) {
    const later = testText({ id: 'later', direction, created_at: 6 })
    const other = openThread([hers, later], { conv, owners: [anna], saved: direction === 'outbound' })
    // This chip shows that the texts have loaded. While they load the banner is held back as well,
    // so looking for its button earlier would prove nothing.
    await screen.findByText(/this was Anna Brandt’s number/)
    expect(screen.queryByRole('button', { name: 'Text there' })).toBeNull()
    other.unmount()
  }
})

// The file is chosen in the first mount, sent from the second and expected back in the third, so
// it has to be kept outside the component.
test('a chosen file stays while another thread is open, also after it couldn’t be sent', async () => {
  const { open, unmount } = openThread([])
  const chooser = document.querySelector('input[type=file]')
  if (!chooser) throw new Error('No file can be chosen')
  await userEvent.upload(chooser as HTMLElement, new File(['x'], 'form.jpg', { type: 'image/jpeg' }))
  unmount()
  const reopened = open()
  fireEvent.click(screen.getByRole('button', { name: 'Send' }))
  // The strip is empty as soon as Send is clicked, before the outcome is known.
  expect(screen.queryByRole('button', { name: 'Remove form.jpg' })).toBeNull()
  reopened.unmount()
  // The send goes on without the pane. Its entry leaves the outbox when it has ended, and only
  // then does the third mount show what was given back.
  await waitFor(() => expect(outbox.get().c1).toBeUndefined())
  open()
  expect(screen.getByRole('button', { name: 'Remove form.jpg' })).toBeTruthy()
})

// Right after rendering, focus is still on the body, as the pane takes it only later. The key
// event must move it while being handled, so nothing is awaited between the key and the last
// check.
test('a letter typed before the opened thread was drawn goes to its composer', () => {
  openThread([])
  expect(document.activeElement).toBe(document.body)
  fireEvent.keyDown(document.body, { key: 'H' })
  expect(document.activeElement).toBe(field())
})

// Sending the words alone would drop the files without a word to the user. The text goes back into
// the composer with a request to attach them again, and `send` isn't called.
test('a refused text that had files is never sent again without them', async () => {
  const { send } = openThread([testText({ direction: 'outbound', status: 'rejected', files_pending: true })])
  fireEvent.click(await screen.findByRole('button', { name: 'Send again' }))
  await screen.findByText('This text had files. Attach them again, then send it.')
  expect([field().value, send.mock.calls]).toEqual(['Hello', []])
})

// Both texts offer "Send again", and the second button belongs to `later`. It must pass on its
// planned time, as the fifth argument of `send`, and not go out at once. The menu entry then
// retries by message id, here `waits`, so the request is tied to this conversation's failed text.
test('what is sent again goes to this client alone, and not before its time', async () => {
  const tomorrow = Date.now() + DAY_MS
  const own = { direction: 'outbound', created_at: 2 } as const
  const { send, retryFailed } = openThread([
    testText({ ...own, id: 'waits', status: 'failed' }),
    testText({ ...own, id: 'later', status: 'rejected', send_at: tomorrow }),
  ])
  fireEvent.click((await screen.findAllByRole('button', { name: 'Send again' }))[1] as HTMLElement)
  await waitFor(() => expect(send.mock.calls[0]?.[4]).toBe(new Date(tomorrow).toISOString()))
  fireEvent.click(screen.getByRole('button', { name: 'More actions' }))
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Send failed texts again' }))
  await waitFor(() => expect(retryFailed).toHaveBeenCalledWith({ messageId: 'waits' }))
})

test('a damaged text shows its words once it has been fetched again', async () => {
  const texts = [testText({ body: UNREADABLE_TEXT })]
  openThread(texts)
  // The bubble shows these words without their first and last character, hence the slice.
  await screen.findByText(UNREADABLE_TEXT.slice(1, -1))
  // Changes the array that `listDecrypted` copies from. Nothing on screen changes until the reload
  // below.
  texts[0] = testText({ body: 'Repaired' })
  await act(() => reloadThread('c1'))
  await waitFor(() => expect(screen.getByRole('log').textContent).toContain('Repaired'))
})

/**
 * Serves as the hint on a text, where it brings up "Open appointment", and as the base that the
 * caption cases near the end override field by field.
 */
const CANCEL = {
  keyword: 'cancel',
  appointment_hint: true,
  appointment_id: 'a',
  starts_at: null,
  appointment_status: null,
}

// The text comes a minute after the last input, so nobody counts as present. Input without window
// focus doesn't change that. Once focus is back, typing marks the text even if the pane is left a
// second later, while a click counts only if the pane stays open. Ctrl+K followed by leaving
// counts as going elsewhere.
test.each([
  { why: 'was seen by somebody who comes back and types', keys: { key: 'a' }, leaves: true, marks: [['c1', 1]] },
  { why: 'was seen by somebody who comes back and stays', keys: null, leaves: false, marks: [['c1', 1]] },
  { why: 'waits if they go to another page at once', keys: null, leaves: true, marks: [] },
  { why: 'waits if they search for somebody else at once', keys: { key: 'k', ctrlKey: true }, leaves: true, marks: [] },
])('a text that comes into a conversation left open $why', async ({ keys, leaves, marks }) => {
  const hasFocus = vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const texts: DecryptedMessage[] = []
  const { markRead, unmount } = openThread(texts)
  renderHook(() => useInputWatch())
  await screen.findByText('No texts with Maya yet.')
  fireEvent.keyDown(window)

  // Reads the clock as it stands and pins it a minute later. It then stands still until the next
  // such line moves it on.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  texts.push(testText({ opt_out: CANCEL }))
  await act(() => reloadThread('c1'))
  await screen.findByRole('button', { name: 'Open appointment' })
  expect(markRead).not.toHaveBeenCalled()
  // Begins only after the last `findBy` wait, which needs real timers. With `setTimeout` alone
  // replaced, `Date.now` stays under the spy and has to be moved separately.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  // Runs after a failed assertion too, so later tests don't wait on timers that nobody advances.
  onTestFinished(() => void vi.useRealTimers())
  hasFocus.mockReturnValue(false)
  // A key while the window lacks focus is no sign that somebody is reading.
  fireEvent.keyDown(window)
  await act(() => vi.advanceTimersByTimeAsync(5000))
  hasFocus.mockReturnValue(true)
  expect(markRead).not.toHaveBeenCalled()
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 5000)
  if (keys) fireEvent.keyDown(window, keys)
  else fireEvent.pointerDown(window)
  await act(() => vi.advanceTimersByTimeAsync(1000))
  if (leaves) unmount()
  await act(() => vi.advanceTimersByTimeAsync(5000))
  expect(markRead.mock.calls).toEqual(marks)
})

// Counted from the start, input comes at 10 s, the text at 20 s, and the next input at 25 s or 21
// s. Five seconds with the text on screen are enough to have read it, one second isn't.
test.each([
  { readFor: 5000, marks: 1 },
  { readFor: 1000, marks: 0 },
])('whoever was there when a text came, and goes on $readFor ms later, has read it: $marks', async (given) => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  const texts: DecryptedMessage[] = []
  const { markRead, unmount } = openThread(texts)
  renderHook(() => useInputWatch())
  await screen.findByText('No texts with Maya yet.')
  // Calls add up, because each one starts from the time pinned by the one before.
  const pass = (ms: number) => vi.spyOn(Date, 'now').mockReturnValue(Date.now() + ms)
  pass(10_000)
  fireEvent.pointerDown(window)
  pass(10_000)
  texts.push(testText({ body: 'Yes, thanks!' }))
  await act(() => reloadThread('c1'))
  await screen.findByText('Yes, thanks!')
  pass(given.readFor)
  fireEvent.pointerDown(window)
  // Follows the input at once, so a mark can only come from that input and not from time spent in
  // the pane afterwards.
  unmount()
  expect(markRead).toHaveBeenCalledTimes(given.marks)
})

// The contact isn't saved and nothing was written to them, so `ThreadLog` treats them as unknown
// and the link waits for a click. The sign-in link has no button at all.
test('a stranger’s link is fetched only on request, and a sign-in link never', async () => {
  const { preview } = openThread([
    testText({ body: 'See news.example.org/a' }),
    testText({ id: 'm2', body: 'https://bank.example/login' }),
  ])
  const show = await screen.findByRole('button', { name: 'Show preview for news.example.org' })
  screen.getByText('Sign-in link · not previewed')
  // Lets pending effects and promises run, so that a fetch begun unasked would show up in the next
  // check.
  await act(async () => {})
  expect(preview).not.toHaveBeenCalled()
  fireEvent.click(show)
  await screen.findByText('No preview for this link')
  expect(preview.mock.calls).toEqual([['https://news.example.org/a']])
})

// The first line is the conversation's own and can't text. The second can, which turns the way out
// into "Text from another line" instead of the registration page.
test.each([
  { why: 'is gone', line: { gone: true } },
  { why: 'isn’t registered yet', line: { sms_enabled: 0, telnyx_number: '+15035550110' } },
])('a text on a line that $why can be answered from another', async ({ line }) => {
  const onOtherLine = vi.fn<() => void>()
  const conv = testConversation()
  const lines = [
    { id: conv.line_id, ...line },
    { id: 'other', sms_enabled: 1 },
  ] as KnownLine[]
  openThread([testText()], { conv, lines, onOtherLine })
  fireEvent.click(await screen.findByRole('button', { name: 'Text from another line' }))
  expect(onOtherLine).toHaveBeenCalled()
})

// `released` makes the difference: with it the line counts as removed and the text won't go out,
// without it the line is only hidden from this person and may still send.
test.each([
  { why: 'was removed', line: { gone: true, released: true }, says: 'Not sent: its line was removed' },
  { why: 'the person can’t see any more', line: { gone: true }, says: /^May still go out .* can cancel it\.$/ },
])('a text scheduled on a line that $why says what becomes of it', async ({ line, says }) => {
  const conv = testConversation()
  const scheduled = testText({ direction: 'outbound', status: 'scheduled', send_at: Date.now() + DAY_MS })
  openThread([scheduled], { conv, lines: [{ id: conv.line_id, ...line } as KnownLine] })
  expect(await screen.findByText(says)).toBeTruthy()
})

// The number itself brings the refusal, with no answer from the server needed. It replaces the
// composer and also takes "Send again" away from the failed text.
test('a thread with 988 offers the call in place of the composer', async () => {
  const failed = testText({ direction: 'outbound', status: 'rejected' })
  openThread([failed], { conv: testConversation({ contact_phone: '988' }) })
  await screen.findByText('Not sent.')
  screen.getByRole('button', { name: 'Call 988' })
  // `queryBy` gives null for what isn't there, where `getBy` would throw.
  expect([screen.queryByRole('textbox'), screen.queryByText('Send again')]).toEqual([null, null])
})

// Each hint is laid over CANCEL, with 5 as the present time. An appointment at 9 is still ahead,
// so a stop says that it stays booked. One at 1 has passed, so the stop is reported alone.
test.each([
  { hint: { appointment_status: 'cancelled' }, says: / is already cancelled\.$/ },
  { hint: { starts_at: 1 }, says: /may have meant their appointment on / },
  { hint: { keyword: 'stop', starts_at: 9 }, says: / is still booked\.$/ },
  { hint: { keyword: 'stop', starts_at: 1 }, says: /^Opted out of texts\.$/ },
])('an opt-out with $hint', ({ hint, says }) => expect(optOutCaption({ ...CANCEL, ...hint }, 5).text).toMatch(says))

// Two files are there already. The one of 6,000,000 bytes is left out and doesn't use up a place,
// so three of the next four fit: 2 + 3 = 5. Each reason is told once. Files with equal names all
// count.
test('files are added as far as their size and number allow', () => {
  const small = (count: number) => Array.from({ length: count }, () => new File(['x'], 'small.png'))
  const { files, warnings } = addFiles(small(2), [new File([new Uint8Array(6e6)], 'large.png'), ...small(4)])
  expect(files.map(({ size }) => size)).toEqual([1, 1, 1, 1, 1])
  expect(warnings).toEqual(['1 file is over 5 MB and wasn’t added', 'Up to 5 files per text'])
})
