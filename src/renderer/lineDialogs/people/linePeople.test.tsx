/*
 * Checks the dialogs about a line's people and phone by clicking through them against a bridge set
 * up with `playKivo`, plus two wording and matching helpers called directly. The member tests
 * share `show`, which fixes who is looking and who has a device, and vary only the line's list and
 * the calls they watch. The linking tests render `DeviceLinking` with their own bridge, whose
 * answers may change midway.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'

import { FAILURE_COPY } from '#renderer/data/reading/failure.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import type { SessionContext } from '#shared/account/session.ts'
import type { ForwardingRule } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { KivoThemeProvider } from '#ui/theme/KivoThemeProvider.tsx'

import { DeviceLinking } from './DeviceLinking.tsx'
import { LineMembersModal } from './LineMembersModal.tsx'
import { asksForLine, requesterText } from './linkWords.ts'

// Undoes stubbed globals, so that nothing set up for one test reaches the next.
afterEach(() => void vi.unstubAllGlobals())

/**
 * Sam's address has a capital here but not in the lists below, so he is matched only if case is
 * ignored.
 */
const users = [
  { user_id: 'd', name: 'Dana Reyes', email: 'dana@example.com', role: 'owner' },
  { user_id: 's', name: 'Sam Okafor', email: 'Sam@example.com', role: 'admin' },
]

/**
 * Dana is the one looking, as the session has her email. The only active device link is that of
 * `s`, so Sam alone has a device, on which the warnings below depend.
 */
function show(members: { user_id: string; role?: string }[], lines: Partial<typeof window.kivo.lines> = {}) {
  const line: ServerLine = { id: 'a', display_name: 'Front desk', telnyx_number: '+15035550110', members }
  playKivo({
    lines,
    users: { list: async () => users },
    lineControls: { all: async () => [line] },
    auth: { getSession: async () => ({ user_email: 'dana@example.com' }) as SessionContext },
    deviceLinks: { list: async () => [{ sub: 's', status: 'active' }] as never },
  })
  render(
    <KivoThemeProvider>
      <LineMembersModal line={line} onClose={() => {}} onChanged={() => {}} />
    </KivoThemeProvider>,
  )
}

// Sam is listed twice, by email and by id, and has to count as one person who could take over.
test('the owner stays on the line while nobody could take it over', async () => {
  const removeMember = vi.fn<typeof window.kivo.lines.removeMember>()
  // Refuses the new owner, which is the first step when an owner leaves.
  const addMember = vi
    .fn<typeof window.kivo.lines.addMember>()
    .mockRejectedValue(new Error('line_add_member_failed:403'))
  show([{ user_id: 'd', role: 'owner' }, { user_id: 'sam@example.com' }, { user_id: 's' }], { addMember, removeMember })
  fireEvent.click(await screen.findByRole('button', { name: 'More actions for Dana Reyes' }))
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Leave this line' }))
  await screen.findByText(/Clients who wait for an answer on this line leave your Today/)
  fireEvent.click(screen.getByRole('button', { name: 'Leave it' }))
  await screen.findByText('Failed to leave line')
  // Ownership is offered once, to Sam under the first of his two entries. As that failed, Dana
  // must not be removed, or the line would be left without an owner.
  expect(addMember.mock.calls).toEqual([['a', 'sam@example.com', 'owner']])
  expect(removeMember).not.toHaveBeenCalled()
})

test('whoever takes the only one with a line’s key off it is warned, also where the line lists them by email', async () => {
  const removeMember = vi.fn<typeof window.kivo.lines.removeMember>()
  // The line knows Sam by email, but his device names him `s`. The warning appears only if the one
  // is resolved to the other.
  show([{ user_id: 'd', role: 'owner' }, { user_id: 'sam@example.com' }], { removeMember })
  fireEvent.click(await screen.findByRole('button', { name: 'Remove Sam Okafor' }))
  await screen.findByText(/^Without Sam, nobody can open the texts and voicemails that came in on this line/)
  // Declining leaves Sam on the line, so the switch can then be tried on the same people. It has
  // to give the same warning, worded for several.
  fireEvent.click(screen.getByRole('button', { name: 'Keep Sam' }))
  fireEvent.click(screen.getByRole('switch', { name: 'Shared line' }))
  await screen.findByText(/^Without the others, nobody can open the texts/)
  expect(removeMember).not.toHaveBeenCalled()
})

test('a line without an owner can’t be restricted to one', async () => {
  // Neither entry has a role, so both count as members. Dana's role of owner in the practice
  // doesn't make her the owner of the line.
  show([{ user_id: 'd' }, { user_id: 's' }])
  const shared = await screen.findByRole<HTMLButtonElement>('switch', { name: 'Shared line' })
  // Both matter: the switch shows the line as shared, and can't be turned off.
  expect([shared.disabled, shared.getAttribute('aria-checked')]).toEqual([true, 'true'])
  screen.getByText(/Nobody owns this line/)
})

/**
 * The common part of a request; the tests add the device's name and platform. It names no lines,
 * so it counts as asking for any line.
 */
const request = {
  request_id: 'r',
  scope_type: 'line',
  requester_sub: 's',
  requester_name: 'Sam Okafor',
  device_id: 'x',
  device_public_key_b64: '',
  verification_code: '123456',
}

test('once a phone shows as linked, nothing says that Kivo can’t tell', async () => {
  // Flipped by `approve`, after which both lists answer differently, as they would once the link
  // exists.
  let isLinked = false
  const phone = { link_id: 'l', status: 'active', platform: 'ios', device_name: 'iPhone', sub: 'Sam' } as never
  playKivo({
    deviceLinks: {
      listPending: async () => (isLinked ? [] : [{ ...request, platform: 'ios', device_name: 'iPhone' }]),
      list: async () => (isLinked ? [phone] : []),
      linesForRequester: async () => [],
      // The link is made and the call fails all the same, so the outcome can be learned only by
      // reading the lists again.
      async approve() {
        isLinked = true
        throw new Error('kivo_api_error|link_approve_failed|0|UNKNOWN|')
      },
    },
  })
  render(
    <KivoThemeProvider>
      <DeviceLinking lineId="a" lineLabel="Front desk" canRotate={false} />
    </KivoThemeProvider>,
  )
  fireEvent.click(await screen.findByRole('button', { name: 'Link' }))
  await screen.findByText(/gets Front desk$/)
  // Looked up only after the linked phone has appeared; earlier, the absence of the message would
  // prove nothing.
  expect(screen.queryByText(FAILURE_COPY.unknown)).toBeNull()
})

/**
 * Rings from 09:00 to 17:00 on Mondays and goes to voicemail otherwise. One such slot is enough
 * for the page to say that calls ring.
 */
const ringsOnMondays: ForwardingRule = {
  default_mode: 'voicemail',
  schedule: [{ days: ['mon'], start_time: '09:00', end_time: '17:00', mode: 'ring' }],
}
// The second case keeps the Monday slot but rings only desktops. In the third, `default_mode` is
// "ring", yet with practice hours the open and closed modes count, and neither rings.
test.each<{ why: string; forwarding_rule: ForwardingRule; text: RegExp }>([
  { why: 'on Mondays', forwarding_rule: ringsOnMondays, text: /^Calls and texts ring there/ },
  {
    why: 'only on computers',
    forwarding_rule: { ...ringsOnMondays, ring_targets: 'desktop' },
    text: /^Calls don’t ring there/,
  },
  {
    why: 'never during practice hours or after them',
    forwarding_rule: { default_mode: 'ring', hours: 'practice', open_mode: 'ai', closed_mode: 'voicemail' },
    text: /^Calls don’t ring there/,
  },
])('a linked phone’s page says whether calls ring there: $why', async ({ forwarding_rule, text }) => {
  const phone = { link_id: 'l', status: 'active', platform: 'ios', device_name: 'iPhone', sub: 'Sam' } as never
  playKivo({
    deviceLinks: { listPending: async () => [], list: async () => [phone] },
    lineControls: { all: async () => [{ id: 'a', display_name: '', telnyx_number: '', forwarding_rule }] },
  })
  render(
    <KivoThemeProvider>
      <DeviceLinking lineId="a" lineLabel="Front desk" canRotate={false} />
    </KivoThemeProvider>,
  )
  expect(await screen.findByText(text)).toBeTruthy()
})

// "Pixel 9" has neither an apostrophe nor "Sam" in it, so the owner goes in front. "Dana’s iPhone"
// has an apostrophe, so Sam follows in brackets rather than as a second possessive. Without a
// name, the word for the platform stands in.
test.each([
  { device_name: 'Pixel 9', text: 'Sam Okafor’s Pixel 9' },
  { device_name: 'Dana’s iPhone', text: 'Dana’s iPhone (Sam Okafor)' },
  { device_name: null, platform: 'ios', text: 'Sam Okafor’s iPhone' },
])('a device says whose it is, whatever it is called: $text', ({ text, ...device }) =>
  expect(requesterText({ ...request, ...device })).toBe(text),
)

// For line `a`: no list means any line, `['a', 'b']` includes it and `['b']` doesn't. The practice
// request lists no lines either, but is turned down by its scope type before the list counts.
test.each([
  { why: 'for any line', of: {}, shown: true },
  { why: 'for this line', of: { scopes_requested: ['a', 'b'] }, shown: true },
  { why: 'for another line', of: { scopes_requested: ['b'] }, shown: false },
  { why: 'for the practice’s key', of: { scope_type: 'practice' }, shown: false },
])('a request $why', ({ of, shown }) => expect(asksForLine({ ...request, ...of }, 'a')).toBe(shown))
