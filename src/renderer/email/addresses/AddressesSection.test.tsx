/*
 * Drives the whole addresses section through its buttons and dialogs against a fake bridge, and
 * checks which changes reach it. Each test calls open(), which builds fresh senders and mocks and
 * renders the section as Dana, the practice owner. Tests then queue one-time answers on the
 * returned mocks or swap an entry in senders to play a change made elsewhere. The press and agree
 * helpers wait for the screen, since nearly every step is asynchronous.
 */
import { fireEvent, render, screen, within } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import type {
  EmailSender,
  ReaderChange,
  ReadersChanged,
  SenderChange,
  SendersAnswer,
  SenderSaved,
  TeamSwitch,
  TeamSwitched,
} from '#shared/email/emailSenders.ts'
import type { TeamMember } from '#shared/team/team.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { AddressesSection } from './AddressesSection.tsx'

// Puts back globals stubbed through vi, so that a fake from one test doesn't reach the next.
afterEach(() => void vi.unstubAllGlobals())

const sender = (id: string, more: Partial<EmailSender>): EmailSender => ({
  id,
  kind: 'personal',
  local_part: id,
  domain_id: 'd_1',
  domain: 'willow.example',
  display_name: 'Willow',
  display_name_state: null,
  owner_sub: id,
  my_signature: null,
  readers: [id, 'sam'],
  rotation_required: false,
  no_reader: null,
  reader_list: null,
  ...more,
})

const member = (user_id: string, name: string, role: string): TeamMember => ({
  user_id,
  name,
  role,
  email: null,
  avatar_url: null,
  me: false,
})

/** Dana runs the practice; Kim has an address of her own. */
function open({ settingsFail = false } = {}) {
  // Dana's list is unverified, which brings up the Confirm readers alert. The list mock hands out
  // this same array, so a test that replaces an entry changes what the next read returns.
  const senders = [sender('dana', { reader_list: 'unverified' }), sender('kim', {})]
  const readers = vi.fn<(change: ReaderChange) => Promise<ReadersChanged>>(async () => ({ ok: true }))
  const save = vi.fn<(change: SenderChange) => Promise<SenderSaved>>(async () => ({ ok: true }))
  // Has no default answer: a test that turns the switch must queue its answers first.
  const saveSettings = vi.fn<(change: TeamSwitch) => Promise<TeamSwitched>>()
  const settings = { status: 'ready', address: null, team_regular_allowed: false, domain: null }
  const list = vi.fn<() => Promise<SendersAnswer>>(async () => ({ state: 'ok', senders, settings, me: 'dana' }))
  // Fails for the first read only; a retry gets the default answer with settings.
  if (settingsFail) list.mockResolvedValueOnce({ state: 'ok', senders, settings: null, me: 'dana' })
  const team = [member('dana', 'Dana Reyes', 'owner'), member('sam', 'Sam Okafor', 'clinician')]
  playKivo({
    emailSenders: { list, readers, save, saveSettings },
    team: { members: async () => [...team, member('kim', 'Kim Ito', 'clinician')] },
    emailKeys: { status: async () => ({ state: 'open', addresses: [] }) },
  })
  const session = { practice_role: 'owner', practice_name: 'Willow', user_email: 'dana@example.com' }
  render(
    <KivoThemeProvider>
      <AddressesSection {...({ session } as unknown as SectionProps)} />
    </KivoThemeProvider>,
  )
  return { senders, list, readers, save, saveSettings }
}

/**
 * Waits for the button to appear. A string name has to match in full, so "Confirm" doesn't find
 * "Confirm readers".
 */
const press = async (name: string) => fireEvent.click(await screen.findByRole('button', { name }))
/**
 * Also an assertion: getByText throws unless the dialog shows exactly this text, so the wording is
 * checked before the button is clicked.
 */
const agree = async (text: string, name: string) => {
  const dialog = within(await screen.findByRole('dialog'))
  dialog.getByText(text)
  fireEvent.click(dialog.getByRole('button', { name }))
}

// Covers both ways to change readers. For her own address Dana sends the full list with op set;
// for Kim's she sends only the reader to take off, with op remove.
test('an owner signs the names that were shown, and takes a reader from someone else’s address without a list', async () => {
  const { readers } = open()
  await press('Confirm readers')
  await agree('You, Sam Okafor may read dana@willow.example.', 'Confirm')
  await expect.poll(() => readers).toHaveBeenCalledOnce()
  await press('Edit kim@willow.example')
  await press('Remove Sam Okafor')
  await agree('Sam Okafor will stop seeing emails to kim@willow.example. Kim Ito will be told.', 'Remove')
  await expect.poll(() => readers).toHaveBeenCalledTimes(2)
  expect(readers.mock.calls.flat()).toEqual([
    { op: 'set', sender_id: 'dana', readers: ['dana', 'sam'], added: [], confirm_all: true },
    { op: 'remove', sender_id: 'kim', sub: 'sam' },
  ])
})

test('adding a reader neither brings back one who was removed elsewhere nor drops one who was added', async () => {
  const { senders, readers } = open()
  await press('Edit dana@willow.example')
  // Changed after the first render: the screen still shows dana and sam, while the service now has
  // dana and lee. Adding kim must therefore send dana, lee and kim, without sam.
  senders[0] = sender('dana', { readers: ['dana', 'lee'] })
  // The antd Select opens on mouse down; a click event alone wouldn't show its options.
  fireEvent.mouseDown(screen.getByRole('combobox', { name: 'Add a reader' }))
  fireEvent.click(await screen.findByTitle('Kim Ito'))
  await press('Add')
  await agree('Kim Ito may then read past and new emails to this address.', 'Add reader')
  await vi.waitFor(() => expect(readers).toHaveBeenCalledOnce())
  expect(readers.mock.calls[0]?.[0]).toMatchObject({ readers: ['dana', 'lee', 'kim'], added: ['kim'] })
})

test('a substance use program is asked first, and after a lost answer the list is read again', async () => {
  const { list, save, saveSettings } = open()
  // The answers are used up in order: the first try is refused, and the one repeated after the
  // dialog succeeds.
  saveSettings.mockResolvedValueOnce({ ok: false, code: 'PART2_CONFIRM_REQUIRED' })
  saveSettings.mockResolvedValueOnce({ ok: true, team_regular_allowed: true })
  fireEvent.click(await screen.findByRole('switch'))
  await agree(
    'Your practice is marked as a substance use program. Regular emails can carry less protected details. Turn them on anyway?',
    'Turn on',
  )
  // Polled, because the second call is made only after the dialog has closed and its promise has
  // resolved.
  await expect
    .poll(() => saveSettings)
    .toHaveBeenLastCalledWith({ team_regular_allowed: true, confirm: 'regular_email_part2' })

  await press('Edit dana@willow.example')
  fireEvent.change(screen.getByLabelText('Name clients see'), { target: { value: 'Dana' } })
  // The code unknown means that the change may or may not have been saved, so the section has to
  // read the list again besides showing the error.
  save.mockResolvedValueOnce({ ok: false, code: 'unknown' })
  // Earlier steps have read the list already, so the test compares with a count taken just before
  // saving instead of a fixed number.
  const readsBefore = list.mock.calls.length
  await press('Save name')
  await screen.findByText('Kivo couldn’t tell whether that was saved. Check the list.')
  await expect.poll(() => list.mock.calls.length).toBeGreaterThan(readsBefore)
})

test('settings that couldn’t be read are not shown as off', async () => {
  open({ settingsFail: true })
  await screen.findByRole('button', { name: 'Try again' })
  // queryByRole gives null where getByRole would throw. A missing switch matters here: one shown
  // as off would claim something that nobody has read.
  expect(screen.queryByRole('switch')).toBeNull()
  await press('Try again')
  await screen.findByRole('switch')
})

test('the form for a new address stays open after a refusal, and is empty after a success', async () => {
  const { save } = open()
  // Only the first save is refused. The second press of "Add address" falls back to the mock's
  // default success.
  save.mockResolvedValueOnce({ ok: false, code: 'failed', message: 'That address is taken.' })
  const fill = async (label: string, value: string) =>
    fireEvent.change(await screen.findByLabelText(label), { target: { value } })
  await press('Add an address')
  await fill('Address', 'billing')
  await fill('Name clients see', 'Willow Billing')
  await press('Add address')
  await screen.findByText('That address is taken.')
  expect(screen.getByLabelText<HTMLInputElement>('Address').value).toBe('billing')
  await press('Add address')
  // This button is back once the form has closed, so finding it shows that the save went through.
  // The form opened from it must start empty.
  await press('Add an address')
  expect(screen.getByLabelText<HTMLInputElement>('Address').value).toBe('')
})
