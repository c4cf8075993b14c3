/*
 * Runs the list of users and the two-factor reset against canned service answers and a test
 * database, so the fallback goes through the store's real SQL. Each case builds its own users
 * object from the same few rows; just the routes and the packaged flag differ.
 */
import { expect, test } from 'vitest'

import { NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'

import { createUsers } from './usersCore.ts'
import { createUsersStore } from './usersStore.ts'

/**
 * Ana owns two lines and is a member of a third, and Bo is a member of one: four rows, but three
 * distinct pairs of user and role. Bo's message has no sender name, which leaves his name null in
 * the result.
 */
function newUsers(routes: Parameters<typeof createTestRequest>[0], packaged = true) {
  const { getDb } = createTestDatabase()
  getDb().exec(`
    INSERT INTO line_members (line_id, user_id, role, invited_at)
      VALUES ('a', 'ana', 'owner', 1), ('b', 'ana', 'member', 1), ('c', 'ana', 'owner', 1), ('a', 'bo', 'member', 1);
    INSERT INTO team_messages (id, line_id, sender_id, sender_name, body_enc, created_at)
      VALUES ('m', 'a', 'ana', 'Ana', x'00', 1), ('n', 'a', 'bo', NULL, x'00', 1);`)
  return createUsers({
    request: createTestRequest(routes).request,
    requireSession: async () => ({}),
    store: createUsersStore(getDb),
    packaged: () => packaged,
    warn: () => {},
  })
}

test('the service’s list is passed on, also people without an email; without one, the lines’ members are used', async () => {
  const cy = { user_id: 'cy', email: 'cy@example.com', role: 'admin', title: 'MD' }
  const users = [cy, { user_id: 'di', email: null, role: 'member' }]
  expect(await newUsers({ 'GET /practice/users': gives({ users }) }).list()).toEqual([
    cy,
    { user_id: 'di', email: '', role: 'member' },
  ])

  // An answer that is done but has no users array also leads to the store.
  const standIns = await newUsers({ 'GET /practice/users': gives({}) }).list()
  expect(standIns).toHaveLength(3)
  expect(standIns).toContainEqual({ user_id: 'ana', email: 'ana', name: 'Ana', role: 'member' })
  expect(standIns).toContainEqual({ user_id: 'bo', email: 'bo', name: null, role: 'member' })

  // With nothing sent, a packaged app throws, while an unpackaged one shows the three local
  // entries.
  const offline = { 'GET /practice/users': new NotSentError('ENOTFOUND') }
  await expect(newUsers(offline).list()).rejects.toThrow('users_list_failed')
  expect(await newUsers(offline, false).list()).toHaveLength(3)
})

test('a refused reset says why', async () => {
  const path = 'POST /practice/members/cy/reset-mfa'
  await expect(newUsers({ [path]: refuses(403, 'X', 'Only owners') }).resetMfa('cy')).rejects.toThrow('Only owners')
  // A refusal without a message falls back to a text built from the status.
  await expect(newUsers({ [path]: refuses(500) }).resetMfa('cy')).rejects.toThrow('two-factor (HTTP 500)')
  expect(await newUsers({ [path]: gives({}) }).resetMfa('cy')).toEqual({ ok: true, sessions_revoked: 0 })
})
