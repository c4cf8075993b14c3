/*
 * Runs inviteToPractice against scripted answers, first a lost one and then a refusal.
 */
import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, refuses } from '#main/core/api/testRequest.ts'

import { createPracticeInvites } from './practiceInvitesCore.ts'

test('an invite names its role and lines, and is never repeated; a refusal speaks for itself', async () => {
  const routes: Parameters<typeof createTestRequest>[0] = {
    'POST /practice/invites': new AnswerLostError('ECONNRESET'),
  }
  const { request, seen } = createTestRequest(routes)
  const invites = createPracticeInvites({ request, requireSession: async () => ({}), info() {} })
  await expect(invites.inviteToPractice(' Bo@Example.com ', null, ['', 'a'])).rejects.toThrow('|UNKNOWN|')
  // A single entry shows that the lost request wasn't sent again. The missing role went out as
  // 'clinician', and the empty line id was dropped.
  expect(seen.map(({ body }) => body)).toEqual([{ email: 'bo@example.com', role: 'clinician', line_ids: ['a'] }])
  // Changing the routes object in place gives the same invites instance a different answer.
  routes['POST /practice/invites'] = refuses(409, 'TAKEN', 'Already here')
  await expect(invites.inviteToPractice('bo@example.com')).rejects.toThrow('Already here')
})
