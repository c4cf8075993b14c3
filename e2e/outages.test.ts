import { expect, test, vi } from 'vitest'

import { playSecureChat } from '#standin/chats/secureClient.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { inviteFromColleague } from '#standin/demo/secureChatDemo.ts'
import { keyVersionOf } from '#standin/fax/faxRecords.ts'
import { inboxKeysOf } from '#standin/forms/formRecords.ts'
import { playSubmission } from '#standin/forms/playSubmission.ts'
import { textFromClient } from '#standin/messages.ts'
import { refusing } from '#standin/router.ts'
import { createTeamChannel, postTeamMessage } from '#standin/team/teamChat.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { rowsOf } from './support/rowsOf.ts'
import { soon } from './support/steps.ts'

test('what arrives while the service fails for a moment is fetched without another event', async () => {
  const { service, kivo } = await atTheDesk()
  const { world, router } = service
  await vi.waitUntil(() => keyVersionOf(world, 'willow') && inboxKeysOf(world, 'willow').length > 0, soon)
  const { id: channelId } = createTeamChannel(world, 'willow', {
    name: 'general',
    visibility: 'general',
    created_by: 'kivo:dana',
    members: [],
  })
  const client = playSecureChat(world, inviteFromColleague(world, '+15035550142'))
  const { form_id } = demoForm(world, 'new-client-intake')

  for (const route of ['/lines/:id/envelopes', '/team/feed', '/envelopes/inbox', '/secure-chat/sessions/:id/key'])
    router.fail(`GET ${route}`, refusing(503, 'UNAVAILABLE'), 2)
  textFromClient(world, 'willow-front', { from: '+15035550142', body: 'Are you in?' })
  postTeamMessage(world, 'willow', { id: 'kivo:sam', name: 'Sam Okafor' }, { channelId }, { body: 'Anybody in?' })
  playSubmission(world, form_id, { story: 'It began in May' })
  client.write('It is about my dosage')

  const tables = ['messages', 'team_chat_messages', 'forms_submissions', 'secure_chat_messages']
  await vi.waitFor(() => expect(tables.map((table) => rowsOf(kivo, table))).toEqual([1, 1, 1, 1]), {
    timeout: 60_000,
    interval: 200,
  })
})
