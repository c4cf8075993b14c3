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

afterEach(() => vi.unstubAllGlobals())

type Page = PaymentsResult<PaymentRequestPage>
type Got = PaymentsResult<{ request: PaymentRequestRow; timeline: Record<string, unknown>[] }>

const rowOf = (person_name: string, change: Partial<PaymentRequestRow> = {}) =>
  ({
    id: person_name,
    person_name,
    status: 'sent',
    amount_cents: 100,
    items: [],
    ...change,
  }) as unknown as PaymentRequestRow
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
  await act(async () => answer(pageOf(rowOf('Ana'))))
  await screen.findByText('Ben')
  expect(screen.queryByText('Ana')).toBeNull()
})

test('when every request is paid, the first page that shows doesn’t say that there were none', async () => {
  const paid = rowOf('Ana', { status: 'paid' })
  playKivo({ payments: { list: async (query) => (query?.tab === 'all' ? pageOf(paid) : pageOf()) } })
  show()
  expect(await screen.findByText(/^(No payment requests|Nothing waiting)/)).toHaveProperty(
    'textContent',
    'Nothing waiting. Every request has been paid or closed.',
  )
})

test('of two quick changes the later one stays, and a refused reminder can be sent again', async () => {
  const answers: ((got: Got) => void)[] = []
  const get = () => new Promise<Got>((resolve) => void answers.push(resolve))
  const remind = vi.fn<(id: string, key: string) => Promise<{ error: { code: string } }>>(async () => ({
    error: { code: 'QUIET_HOURS' },
  }))
  const kivo = playKivo({ payments: { list: async () => pageOf(rowOf('Ana')), get, remind } })
  show()
  await screen.findByText('Ana')
  act(() => {
    for (const status of ['opened', 'sent']) kivo.push('payments', 'onChanged', { requestId: 'Ana', status })
  })
  const got = (change: Partial<PaymentRequestRow>): Got => ({ ok: true, request: rowOf('Ana', change), timeline: [] })
  await act(async () => answers[1]?.(got({ channel: 'email' })))
  await act(async () => answers[0]?.(got({ channel: 'qr' })))
  await screen.findByText('Emailed')

  await userEvent.click(screen.getByRole('button', { name: 'Remind, Ana' }))
  expect((await screen.findByRole('alert')).textContent).toMatch(/quiet hours/)
  await userEvent.click(screen.getByRole('button', { name: 'Remind, Ana' }))
  await waitFor(() => expect(remind).toHaveBeenCalledTimes(2))
})

test('no reminder goes to a number or address that the client has given up since, or by email that is paused', async () => {
  const remind = vi.fn<(id: string) => Promise<{ error: { code: string } }>>(async () => ({
    error: { code: 'OFFLINE' },
  }))
  const created_at = '2026-03-01T17:00:00Z'
  const rows = [
    rowOf('Ana', { recipient: '+15035550142', created_at }),
    rowOf('Ben', { recipient: 'ben@example.com', created_at }),
    rowOf('Cleo', { recipient: '+15035550143', created_at, person_id: 'cleo' }),
    rowOf('Cleo’s mother', { recipient: '+15035550143', created_at, person_id: 'mother' }),
    rowOf('Dev', { recipient: 'dev@old.example', created_at, person_id: 'merged' }),
    rowOf('Eve', { recipient: 'eve@example.com', created_at, channel: 'email' }),
  ]
  const owner = { phone: '+15035550142', until: Date.parse('2026-03-02'), phoneNow: '+15035550199', shared: false }
  playKivo({
    payments: { list: async () => pageOf(...rows), remind },
    emailSettings: {
      get: async () => ({ state: 'ok', access: 'full', settings: { sending_paused: true } as EmailSettings }),
    },
    people: {
      list: async () => [testContact({ person_id: 'dev', merged_ids: ['merged'], emails: ['dev@example.com'] })],
      pastOwners: async () => [
        { ...owner, personId: 'ana', name: 'Ana' },
        { ...owner, personId: 'cleo', name: 'Cleo', phone: '+15035550143', shared: true },
      ],
    },
  })
  show()
  for (const name of ['Ana', 'Cleo', 'Dev', 'Eve'])
    await userEvent.click(await screen.findByRole('button', { name: `Remind, ${name}` }))
  await waitFor(() => expect(screen.getAllByRole('alert')).toHaveLength(4))
  for (const alert of screen.getAllByRole('alert')) expect(alert.textContent).toMatch(/^Not sent/)
  for (const name of ['Ben', 'Cleo’s mother'])
    await userEvent.click(screen.getByRole('button', { name: `Remind, ${name}` }))
  await waitFor(() => expect(remind.mock.calls.map(([id]) => id)).toEqual(['Ben', 'Cleo’s mother']))
})

test('a reminder goes to somebody who isn’t known to be the client or to pay for them, wants no texts, is excused from the fee, or has paid for that visit, only after a question', async () => {
  const remind = vi.fn<(id: string) => Promise<{ error: { code: string } }>>(async () => ({
    error: { code: 'OFFLINE' },
  }))
  const toPayer = { has_payer: true, person_id: 'cleo' }
  const mother = rowOf('Former', { ...toPayer, recipient: '+15035550177' })
  const father = rowOf('Current', { ...toPayer, recipient: '+15035550143' })
  const unwanted = rowOf('Dev', { recipient: '+15035550155' })
  const stranger = rowOf('Gail', { recipient: '+15035550158', person_id: 'fay' })
  const excused = rowOf('Fay', { recipient: '+15035550157', person_id: 'fay', kind: 'missed_visit_fee' })
  const missed_visit_fees_off = { set_by_sub: 'dana', set_at: '2026-03-02T10:00:00Z' }
  const twice = rowOf('Eve', { recipient: '+15035550156', appointment_id: 'visit' })
  const paid = rowOf('Eve', { number: 'R-2', appointment_id: 'visit', status: 'paid' })
  const usually_paid_by = { name: 'Ben Ruiz', relation: 'Parent', phone: '+15035550143' }
  playKivo({
    payments: {
      list: async (query) =>
        query?.appointmentId ? pageOf(paid) : pageOf(mother, father, stranger, unwanted, excused, twice),
      remind,
    },
    people: {
      list: async () => [
        testContact({ person_id: 'cleo', usually_paid_by }),
        testContact({ person_id: 'fay', phones: ['+15035550157'], missed_visit_fees_off }),
      ],
      channelPrefs: async () => ({ '+15035550155': 'no_texts' }),
    },
  })
  render(<RequestsView capability={capability} selectedId={null} onSelect={() => {}} />, { wrapper: KivoThemeProvider })
  await userEvent.click(await screen.findByRole('button', { name: 'Remind, Current' }))
  await waitFor(() => expect(remind).toHaveBeenCalledOnce())
  for (const answer of ['Cancel', 'Send it']) {
    await userEvent.click(screen.getByRole('button', { name: 'Remind, Former' }))
    await screen.findByText('Send it to (503) 555-0177?')
    await userEvent.click(screen.getByRole('button', { name: answer }))
  }
  await waitFor(() => expect(remind.mock.calls.map(([id]) => id)).toEqual(['Current', 'Former']))
  for (const [name, doubt] of [['Gail', 'This request went there first. In Contacts, that isn’t Gail’s number.']]) {
    await userEvent.click(screen.getByRole('button', { name: `Remind, ${name}` }))
    await screen.findByText(doubt ?? '')
    await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  }
  await userEvent.click(screen.getByRole('button', { name: 'Remind, Dev' }))
  await screen.findByText('This client asked for no texts.')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  await userEvent.click(screen.getByRole('button', { name: 'Remind, Fay' }))
  await screen.findByText('Missed visit fees are off for Fay.')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  await userEvent.click(screen.getByRole('button', { name: 'Remind, Eve' }))
  await screen.findByText('R-2, for the same visit and amount, has been paid.')
  await userEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(remind).toHaveBeenCalledTimes(2)
})

test('whoever reminds clients reads that they can’t pay now', async () => {
  const account = { status: 'restricted', charges_enabled: false, payouts_enabled: false }
  playKivo({
    payments: { list: async () => pageOf(rowOf('Ana')), accountStatus: async () => ({ ok: true, account }) as never },
  })
  const owner = { ...capability, actions: { send: true, view_totals: true, setup: true } } as PaymentsCapability
  render(<RequestsView capability={owner} selectedId={null} onSelect={() => {}} />)
  expect(await screen.findByText(/^Clients can’t pay until/)).toBeTruthy()
})
