/*
 * Runs the whole requests view against a played bridge, where each test supplies the calls it
 * needs. Answers are held back or refused on purpose, to check which one wins, what the reader is
 * told and whether a reminder really goes out. The rows are found by the client's name, which is
 * also part of each button's label, as in 'Remind, Ana'.
 */
import { act, render, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'

import { testContact } from '#renderer/contacts/testContacts.ts'
import { resetPage } from '#renderer/data/kept/resets.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { EmailSettings } from '#shared/email/emailSettings.ts'
import type {
  PaymentRequestPage,
  PaymentRequestRow,
  PaymentsCapability,
  PaymentsResult,
} from '#shared/practice/payments.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { RequestsView } from './RequestsView.tsx'

// Undoes globals stubbed through vi, so that none carries over into the next test.
afterEach(() => vi.unstubAllGlobals())

type Page = PaymentsResult<PaymentRequestPage>
type Got = PaymentsResult<{ request: PaymentRequestRow; timeline: Record<string, unknown>[] }>

/**
 * The name is also the id, so pushes and calls can name a request 'Ana'. Two rows with the same
 * name share an id unless the change sets another. The cast hides that many fields are missing; a
 * test that depends on one has to set it.
 */
const rowOf = (person_name: string, change: Partial<PaymentRequestRow> = {}) =>
  ({
    id: person_name,
    person_name,
    status: 'sent',
    amount_cents: 100,
    items: [],
    ...change,
  }) as unknown as PaymentRequestRow
/**
 * The null cursor makes this the last page, so nothing more is offered to load.
 */
const pageOf = (...rows: PaymentRequestRow[]): Page => ({
  ok: true,
  tab: 'waiting',
  order: 'date',
  rows,
  next_cursor: null,
})

const capability = { state: 'on', actions: { send: true } } as PaymentsCapability
const show = () => render(<RequestsView capability={capability} selectedId={null} onSelect={() => {}} />)

test('a list that arrives after the practice was left is not shown in the next one', async () => {
  // Replaced by the promise's own resolver below, which lets the test decide when the first list
  // arrives.
  let answer = (_page: Page) => {}
  const list = vi
    .fn<() => Promise<Page>>()
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    .mockResolvedValue(pageOf(rowOf('Ben')))
  playKivo({ payments: { list } })
  const { unmount } = show()
  await waitFor(() => expect(list).toHaveBeenCalledOnce())
  unmount()
  resetPage()
  show()
  // The first list is answered only now, after the reset and with the second view already drawn.
  // Were it still accepted, Ana would show up in the next practice.
  await act(async () => answer(pageOf(rowOf('Ana'))))
  await screen.findByText('Ben')
  expect(screen.queryByText('Ana')).toBeNull()
})

test('when every request is paid, the first page that shows doesn’t say that there were none', async () => {
  const paid = rowOf('Ana', { status: 'paid' })
  // The waiting tab gets no rows while the list of all has a paid one, which is what tells the two
  // empty messages apart.
  playKivo({ payments: { list: async (query) => (query?.tab === 'all' ? pageOf(paid) : pageOf()) } })
  show()
  // The pattern matches either message, so the first one to appear is caught. If the wrong one
  // came up even briefly, the exact text would not match.
  expect(await screen.findByText(/^(No payment requests|Nothing waiting)/)).toHaveProperty(
    'textContent',
    'Nothing waiting. Every request has been paid or closed.',
  )
})

test('of two quick changes the later one stays, and a refused reminder can be sent again', async () => {
  // Each read leaves its resolver here in the order of the calls, so the answers can be given in
  // reverse.
  const answers: ((got: Got) => void)[] = []
  const get = () => new Promise<Got>((resolve) => void answers.push(resolve))
  const remind = vi.fn<(id: string, key: string) => Promise<{ error: { code: string } }>>(async () => ({
    error: { code: 'QUIET_HOURS' },
  }))
  const kivo = playKivo({ payments: { list: async () => pageOf(rowOf('Ana')), get, remind } })
  show()
  await screen.findByText('Ana')
  act(() => {
    // Two changes to the same request within one act start two reads before either has an answer.
    for (const status of ['opened', 'sent']) kivo.push('payments', 'onChanged', { requestId: 'Ana', status })
  })
  const got = (change: Partial<PaymentRequestRow>): Got => ({ ok: true, request: rowOf('Ana', change), timeline: [] })
  // The second read is answered first, with email, and the first one late, with qr. 'Emailed' must
  // remain, since the later change counts and not the later answer.
  await act(async () => answers[1]?.(got({ channel: 'email' })))
  await act(async () => answers[0]?.(got({ channel: 'qr' })))
  await screen.findByText('Emailed')

  await userEvent.click(screen.getByRole('button', { name: 'Remind, Ana' }))
  expect((await screen.findByRole('alert')).textContent).toMatch(/quiet hours/)
  // The refusal must leave the button in place and enabled, or this second click would not reach
  // the bridge.
  await userEvent.click(screen.getByRole('button', { name: 'Remind, Ana' }))
  await waitFor(() => expect(remind).toHaveBeenCalledTimes(2))
})

test('no reminder goes out by email while that is paused', async () => {
  const remind = vi.fn<() => Promise<{ error: { code: string } }>>()
  playKivo({
    payments: { list: async () => pageOf(rowOf('Eve', { recipient: 'eve@example.com', channel: 'email' })), remind },
    emailSettings: {
      // The request went out by email and sending is paused, so the reminder has to be stopped
      // before the bridge is called. The played remind has no answer to give.
      get: async () => ({ state: 'ok', access: 'full', settings: { sending_paused: true } as EmailSettings }),
    },
  })
  show()
  await userEvent.click(await screen.findByRole('button', { name: 'Remind, Eve' }))
  expect((await screen.findByRole('alert')).textContent).toMatch(/^Not sent/)
  expect(remind).not.toHaveBeenCalled()
})

// Five requests go through the checks made before a reminder. Just the one to the known payer is
// sent at once; the other four each bring up a question with its own reason.
test('a reminder goes to somebody who isn’t known to be the client or to pay for them, is excused from the fee, or has paid for that visit, only after a question', async () => {
  // The refusal keeps the rows as they are; the test counts the calls, not the successes.
  const remind = vi.fn<(id: string) => Promise<{ error: { code: string } }>>(async () => ({
    error: { code: 'OFFLINE' },
  }))
  const toPayer = { has_payer: true, person_id: 'cleo' }
  // Both requests belong to Cleo, who is usually paid for by the number ending in 0143. This one
  // went to 0177, so it must raise a question, while the next one matches and must not.
  const mother = rowOf('Former', { ...toPayer, recipient: '+15035550177' })
  const father = rowOf('Current', { ...toPayer, recipient: '+15035550143' })
  // Fay's only number in Contacts ends in 0157, so 0158 is not known to be hers. The next request
  // does go to her number, but is for a missed visit fee, and those are off for her.
  const stranger = rowOf('Gail', { recipient: '+15035550158', person_id: 'fay' })
  const excused = rowOf('Fay', { recipient: '+15035550157', person_id: 'fay', kind: 'missed_visit_fee' })
  const missed_visit_fees_off = { set_by_sub: 'dana', set_at: '2026-03-02T10:00:00Z' }
  // Shares its visit and its amount, 100 cents, with the paid request below.
  const twice = rowOf('Eve', { recipient: '+15035550156', appointment_id: 'visit' })
  const paid = rowOf('Eve', { number: 'R-2', appointment_id: 'visit', status: 'paid' })
  const usually_paid_by = { name: 'Ben Ruiz', relation: 'Parent', phone: '+15035550143' }
  playKivo({
    payments: {
      // A query for one visit gets the paid request; the list itself gets the other five. The paid
      // one is thus found only by asking about the visit.
      list: async (query) => (query?.appointmentId ? pageOf(paid) : pageOf(mother, father, stranger, excused, twice)),
      remind,
    },
    people: {
      list: async () => [
        testContact({ person_id: 'cleo', usually_paid_by }),
        testContact({ person_id: 'fay', phones: ['+15035550157'], missed_visit_fees_off }),
      ],
    },
  })
  render(<RequestsView capability={capability} selectedId={null} onSelect={() => {}} />, { wrapper: KivoThemeProvider })
  await userEvent.click(await screen.findByRole('button', { name: 'Remind, Current' }))
  // No question is answered in between, so this call shows that the known payer was reminded
  // directly.
  await waitFor(() => expect(remind).toHaveBeenCalledOnce())
  // The same row is tried twice: cancelling must send nothing, and confirming must send once. The
  // calls are then Current and Former, each a single time.
  for (const answer of ['Cancel', 'Send it']) {
    await userEvent.click(screen.getByRole('button', { name: 'Remind, Former' }))
    await screen.findByText('Send it to (503) 555-0177?')
    await userEvent.click(screen.getByRole('button', { name: answer }))
  }
  await waitFor(() => expect(remind.mock.calls.map(([id]) => id)).toEqual(['Current', 'Former']))
  await userEvent.click(screen.getByRole('button', { name: 'Remind, Gail' }))
  await screen.findByText('This request went there first. In Contacts, that isn’t Gail’s number.')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  await userEvent.click(screen.getByRole('button', { name: 'Remind, Fay' }))
  await screen.findByText('Missed visit fees are off for Fay.')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  await userEvent.click(screen.getByRole('button', { name: 'Remind, Eve' }))
  await screen.findByText('R-2, for the same visit and amount, has been paid.')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  // Still the two calls from before: the questions about Gail, Fay and Eve were all cancelled.
  expect(remind).toHaveBeenCalledTimes(2)
})

test('whoever reminds clients reads that they can’t pay now', async () => {
  const account = { status: 'restricted', charges_enabled: false, payouts_enabled: false }
  playKivo({
    payments: { list: async () => pageOf(rowOf('Ana')), accountStatus: async () => ({ ok: true, account }) as never },
  })
  // The account is read only for a role that isn't null, and the role is derived from the
  // capability, so this test needs wider actions than the shared one.
  const owner = { ...capability, actions: { send: true, view_totals: true, setup: true } } as PaymentsCapability
  render(<RequestsView capability={owner} selectedId={null} onSelect={() => {}} />)
  expect(await screen.findByText(/^Clients can’t pay until/)).toBeTruthy()
})
