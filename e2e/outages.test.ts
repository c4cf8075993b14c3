/*
 * Interrupts the connection between the app and its service in several ways, and checks that
 * nothing is lost, sent twice or passed over in silence. The router refuses requests or holds
 * their answers, while the signal, which brings news of changes, can be dropped separately. Tests
 * without screens call the app's functions through run or count rows in its database; the others
 * watch the page. Where records are counted, they are compared with those present at the start.
 */
import { expect, test, vi } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import { buildEmptyForm } from '#shared/formspec/formDefaults.ts'
import { leaveVoicemail } from '#standin/calls/history/callLogs.ts'
import { demoForm } from '#standin/demo/demoForms.ts'
import { inviteFromColleague } from '#standin/demo/secureChatDemo.ts'
import { pdfOf } from '#standin/fax/faxPdfs.ts'
import { addFaxNumber, faxOf, keyVersionOf } from '#standin/fax/faxRecords.ts'
import { addForm, inboxKeysOf } from '#standin/forms/formRecords.ts'
import { playSubmission } from '#standin/forms/playSubmission.ts'
import { assignments } from '#standin/forms/sends.ts'
import { sentTexts, textFromClient } from '#standin/messages.ts'
import { playSecureChat } from '#standin/messages/secureClient.ts'
import { refusing } from '#standin/router.ts'
import { createTeamChannel, postTeamMessage, teamRecords } from '#standin/teamChat.ts'
import { endSessions } from '#standin/world.ts'

import { atTheDesk } from './support/atTheDesk.ts'
import { PASSWORD } from './support/portal.ts'
import { rowsOf } from './support/rowsOf.ts'
import { signIn } from './support/signIn.ts'
import { button, go, newIn, run, soon } from './support/steps.ts'

test('what arrives while the service fails for a moment is fetched without another event', async () => {
  const { service, kivo } = await atTheDesk({ hasScreens: false })
  const { world, router } = service
  await vi.waitUntil(() => keyVersionOf(world, 'willow') && inboxKeysOf(world, 'willow').length > 0, soon)
  const { id: channelId } = createTeamChannel(world, 'willow', {
    name: 'general',
    visibility: 'general',
    created_by: 'kivo:dana',
    members: [],
  })
  const client = playSecureChat(world, inviteFromColleague(world, '+15035550142'))
  const tables = ['messages', 'team_chat_messages', 'forms_submissions', 'secure_chat_messages']
  // The number of rows in each of the app's own tables, in the order of the names above.
  const stored = () => tables.map((table) => rowsOf(kivo, table))
  const before = stored()
  const { form_id } = demoForm(world, 'new-client-intake')

  // Each of the four feeds refuses two requests. The news of a record can thus lead to a failed
  // fetch and a failed repeat, and the app must try once more unprompted.
  for (const route of ['/lines/:id/envelopes', '/team/feed', '/envelopes/inbox', '/secure-chat/sessions/:id/key'])
    router.fail(`GET ${route}`, refusing(503, 'UNAVAILABLE'), 2)
  textFromClient(world, 'willow-front', { from: '+15035550142', body: 'Are you in?' })
  postTeamMessage(world, 'willow', { id: 'kivo:sam', name: 'Sam Okafor' }, { channelId }, { body: 'Anybody in?' })
  playSubmission(world, form_id, { story: 'It began in May' })
  client.write('It is about my dosage')

  // Exactly one more row per table: fewer would be a loss, more a duplicate. The long timeout
  // leaves room for the app's own repeats.
  await vi.waitFor(() => expect(stored()).toEqual(before.map((rows) => rows + 1)), {
    timeout: 60_000,
    interval: 200,
  })
})

test('what is sent again after Kivo was killed while sending it goes out once', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  const { world, router } = service
  await vi.waitUntil(() => keyVersionOf(world, 'willow'), soon)
  const { id: faxNumberId } = addFaxNumber(world, 'willow', '+15035550109', 'Main fax')
  const form_spec = { ...buildEmptyForm().spec, elements: [buildElement('text')] }
  const { form_id: id } = addForm(world, 'willow', { name: 'About you', form_spec })
  const fax = { faxNumberId, to: '+15035550177', cover: null }
  // The calls below are source text that runs in the page, so the PDF is written out as a list of
  // its byte values.
  const pdf = `new Blob([new Uint8Array([${(await pdfOf([['Hi']])).join()}])])`
  const client = { name: 'Maya Chen', email: 'maya@example.com', phone: '', dueDate: '2099-01-05' }
  // Kept as text, so that the very same calls can be made again after the restart.
  const calls = [
    `teamChat.send('dm:kivo:dana|kivo:sam', { body: 'On my way', mentions: [], files: [], cards: [] })`,
    `fax.send({ ...${JSON.stringify(fax)}, pdf: ${pdf} })`,
    `formsSent.send(${JSON.stringify({ what: { kind: 'form', id }, ...client })})`,
  ]
  const lists = [() => teamRecords(world).messages, () => faxOf(world, 'willow').faxes, () => assignments(world)]
  const added = lists.map((list) => newIn<unknown>(list))
  const arrived = () => added.map((list) => list().length)

  const routes = ['POST /team/messages', 'POST /faxes', 'POST /intake-assignments']
  // Holds back the answers but not the work: the records still arrive in the world. Each function
  // returned lets one answer go.
  const answers = routes.map((route) => router.hold(route))
  // Not awaited, since no call can finish while its answer is held. The kill may make them fail,
  // and the catch keeps that from ending the test.
  for (const call of calls) void run(page, call).catch(() => {})
  // The kill must come after all three have arrived, or a later repeat would simply be the first
  // delivery.
  await vi.waitFor(() => expect(arrived()).toEqual([1, 1, 1]), soon)
  await kivo.killApplication()
  // Released after the kill, so the app that asked never learns that its sends succeeded.
  for (const answer of answers) answer()

  await kivo.startAgain()
  const next = await kivo.screen()
  await run(next, `lineKeys.initialize('${PASSWORD}')`)
  const again = await Promise.all(calls.map((call) => run(next, call)))
  expect(again).toMatchObject([{ body: 'On my way' }, { ok: true }, { ok: true }])
  // Still one of each: the repeats succeeded without adding a second record.
  expect(arrived()).toEqual([1, 1, 1])
})

test('a text that was written after the session had ended goes out at the next sign-in', async () => {
  const { service, kivo, page } = await atTheDesk({ hasScreens: false })
  const { world } = service
  const added = newIn(() => sentTexts(world))
  // The condition holds for every session, so the app has none left when the text is written.
  endSessions(world, () => true, 'AUTH_EXPIRED')
  // The call succeeds without a session, though nothing has reached the service yet; the text has
  // to outlast the wait for the sign-in.
  await run(page, `messages.send('willow-front', '+15035550142', 'I’ll call you at five')`)
  expect(added()).toEqual([])
  await signIn(kivo)
  await vi.waitFor(() => expect(added()).toHaveLength(1), soon)
})

test('while the feeds alone can’t be read, no page looks as if nobody had written', async () => {
  const { service, page } = await atTheDesk()
  const mayBeMissing = page.getByText('Someone who is waiting may be missing from this list.')
  const outOfDate = page.getByText('What you see may be out of date.')
  await go(page, '/dashboard')
  // Only this route fails. The rest of the service still answers, so the app can't take itself to
  // be simply offline.
  service.router.fail('GET /lines/:id/envelopes', refusing(500, 'INTERNAL'), Infinity)
  textFromClient(service.world, 'willow-front', { from: '+15035550142', body: 'Is anybody there?' })
  await mayBeMissing.waitFor(soon)
  for (const path of ['/calls', '/messages']) {
    await go(page, path)
    await outOfDate.waitFor(soon)
  }
  service.router.heal()
  // Each round clicks if the button is there and then looks for the notice. Without the short
  // timeout, a click could wait long for a button that has already gone.
  await vi.waitFor(async () => {
    // Kivo also tries by itself, and takes the button away as soon as that succeeds.
    await button(page, 'Try again')
      .click({ timeout: 500 })
      .catch(() => {})
    expect(await outOfDate.count()).toBe(0)
  }, soon)
  await page.getByText('Is anybody there?').first().waitFor(soon)
})

test('the screens hear of a voicemail of the minutes without a connection once they can read it', async () => {
  const { service, page } = await atTheDesk()
  const { router, signal, world } = service
  const caller = '+15415550139'
  // Listens within the page. told keeps the type of each message; readable keeps the number of the
  // voicemail listed first at the moment a "calls" message comes, so news that comes too early
  // adds no new caller.
  await page.evaluate(`{
    window.told = []
    window.readable = []
    kivo.signal.onEnvelope(async ({ type }) => {
      told.push(type)
      if (type === 'calls') readable.push(...(await kivo.voicemails.listAll({ limit: 1 })).map((one) => one.from_number))
    })
  }`)
  // A placeholder for the type's sake: the promise below puts its resolve function here at once.
  let answerFeeds = () => {}
  const until = new Promise<void>((resolve) => (answerFeeds = resolve))
  router.fail('GET /lines/:id/envelopes', { kind: 'held', until, answer: undefined }, Infinity)
  signal.drop()
  leaveVoicemail(world, 'willow-front', { phone: caller })
  // Shows that messages reach the screens while the line's feed is still held, and so before the
  // voicemail can be read.
  await vi.waitFor(async () => expect(await page.evaluate('told')).toContain('forms'), soon)
  answerFeeds()
  // Needs a "calls" message that comes after the voicemail has become readable; an earlier one
  // alone wouldn't do.
  await vi.waitFor(async () => expect(await page.evaluate('readable')).toContain(caller), soon)
})
