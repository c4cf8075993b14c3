/*
 * Drives the new text page, and in one test its sending hook alone, against bridge answers handed
 * to `playKivo` before rendering. The checks look at what the user can read or at what reached the
 * bridge, not at component state. Most of them start from the same props, which put one recipient
 * on the text.
 */
import { act, fireEvent, render, renderHook, screen, waitFor, within } from '@testing-library/react'
import type { ReactNode } from 'react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { useSecureDraft } from '#renderer/messages/secure/useSecureDraft.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { NewText } from './NewText.tsx'
import { useSendNewText, type SendSummary } from './useSendNewText.ts'

// Takes back whatever was stubbed through `vi`, so that one test's globals can't leak into the
// next.
afterEach(() => void vi.unstubAllGlobals())

/**
 * The cast hides the fields that are left out, so code that begins to read another field of a line
 * finds undefined here.
 */
const line = { id: 'front', display_name: 'Desk', sms_enabled: 1 } as LineRecord
const nothing = () => {}
/**
 * One recipient is on the text from the start, so adding a second makes it a text to two people. A
 * test that watches a callback overrides it after the spread.
 */
const TO_MAYA = {
  lines: [line],
  initialPhone: '+15035550142',
  onClose: nothing,
  onSent: async () => {},
  onSecureChat: nothing,
}

test('the words of a text that the daily limit refused can still be copied', async () => {
  // The refusal comes as a resolved answer with an error code, not as a rejected promise.
  playKivo({ messages: { send: async () => ({ error_code: 'texting_paused' }) as never } })
  render(
    <KivoThemeProvider>
      <NewText {...TO_MAYA} />
    </KivoThemeProvider>,
  )
  fireEvent.change(screen.getByRole('textbox', { name: 'Message' }), { target: { value: 'We open at ten' } })
  fireEvent.click(screen.getByRole('button', { name: 'Send' }))
  await screen.findByText('Outgoing texts are paused')
  // The tag proves that the words stand in the panel's quote and not in the message field, which
  // held the same words before.
  expect(screen.getByText('We open at ten').tagName).toBe('BLOCKQUOTE')
})

test.each([
  {
    why: 'some don’t get the text',
    answer: { sent: 1, not_sent: ['+15035550143'] },
    shown: /\(503\) 555-0143 won’t get it/,
  },
  { why: 'the daily limit refuses it', answer: { error_code: 'texting_paused' }, shown: /^The text wasn’t sent/ },
])('whoever has gone to another page still learns that $why', async ({ answer, shown }) => {
  // Keeps the promise's resolver, so the test decides when the service answers: here, after the
  // page has been left.
  let arrive = (_answer: never) => {}
  playKivo({ lines: { sendBroadcast: () => new Promise((resolve) => (arrive = resolve)) } })
  const page = (content: ReactNode) => <KivoThemeProvider>{content}</KivoThemeProvider>
  const { rerender } = render(page(<NewText {...TO_MAYA} />))
  const add = screen.getByRole('combobox', { name: /^Add a person/ })
  fireEvent.change(add, { target: { value: '5035550143' } })
  // Enter adds the ten digits as a second recipient, since no contact matches them. That is why
  // the button below speaks of 2 people.
  fireEvent.keyDown(add, { key: 'Enter' })
  fireEvent.change(screen.getByRole('textbox', { name: 'Message' }), { target: { value: 'We open at ten' } })
  fireEvent.click(screen.getByRole('button', { name: 'Send to 2 people' }))
  // The dialog's button has the same name as the form's, so it has to be looked up within the
  // dialog.
  const dialog = within(await screen.findByRole('dialog'))
  await act(async () => fireEvent.click(dialog.getByRole('button', { name: 'Send to 2 people' })))
  // Unmounts the page while the send is pending but keeps the theme provider, so the outcome can't
  // show up in the page itself.
  rerender(page(null))
  await act(async () => arrive(answer as never))
  expect((await screen.findByText(shown)).isConnected).toBe(true)
})

test('a text can go to the second number of a contact, such as the father’s', async () => {
  // Both numbers belong to one contact, so the name alone can't tell which was picked. The chip
  // must carry the number too.
  const phones = ['+15035550201', '+15035550202']
  const contacts = [{ person_id: 'mateo', first_name: 'Mateo', phones, emails: [] } as unknown as PersonRecord]
  playKivo({
    people: {
      state: async () => 'ready',
      changes: async () => ({ fromStart: true, contacts, removed: [], cursor: '', more: false }),
    },
  })
  render(
    <KivoThemeProvider>
      <NewText {...TO_MAYA} />
    </KivoThemeProvider>,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Choose from Contacts' }))
  const dialog = within(await screen.findByRole('dialog'))
  fireEvent.click(await dialog.findByRole('checkbox', { name: /0202/ }))
  fireEvent.click(dialog.getByRole('button', { name: 'Add 1' }))
  const added = await screen.findByRole('button', { name: 'Remove Mateo · (503) 555-0202' })
  expect(added.isConnected).toBe(true)
})

test('nothing is sent while a name is typed that isn’t on the text', async () => {
  const send = vi.fn<() => Promise<never>>()
  playKivo({ messages: { send } })
  render(
    <KivoThemeProvider>
      <NewText {...TO_MAYA} />
    </KivoThemeProvider>,
  )
  fireEvent.change(screen.getByRole('textbox', { name: 'Message' }), { target: { value: 'We open at ten' } })
  fireEvent.change(screen.getByRole('combobox', { name: /^Add a person/ }), { target: { value: 'Priya' } })
  // A recipient and a message are present, so the button is enabled and the click gets as far as
  // the check for names not added.
  fireEvent.click(screen.getByRole('button', { name: 'Send' }))
  // Waiting for the warning shows that the click was handled; otherwise the next check could pass
  // just by running too early.
  await screen.findByText(/“Priya” isn’t on this text yet/)
  expect(send).not.toHaveBeenCalled()
})

// Ben is left out either by the draft or by the answer of `checkRecipients`. Both ways end with
// Ana as the one person texted, and that must not turn the text into a reply to her.
test.each([
  { ben: 'is named as left out', isNamed: true },
  { ben: 'opted out, as only the service knows', isNamed: false },
])('a text to many answers nothing that Ana wrote when Ben $ben', async ({ isNamed }) => {
  const send = vi.fn<KivoBridge['messages']['send']>(async () => ({ status: 'sent' }) as never)
  const checkRecipients = async () => ({ opted_out: ['+15035550143'], blocked: [] })
  playKivo({ messages: { send }, lines: { checkRecipients } })
  const onSummary = vi.fn<(summary: SendSummary) => void>()
  const reports = { onSummary, onSent: async () => {}, onPaused: () => {} }
  const { result } = renderHook(() => useSendNewText(reports), { wrapper: KivoThemeProvider })
  const [ana, ben] = ['+15035550142', '+15035550143']
  const skipped = [{ phone: ben, reason: 'opted_out' }]
  const draft = { lineId: 'front', phones: [ana, ben], skipped: isNamed ? skipped : [], body: 'Hi', sendAt: null }
  act(() => result.current.send.run(draft))
  // The summary has to name Ben with the same reason in both cases.
  await waitFor(() => expect(onSummary.mock.calls[0]?.[0].leftOut).toEqual(skipped))
  // Picks the second and the seventh argument of the first call. With no call at all the default
  // gives undefined, and the expectation fails instead of the destructuring.
  const [[, to, , , , , isReply] = []] = send.mock.calls
  expect([to, isReply]).toEqual([ana, false])
})

test('somebody who was never texted can be invited to a secure chat, which takes along what was typed', async () => {
  const created = { session_id: 's1', invite_url: 'https://chat/s/s1#k=1' }
  const onSecureChat = vi.fn<() => void>()
  playKivo({ secureChat: { createSession: async () => created, sendInviteSms: async () => ({ ok: true }) } })
  render(
    <KivoThemeProvider>
      <NewText {...TO_MAYA} onSecureChat={onSecureChat} />
    </KivoThemeProvider>,
  )
  fireEvent.change(screen.getByRole('textbox', { name: 'Message' }), { target: { value: 'Your results are back' } })
  fireEvent.click(screen.getByRole('button', { name: 'Start a secure chat' }))
  fireEvent.click(await screen.findByRole('button', { name: 'Send invite' }))
  await waitFor(() => expect(onSecureChat).toHaveBeenCalledWith('s1'))
  // Reads the draft through a separate hook, which shows that the words were kept under the
  // session's id.
  expect(renderHook(() => useSecureDraft('s1', [])).result.current.text).toBe('Your results are back')
})
