/*
 * Runs the payments core against a test practice's contact store and a table of scripted service
 * answers. `office` builds a new setup for each test. A test changes entries of `routes` to alter
 * what the service answers, acts through `core`, and then compares the requests in `sent()` and
 * the contact in `stored()`. Reading `sent()` also empties the recording, so a test calls it once
 * beforehand to leave out the requests of its preparation.
 */
import { expect, test } from 'vitest'

import { newPayload } from '#main/contacts/contactPayload.ts'
import { createTestPractice } from '#main/contacts/testPractice.ts'
import { NotSentError } from '#main/core/api/httpRequest.ts'
import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'

import { createContactPaymentsCore } from './contactPaymentsCore.ts'

const PHONES = ['+15125550143', '+15125550187']
const EMAIL = 'ana@example.com'
const PREFS = 'PUT /contacts/channel-prefs'
const FEES_OFF = 'PUT /payments/fee-exemptions'

async function office() {
  const people = createTestPractice().computer()
  await people.sync()
  const { person_id: id } = await people.create(newPayload({ phones: PHONES, emails: [EMAIL] }))
  // Tests replace or add entries in this same object later, so it must be handed on as it is and
  // not as a copy.
  const routes: Parameters<typeof createTestRequest>[0] = {
    [PREFS]: gives({}),
    [FEES_OFF]: gives({}),
    'DELETE /payments/fee-exemptions': gives({}),
  }
  const { request, seen } = createTestRequest(routes)
  // Months count from 0, so this is noon on 10 June 2026 in local time. The opt-out test depends
  // on that day.
  const now = () => new Date(2026, 5, 10, 12).getTime()
  const core = createContactPaymentsCore({ request, people, sub: async () => 'kivo:dana', log: () => {}, now })
  return { core, people, id, routes, sent: () => seen.splice(0), stored: () => people.get(id) }
}

test('a preference and a fee exemption go to the service for every number and address, and can be taken back', async () => {
  const { core, id, sent, stored } = await office()
  await core.setChannelPref(id, 'no_texts')
  await core.setMissedVisitFees(id, false)
  const flags = { no_texts: true, no_email: false, secure_only: false }
  // Numbers go before addresses, with one preference body for each. Fee bodies pair them by
  // position instead, so two numbers and one address give two bodies, the second without an email.
  expect(sent().map(({ body }) => body)).toEqual([
    { phone: PHONES[0], ...flags },
    { phone: PHONES[1], ...flags },
    { email: EMAIL, ...flags },
    { phone: PHONES[0], email: EMAIL },
    { phone: PHONES[1] },
  ])
  const stamp = { set_by_sub: 'kivo:dana' }
  expect(await stored()).toMatchObject({ channel_pref: { value: 'no_texts', ...stamp }, missed_visit_fees_off: stamp })

  await core.setChannelPref(id, 'none')
  await core.setMissedVisitFees(id, true)
  const takenBack = sent()
  expect(takenBack[0]?.body).toEqual({ phone: PHONES[0], ...flags, no_texts: false })
  expect(takenBack.at(-1)?.path).toBe('DELETE /payments/fee-exemptions')
  // Searching the serialized contact shows that the keys themselves are gone; a key left with null
  // would still match.
  expect(JSON.stringify(await stored())).not.toMatch(/channel_pref|fees_off/)
})

test('what a client asked for at a phone that her family shares outlasts a change of another’s wish', async () => {
  const { core, people, id, sent } = await office()
  const lena = await people.create(newPayload({ first_name: 'Lena', emails: ['lena@example.com'] }))
  await people.update(lena.person_id, (person) => ({ ...person, phones: PHONES.slice(0, 1) }))
  await core.setChannelPref(lena.person_id, 'no_texts')
  await core.setMissedVisitFees(lena.person_id, false)
  await core.setMissedVisitFees(id, false)
  // Drops the five kinds of preparation above from the recording, so that only the requests of
  // taking back are compared.
  sent()
  await core.setChannelPref(id, 'none')
  await core.setMissedVisitFees(id, true)
  // Lena still wants no texts at the first number, so its flag stays true. Her exemption also
  // takes that number out of the fee request, which moves the second number up to be paired with
  // the address.
  expect(sent().map(({ body }) => body)).toMatchObject([
    { phone: PHONES[0], no_texts: true },
    { phone: PHONES[1], no_texts: false },
    { email: EMAIL, no_texts: false },
    { phone: PHONES[1], email: EMAIL },
  ])
})

test.each([
  { answer: refuses(503), code: 'UNAVAILABLE' },
  { answer: refuses(429), code: 'RATE_LIMITED' },
  { answer: refuses(403), code: 'NOT_ALLOWED' },
  { answer: new NotSentError('offline'), code: 'OFFLINE' },
])('the contact never shows a preference that the service refused: $code', async ({ answer, code }) => {
  const { core, id, routes, stored } = await office()
  routes[PREFS] = answer
  // The first body already fails, so `enforce` returns the code without sealing anything.
  expect(await core.setChannelPref(id, 'no_texts')).toEqual({ error: { code } })
  expect(await stored()).not.toHaveProperty('channel_pref')
})

test('a setting that reaches only some numbers is put back there, and a number that a colleague adds gets it too', async () => {
  const { core, people, id, routes, sent, stored } = await office()
  let calls = 0
  // Only the second request fails. One body was accepted by then, so one is put back, and the
  // address is never sent. The code stays UNAVAILABLE because putting back worked.
  routes[PREFS] = () => ((calls += 1) === 2 ? refuses(503) : gives({}))
  expect(await core.setChannelPref(id, 'no_texts')).toEqual({ error: { code: 'UNAVAILABLE' } })
  expect(sent().map(({ body }) => body)).toMatchObject([
    ...PHONES.map((phone) => ({ phone, no_texts: true })),
    { phone: PHONES[0], no_texts: false },
  ])
  expect(await stored()).not.toHaveProperty('channel_pref')

  const added = '+15125550199'
  // Adds the number while the first request is being answered, after the targets were fixed. The
  // handler runs again for later bodies, hence the check for a number that is already there.
  routes[PREFS] = async () => {
    await people.update(id, (ana) => (ana.phones.includes(added) ? null : { ...ana, phones: [...ana.phones, added] }))
    return gives({})
  }
  expect(await core.setChannelPref(id, 'no_texts')).toMatchObject({ ok: true, contact: { phones: [...PHONES, added] } })
  expect(sent().at(-1)?.body).toMatchObject({ phone: added, no_texts: true })
})

test('sending again delivers "No texts" even while fee exemptions are down', async () => {
  const { core, id, routes, sent } = await office()
  await core.setChannelPref(id, 'no_texts')
  await core.setMissedVisitFees(id, false)
  sent()
  routes[FEES_OFF] = refuses(503, 'FEE_EXEMPTION_UNAVAILABLE')
  // The fee failure is what gets reported, although the preference was delivered after it.
  expect(await core.resend(id)).toEqual({ error: { code: 'UNAVAILABLE' } })
  expect(sent()).toContainEqual({ path: PREFS, body: { phone: PHONES[1], no_texts: true } })
})

test('payer and language are checked, and each half of the language record keeps the other', async () => {
  const { core, id, stored } = await office()
  // In turn: a payer whose phone is not accepted, a day that doesn't exist, and the day after the
  // test's today.
  const invalid = await Promise.all([
    core.setPayer(id, { name: 'Ben', relation: 'Parent', phone: '555 0100', email: EMAIL }),
    core.setLanguageOptOut(id, '2026-02-30'),
    core.setLanguageOptOut(id, '2026-06-11'),
  ])
  expect(invalid).toEqual(invalid.map(() => ({ error: { code: 'INVALID' } })))

  await core.setPayer(id, { name: 'Ben', relation: 'Parent', phone: PHONES[0] })
  // The new phone differs from the first payer's, so the first one moves to `former_payer_phones`.
  await core.setPayer(id, { name: ' Ben  Ruiz ', relation: 'Parent', phone: '+47 22 12 34 56' })
  await core.setLanguageOptOut(id, '2026-06-10')
  await core.setLanguage(id, { preferredLanguage: null, needsCommunicationAids: false })
  expect(await stored()).toMatchObject({
    usually_paid_by: { name: 'Ben Ruiz', phone: '+4722123456' },
    former_payer_phones: PHONES.slice(0, 1),
    language_access: { notices_opt_out_at: '2026-06-10', notices_opt_out_by_sub: 'kivo:dana' },
  })
  // The language half is already at its defaults, so clearing the opt-out leaves nothing worth
  // keeping and the whole record goes.
  await core.setLanguageOptOut(id, null)
  expect(await stored()).not.toHaveProperty('language_access')
})

// The policy may come nested or as the body itself, and a held policy counts as off even when
// enabled.
test.each([
  { body: { policy: { enabled: true, held: true } }, on: false },
  { body: { enabled: true }, on: true },
])('the missed-visit policy $body is on: $on', async ({ body, on }) => {
  const { core, routes } = await office()
  routes['GET /payments/missed-visit-policy'] = gives(body)
  expect(await core.context()).toEqual({ needs1557: null, missedVisitPolicyOn: on })
})
