/*
 * Drives the team messages page against a played bridge: a test decides what the bridge answers,
 * pushes signals into the page and reads the screen by role and text. One helper sets up a bridge
 * for a single line and renders, and the other just renders, for the test that plays a bridge of
 * its own. The bridge has to be in place before the page is rendered, because the page loads from
 * it.
 */
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'
import type { LineRecord, ShutLine } from '#shared/lines/lines.ts'
import type { LineChannel, TeamMessageRecord } from '#shared/team/teamMessages.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { TeamMessagesPage } from './TeamMessagesPage.tsx'

// Globals stubbed in one test would otherwise last into the next.
afterEach(() => void vi.unstubAllGlobals())

/**
 * The name doubles as the id, and the missing line makes the page put the channel on the first
 * line.
 */
const channel = (name: string): LineChannel => ({
  id: name,
  name,
  line_id: null,
  visibility: 'general',
  created_at: 0,
})

/**
 * Returns push, so that a test can change its answers and then send the signal that makes the page
 * read again.
 */
function open(
  listChannels: () => Promise<LineChannel[]>,
  { shut = [], toLine = [] }: { shut?: ShutLine[]; toLine?: TeamMessageRecord[] } = {},
) {
  const { push } = playKivo({
    lines: { listShut: async () => shut },
    teamMessages: {
      listChannels,
      listDmContacts: async () => [],
      // Messages without a channel are what the line's team wrote. They answer both the check for
      // whether the line has any and the thread opened from it; a named channel stays empty.
      list: async (_line, { channelId } = {}) => (channelId ? [] : toLine),
      sync: async () => 0,
    },
    users: { list: async () => [] },
  })
  show(['front'])
  return push
}

function show(lineIds: string[]) {
  // The cast allows records with just these fields. The line "front" is displayed as "Front desk",
  // from which the page makes the button "Front desk team".
  const lines = lineIds.map(
    (id) => ({ id, mine: true, display_name: id === 'front' ? 'Front desk' : id }) as LineRecord,
  )
  const session = { user_email: 'dana@example.com' } as SessionContext
  render(
    <KivoThemeProvider>
      <TeamMessagesPage lines={lines} session={session} admin />
    </KivoThemeProvider>,
  )
}

test('a channel that joins the list leaves the open conversation alone', async () => {
  let channels = [channel('billing')]
  const push = open(async () => channels)
  await screen.findByRole('textbox', { name: /#billing/ })
  // The newcomer goes in front of billing, the place from which the page takes its first choice. A
  // choice worked out afresh would therefore jump to announcements.
  channels = [channel('announcements'), ...channels]
  act(() => push('signal', 'onEnvelope', { type: 'team-messages', lineId: null }))
  await screen.findByRole('button', { name: 'announcements' })
  expect(screen.getByRole('textbox', { name: /#billing/ })).toBeTruthy()
})

test('what a colleague with the practice build wrote to the line’s team is there to open', async () => {
  const answer = {
    id: 'm1',
    line_id: 'front',
    sender_id: 'kivo:sam',
    sender_name: 'Sam',
    body: 'Call her',
    created_at: 1,
    seen: false,
  }
  open(async () => [channel('billing')], { toLine: [answer] })
  // This button exists once the page has found a message on the line, so the search for it waits
  // for that.
  fireEvent.click(await screen.findByRole('button', { name: 'Front desk team' }))
  await screen.findByText('Call her')
  expect(screen.queryByText(/kivo:sam/)).toBeNull()
})

test('channels that can’t be read aren’t called none', async () => {
  open(() => Promise.reject(new Error('offline')))
  await screen.findByText('Couldn’t load channels')
  expect(screen.queryByText('No channels yet')).toBeNull()
})

test('messages that this computer has no key for aren’t called none', async () => {
  // With no channels at all the page opens the whole first line, which is this shut one, and its
  // empty thread has to explain itself.
  const front = {
    id: 'front',
    name: 'Front desk',
    needsApproval: true,
    cannotReceive: false,
    waitsForKeys: false,
    onOwnDevice: false,
    colleagues: ['Dana Reyes'],
  }
  open(async () => [], { shut: [front] })
  await screen.findByText(/ask Dana what came in/)
  expect(screen.queryByText(/^No messages/)).toBeNull()
})

test('a direct message travels on a line that both are on, and isn’t written where there is none', async () => {
  // Lee and Ana are on one line each. Kim is on none, and ruth is at first neither on a line nor
  // among the users, though she is still a contact.
  const onLine: Record<string, string[]> = { front: ['Lee'], back: ['Ana'] }
  const send = vi.fn<KivoBridge['teamMessages']['send']>(async () => ({ ok: true, messageId: null }))
  // The resolver is taken out of the promise so that the test can hold back the list of users
  // until a conversation is open.
  let tellTeam = () => {}
  const team = new Promise<void>((resolve) => (tellTeam = resolve))
  const names = ['Lee', 'Ana', 'Kim']
  const kivo = playKivo({
    lines: {
      listShut: async () => [],
      listMembers: async (line_id) =>
        (onLine[line_id] ?? []).map((user_id) => ({
          line_id,
          user_id,
          role: 'member',
          invited_at: 0,
          can_read_messages: 1,
        })),
    },
    teamMessages: {
      listChannels: async () => [],
      listDmContacts: async () => ['Ana', 'ruth'].map((id) => ({ user_id: id, name: id, last_message_at: 1 })),
      list: async () => [],
      sync: async () => 0,
      send,
    },
    users: {
      list: async () => {
        await team
        return names.map((name) => ({ user_id: name, email: '', name, role: 'member' }))
      },
    },
  })
  show(['front', 'back'])
  // Ana is opened while the users are still held back. Her message must travel on "back" all the
  // same, though "front" is the first line.
  fireEvent.click(await screen.findByRole('button', { name: /^Ana/ }))
  tellTeam()
  await screen.findByRole('button', { name: /^Kim/ })
  const field = await screen.findByRole('textbox', { name: /Ana/ })
  fireEvent.change(field, { target: { value: 'Maya comes later' } })
  fireEvent.keyDown(field, { key: 'Enter' })
  await waitFor(() => expect(send).toHaveBeenCalledWith('back', 'Maya comes later', { recipientId: 'Ana' }))

  // Kim is a user of the practice with no line in common, so the notice takes the place of the
  // text field.
  fireEvent.click(screen.getByRole('button', { name: /^Kim/ }))
  await screen.findByText(/no line with Kim/)
  expect(screen.queryByRole('textbox')).toBeNull()

  // She has left the practice.
  fireEvent.click(screen.getByRole('button', { name: /^ruth/ }))
  await screen.findByText(/no line with ruth/)
  expect(screen.queryByRole('textbox')).toBeNull()

  // She is back, and writes at once.
  names.push('ruth')
  onLine.front?.push('ruth')
  // The arrays are changed before the signal goes out, since the signal is what makes the page ask
  // again.
  act(() => kivo.push('signal', 'onEnvelope', { type: 'team-messages', lineId: 'front' }))
  await screen.findByRole('textbox', { name: /ruth/ })
})
