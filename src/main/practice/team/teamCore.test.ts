/*
 * Drives createTeam with one scripted answer for each route and checks what callers get back from
 * lists, removals, cancelled invites and address readings. The signed-in person is 'me', and the
 * key replacement is a spy, so a test can count how often a removal asked for new keys.
 */
import { expect, test, vi } from 'vitest'

import { AnswerLostError, NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createTeam } from './teamCore.ts'

/**
 * Each call makes a new request and a new spy, so counts don't carry over from one case to the
 * next.
 */
function teamWith(routes: Parameters<typeof createTestRequest>[0]) {
  const { request, seen } = createTestRequest(routes)
  const replaceKeys = vi.fn<() => Promise<void>>(async () => {})
  return { seen, replaceKeys, ...createTeam({ request, mySub: async () => 'me', replaceKeys, warn() {} }) }
}

test('members and invites are read leniently, and settled invites are left out', async () => {
  const { members, invites } = teamWith({
    'GET /practice/users': gives({ users: [{ user_id: 'me', role: 'OWNER' }, { email: 'a@b.c' }, { user_id: 'b' }] }),
    'GET /practice/invites': gives({
      invites: [
        { invite_id: '1', status: 'accepted' },
        { invite_id: '2', status: 'failed_acceptance', email: 'old@example.com', role: 'Billing' },
      ],
    }),
  })
  // Three users go in and two come out, because the entry without a user_id is dropped. 'OWNER'
  // reads as 'owner', and a missing role as 'member'.
  expect(await members()).toMatchObject([
    { user_id: 'me', role: 'owner', me: true },
    { user_id: 'b', role: 'member', me: false },
  ])
  // A failed acceptance still leaves the invite open, so it stays. Its address comes from email,
  // as invited_email is missing.
  expect(await invites()).toMatchObject([{ invite_id: '2', email: 'old@example.com', role: 'billing', line_ids: [] }])
})

/**
 * The default for the removal cases: 'sam' is still on the team, so a lost answer can't pass for a
 * removal.
 */
const stillHere = gives({ users: [{ user_id: 'sam' }] })

// In each case, answer is what the DELETE gets and users is what a later look at the team finds.
// Keys are replaced once when the removal counts as done, and not at all otherwise.
test.each([
  { why: 'done', answer: gives({}), gives: { ok: true }, replaced: 1 },
  {
    why: 'done, although nobody heard of it',
    answer: new AnswerLostError('reset'),
    users: gives({ users: [] }),
    gives: { ok: true },
    replaced: 1,
  },
  {
    why: 'done before, by an attempt of unknown outcome or a colleague',
    answer: refuses(404, 'MEMBER_NOT_FOUND'),
    users: gives({ users: [] }),
    gives: { ok: true },
    replaced: 1,
  },
  { why: 'unknown', answer: new AnswerLostError('reset'), gives: 'UNKNOWN' },
  { why: 'offline', answer: new NotSentError('offline'), gives: { ok: false, code: 'offline' } },
  {
    why: 'back to a step of the hand-over',
    answer: refuses(409, 'HANDOVER_PENDING'),
    gives: { ok: false, code: 'HANDOVER_PENDING' },
  },
  {
    why: 'refused for another reason',
    answer: refuses(409, 'LAST_OWNER'),
    gives: expect.stringContaining('LAST_OWNER'),
  },
])('removing a member: $why', async ({ answer, users = stillHere, gives: expected, replaced = 0 }) => {
  const team = teamWith({ 'DELETE /practice/members/sam': answer, 'GET /practice/users': users })
  // A rejection becomes its message, so returned results and thrown errors fit in one table.
  const result = await team.removeMember('sam', false).catch((error: Error) => error.message)
  expect([result, team.replaceKeys.mock.calls.length]).toEqual([expected, replaced])
})

// The revoke request gets a 404 both times, and the invite list decides. A revoked invite is what
// the caller wanted, so the call resolves; an accepted one gave somebody access, so it rejects.
test.each([
  { status: 'accepted', gives: expect.stringContaining('remove them from the team') },
  { status: 'revoked', gives: undefined },
])('cancelling an invite that was $status meanwhile', async ({ status, gives: expected }) => {
  const { cancelInvite } = teamWith({
    'POST /practice/invites/revoke': refuses(404, 'INVITE_NOT_FOUND'),
    'GET /practice/invites': gives({ invites: [{ invite_id: '1', status }] }),
  })
  expect(await cancelInvite('1').catch((error: Error) => error.message)).toEqual(expected)
})

test('an unreadable list of addresses isn’t an empty one, unless the practice has no e-mail', async () => {
  const stateFor = async (answer: Parameters<typeof createTestRequest>[0][string]) =>
    (await teamWith({ 'GET /practice/members/sam/personal-addresses': answer }).personalAddresses('sam')).state
  // Only the 404 reads as an empty list. A failing service and a request that was never sent keep
  // states of their own.
  expect([
    await stateFor(refuses(404, 'NOT_FOUND')),
    await stateFor(refuses(500, 'DOWN')),
    await stateFor(new NotSentError('offline')),
  ]).toEqual(['ok', 'error', 'offline'])
})
