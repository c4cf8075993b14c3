import { expect, test } from 'vitest'

import { AnswerLostError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createPracticeInvites } from './practiceInvitesCore.ts'

test('an invite that went out without an answer counts as sent', async () => {
  const routes: Parameters<typeof createTestRequest>[0] = {
    'POST /practice/invites': new AnswerLostError('ECONNRESET'),
    'GET /invites?status=OPEN': gives({ invites: [{ id: 'i', intended_email: 'bo@example.com' }] }),
  }
  const { request, seen } = createTestRequest(routes)
  const invites = createPracticeInvites({ request, requireSession: async () => ({}), info() {} })
  expect(await invites.inviteToPractice(' Bo@Example.com ', null, ['', 'a'])).toEqual({ ok: true })
  expect(seen[0]?.body).toEqual({ email: 'bo@example.com', role: 'clinician', line_ids: ['a'] })
  routes['POST /practice/invites'] = refuses(409, 'TAKEN', 'Already here')
  await expect(invites.inviteToPractice('bo@example.com')).rejects.toThrow('Already here')
})
