/*
 * Tests the forms inbox through its page, with the bridge played by playKivo and rows that each
 * test supplies. Two tests call groupInbox directly, because how a packet is merged is easier to
 * check on plain data. The others cover links into the inbox, changes of status, failed loads and
 * exports, and very large answers. Many depend on order: a sync that ends after the first rows are
 * drawn, or a change still waiting when another is made.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import type { FormRow, InboxPerson } from '#shared/forms/forms.ts'
import type { FormsInboxRow, InboxState } from '#shared/forms/formsInbox.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { FormsInboxPage } from './FormsInboxPage.tsx'
import { groupInbox, inboxRowSubtitle } from './inboxItems.ts'

// Globals stubbed through vi are restored after each test, so that none carries over to the next.
afterEach(() => void vi.unstubAllGlobals())

/**
 * The plain case: keys at hand, synced once, nothing failing or still to come. Tests spread it and
 * change just the field they are about.
 */
const READY: InboxState = {
  available: true,
  keys: 'ready',
  newCount: 0,
  failures: 0,
  unopened: 0,
  syncing: false,
  unreachable: false,
  lastSyncedAt: 1,
  readsHistory: false,
}

/**
 * The name defaults to the submission's id, so a test can find a row on screen by the id it gave.
 * The status is "new", which is the tab the page starts on.
 */
const row = (submission_id: string, more: Partial<FormsInboxRow> = {}): FormsInboxRow => ({
  submission_id,
  form_id: 'f',
  form_title: 'Intake',
  received_at: 1,
  status: 'new',
  tags: [],
  name: submission_id,
  email: null,
  phone: null,
  packet: null,
  ...more,
})

/**
 * Opens the inbox as a member without admin rights. `played` replaces single calls of the inbox
 * bridge, while `more` is spread last and replaces whole parts of the bridge. `subPath` is the
 * link the page is opened with: a submission's id, then optionally a slash and a form's id.
 */
function openInbox(
  rows: FormsInboxRow[],
  played: Partial<KivoBridge['formsInbox']> = {},
  subPath?: string,
  forms: Partial<KivoBridge['forms']> = {},
  more: Parameters<typeof playKivo>[0] = {},
) {
  // Changes the test's own rows, so that a later list call returns the new status as a real store
  // would.
  const setStatus = vi.fn<KivoBridge['formsInbox']['setStatus']>(async (ids, status) => {
    for (const one of rows) if (ids.includes(one.submission_id)) one.status = status
    return { updated: ids.length }
  })
  playKivo({
    formsInbox: {
      state: async () => READY,
      // Cloned, so that changing a row here can't reach objects the page already holds; it sees
      // the change only by reading again.
      list: async () => structuredClone(rows),
      get: async (id) => ({ ...row(id), submitted_at: null, answers: [] }),
      setStatus,
      ...played,
    },
    forms,
    ...more,
  })
  const session = { practice_id: 'willow' } as SessionContext
  const { unmount } = render(
    <KivoThemeProvider>
      <MemoryRouter>
        <FormsInboxPage session={session} admin={false} subPath={subPath} onNavigate={() => {}} />
      </MemoryRouter>
    </KivoThemeProvider>,
  )
  return { setStatus, unmount }
}

/**
 * Waits until the control is there, so the steps of a test can follow one another without waits of
 * their own.
 */
const press = async (name: string | RegExp, role = 'button') => fireEvent.click(await screen.findByRole(role, { name }))

test.each([
  { why: 'new ones can’t be fetched', state: { unreachable: true }, says: /may be out of date/ },
  { why: 'older ones are still coming', state: { readsHistory: true }, says: /still bringing older submissions/ },
])('above the submissions stands that $why', async ({ state, says }) => {
  // A row is present in both cases: the note has to stand above submissions, not in their place.
  openInbox([row('maya')], { state: async () => ({ ...READY, ...state }) })
  await screen.findByText('maya')
  expect(screen.getByText(says)).toBeDefined()
})

test('a packet is one item in packet order, as new as its newest form, and new while any form is', () => {
  // Both forms of the packet share one session id, which is what the item's key is made of.
  const inRun = (index: number) => ({ id: 'p', sessionId: 'run', index, total: 3, title: 'Welcome' })
  // Given out of order on purpose. The packet's time is 5, the newest of 5, 1 and 2. Its name
  // comes from the second row because the first has none, and its phone from the first because
  // that precedes "b" in packet order. One row is spam, but the others are new, so the packet is
  // new.
  const items = groupInbox([
    row('b', { packet: inRun(1), received_at: 5, phone: '2', tags: ['x'] }),
    row('alone', { received_at: 5 }),
    row('a', { packet: inRun(0), status: 'spam', name: null, phone: '1' }),
    row('a again', { packet: inRun(0), received_at: 2 }),
  ])
  // Indexes 0, 0 and 1 are two different forms out of three, hence "2 of 3" although three rows
  // came.
  expect(items).toMatchObject([
    { key: 'alone', kind: 'single' },
    {
      key: 'packet:run',
      rows: [{ submission_id: 'a' }, { submission_id: 'a again' }, {}],
      name: 'a again',
      phone: '1',
      title: 'Welcome',
      status: 'new',
      receivedAt: 5,
      tags: ['x'],
    },
  ])
  // The form that came twice doesn't stand for the third, which is still missing.
  expect(items.map(inboxRowSubtitle)).toEqual(['New · Intake', 'New · Welcome · 2 of 3 · x'])
})

test('of a couple that shares a packet, nobody is shown with the other’s number', () => {
  const packet = { id: 'p', sessionId: 'run', index: 0, total: 3, title: 'Couples intake' }
  // The first row gives the name but has no phone. The number comes from "c", whose name differs
  // only by an initial, and not from "b", which stands earlier but belongs to somebody else. Only
  // "b" has an email, so the item has none.
  const items = groupInbox([
    row('a', { packet, name: 'Anna Keller' }),
    row('b', { packet, name: 'Ben Keller', phone: '2', email: 'ben@example.com' }),
    row('c', { packet, name: 'Anna M. Keller', phone: '1' }),
  ])
  expect(items).toMatchObject([{ name: 'Anna Keller', phone: '1', email: null }])
})

// An empty list can have several reasons, and only the last case may say that there are no
// submissions. The second and third keep the empty list and change the state alone.
test.each([
  { played: { list: () => Promise.reject(new Error('SQLITE_IOERR')) }, shows: 'Couldn’t load your inbox' },
  { played: { state: async () => ({ ...READY, keys: 'waiting' as const }) }, shows: 'Use your recovery code' },
  { played: { state: async () => ({ ...READY, unreachable: true }) }, shows: 'Couldn’t load your inbox' },
  { played: {}, shows: 'No submissions yet' },
])('without rows, a member reads "$shows"', async ({ played, shows }) => {
  openInbox([], played)
  await screen.findByText(shows)
  // Sharing is offered to admins, and this page is opened without those rights.
  expect(screen.queryByText('Share a form')).toBeNull()
})

test('a link opens a submission that only the opening sync brings, on its tab', async () => {
  const rows = [row('Ana')]
  // Holds the sync until the first rows are drawn, which proves that the link wasn't settled by
  // them. Only then is Ben added, so he can come only with the reading that follows.
  const sync = async () => {
    await expect.poll(() => screen.queryByText('Ana')).toBeTruthy()
    rows.push(row('Ben', { status: 'done' }))
    return READY
  }
  openInbox(rows, { sync }, 'Ben')
  await screen.findByRole('heading', { name: 'Ben' })
  // The page starts on "New", so the link must have changed the tab to the one Ben is in.
  expect(screen.getByRole('tab', { selected: true }).textContent).toBe('Done')
})

test.each([
  { wasDeleted: true, says: 'You deleted it from this computer. “Intake” goes to Sam: ask there for a copy.' },
  { wasDeleted: false, says: 'It didn’t go to you. “Intake” goes to Sam: ask there.' },
])('a link to a submission that isn’t here says who has it, deleted: $wasDeleted', async ({ wasDeleted, says }) => {
  // Dana is the reader, so the text names Sam as the one to ask.
  const people = [
    { id: 'me', name: 'Dana', is_me: true },
    { id: 'sam', name: 'Sam' },
  ] as InboxPerson[]
  const forms = [{ form_id: 'f', name: 'Intake', recipient_mode: 'all', recipients: [] }] as unknown as FormRow[]
  // The link holds the form's id as well, since a missing submission has no row to take it from.
  // The sync has to end, because until then the submission might still arrive.
  openInbox([row('Ana')], { sync: async () => READY, wasDeleted: async () => wasDeleted }, 'gone/f', {
    people: async () => people,
    list: async () => ({ forms, practice_slug: null }),
  })
  expect(await screen.findByText(says)).toBeTruthy()
})

test('a form from one parent doesn’t show the other’s number as theirs, and says whom “Text” reaches', async () => {
  // The sheet that sent the form to the father had the mother's number filled in.
  const emails = ['elena@example.com', 'marco@example.com']
  // The contact holds the numbers and emails of both parents, in matching order.
  const mateo = { person_id: 'mateo', first_name: 'Mateo', phones: ['+15035550201', '+15035550202'], emails }
  // The second parent's email with the first parent's number: the mix that must not be shown as
  // one person's details.
  const form = row('Mateo', { email: 'marco@example.com', phone: '+15035550201' })
  // The last contact, at 2, is later than the form's receipt at 1, which is what brings up the
  // note about a talk since then.
  openInbox([form], { sync: async () => READY }, 'Mateo', undefined, {
    people: {
      state: async () => 'ready',
      changes: async () => ({
        fromStart: true,
        contacts: [mateo as unknown as PersonRecord],
        removed: [],
        cursor: '',
        more: false,
      }),
      pastOwners: async () => [],
    },
    messages: { lastContactAt: async () => ({ '+15035550201': 2 }) },
  })
  await screen.findByText('Calls and texts go to (503) 555-0201, not to (503) 555-0202.')
  expect(screen.getByText('marco@example.com')).toBeTruthy()
  // Else a colleague answers a second time. The talk may have been with the other parent, whose answer the first still awaits.
  expect(await screen.findByText(/talked with or texted somebody at one of their numbers since/)).toBeTruthy()
})

test('a link opens a submission that is older than those read at first', async () => {
  // The list honours the limit it is given, and Ben stands at place 1001. He is returned only once
  // the page has asked for more than 1000 rows.
  const newest = Array.from({ length: 1000 }, (_, at) => row(`s${at}`, { status: 'spam' }))
  const all = [...newest, row('Ben', { status: 'done' })]
  openInbox([], { sync: async () => READY, list: async (most) => all.slice(0, most) }, 'Ben')
  expect(await screen.findByRole('heading', { name: 'Ben' })).toBeTruthy()
})

// The tick isn't saved at once, so the later choice has to replace it.
test('a tick in the list that is still waiting does not overwrite "Mark as spam"', async () => {
  const { setStatus, unmount } = openInbox([row('Ana')])
  await press(/^Ana, New/)
  await press('Done', 'checkbox')
  await press('More actions')
  await press('Mark as spam', 'menuitem')
  await screen.findByRole('button', { name: 'Not spam' })
  // Unmounted before the calls are checked, so that a tick sent only on leaving would be caught as
  // well. Exactly one call may have been made, and it says spam.
  await act(async () => unmount())
  expect(setStatus.mock.calls).toEqual([[['Ana'], 'spam']])
})

// Two outcomes that are easily confused: a rejected change is a failure and is said, while a save
// dialog the user closed is a choice and isn't.
test('a failed change is said and offers no undo; a closed save dialog says nothing', async () => {
  const exportPdf = vi.fn<KivoBridge['formsInbox']['exportPdf']>(async () => ({ ok: false, canceled: true }))
  openInbox([row('Ana')], { setStatus: () => Promise.reject(new Error('SQLITE_FULL')), exportPdf })
  await press(/^Ana, New/)
  await screen.findByText('No answers')
  await press('Done')
  expect((await screen.findByRole('alert')).textContent).toBe('That didn’t work. Try again.')
  // The async act lets the export's answer settle first; the checks for missing texts would
  // otherwise pass too early.
  await act(() => Promise.resolve(fireEvent.click(screen.getByText('Download PDF'))))
  // The count proves that the export did run, so the two nulls aren't just the result of a click
  // that did nothing.
  expect([exportPdf.mock.calls.length, screen.queryByRole('alert'), screen.queryByText(/Undo|PDF saved/)]).toEqual([
    1,
    null,
    null,
  ])
})

test('a submission that does not open says so, and cannot be exported', async () => {
  // A null answer, not a rejection: the row is listed, but its content can't be had.
  openInbox([row('Ana')], { get: async () => null })
  await press(/^Ana, New/)
  await screen.findByText('“Intake” couldn’t be opened on this computer.')
  expect(screen.getByRole('button', { name: 'Download PDF' })).toHaveProperty('disabled', true)
})

test('an endless word is drawn in pieces, so that wrapping it cannot freeze the page', async () => {
  // One character over the piece length: 301 letters come out as 300, a space and one more.
  const answers = [{ id: 'q', label: 'Story', kind: 'text' as const, text: 'W'.repeat(301) }]
  openInbox([row('Ana')], { get: async (id) => ({ ...row(id), submitted_at: null, answers }) })
  await press(/^Ana, New/)
  expect((await screen.findByText(/^WWW/)).textContent).toBe(`${'W'.repeat(300)} W`)
})

test('thousands of crafted answers or files are drawn a few hundred at a time', async () => {
  const text = (at: number) => ({ id: `q${at}`, label: `Question ${at}`, kind: 'text' as const, text: 'x' })
  const file = { blob_id: 'b', file_name: 'scan', content_type: '', size_bytes: 0 }
  const files = Array.from({ length: 500 }, (_, index) => ({ ...file, index }))
  // 250 text answers, then one answer with 500 files, so 750 pieces in all. At first 300 are
  // drawn: the 250 texts and 50 of the files. Two presses bring the remaining 450, after which the
  // button is gone.
  const answers = [...Array.from({ length: 250 }, (_, at) => text(at)), { ...text(250), kind: 'files' as const, files }]
  openInbox([row('Ana')], { get: async (id) => ({ ...row(id), submitted_at: null, answers }) })
  await press(/^Ana, New/)
  await screen.findByText('Question 249')
  expect(screen.getAllByText('scan')).toHaveLength(50)
  await press('Show more answers')
  await press('Show more answers')
  expect([screen.getAllByText('scan').length, screen.queryByText('Show more answers')]).toEqual([500, null])
})

test('a crafted answer of endless lines is drawn in parts, and loses none', async () => {
  // 40,000 characters in 20,000 lines. The first 30,000 are drawn with an ellipsis, and one press
  // brings the rest.
  const story = { id: 'q', label: 'Story', kind: 'text' as const, text: 'a\n'.repeat(20_000) }
  openInbox([row('Ana')], { get: async (id) => ({ ...row(id), submitted_at: null, answers: [story] }) })
  await press(/^Ana, New/)
  // The query matches "a a" because Testing Library turns line breaks into single spaces before it
  // compares. textContent keeps the breaks, so the text can be compared with the original in full.
  const drawn = () => screen.getByText(/^a a/).textContent
  await screen.findByText('Story')
  expect(drawn()).toMatch(/^[a\n]{30000}…$/)
  await press('Show more answers')
  expect([drawn(), screen.queryByText('Show more answers')]).toEqual([story.text, null])
})

test('a ZIP without all files says so, and to try again before deleting', async () => {
  // The export succeeds as a whole but reports two missing files, so neither the failure text nor
  // the plain "saved" text would be right.
  const exportZip = async () => ({ ok: true as const, path: 'a.zip', missing: 2 })
  openInbox([row('Ana')], { exportZip })
  await press(/^Ana, New/)
  await screen.findByText('No answers')
  await press('More actions')
  await press('Export encrypted ZIP…', 'menuitem')
  fireEvent.change(await screen.findByLabelText('Password'), { target: { value: 'long enough' } })
  await press('Export')
  await screen.findByText(/saved without 2 files that couldn’t be opened. Export it again before you delete/)
  // The usual success message must stay away, as it would hide that files are missing.
  expect(screen.queryByText(/ZIP saved/)).toBeNull()
})
