/*
 * Runs the contacts API against a test practice in which two computers share one set of contacts,
 * and checks what edits, merges, shared phones and deletions leave behind. Most tests start with
 * `office()`, which gives the API a fixed clock, a key state that can be switched and a stub for
 * the requests that follow an edit. They then change contacts through the API, or directly in the
 * store where a situation can't be reached otherwise, and read back names, past owners and wishes.
 * The tests of fax moving and of reconciling use stubs of their own instead.
 */
import { expect, test } from 'vitest'

import { createTestRequest, gives, refuses } from '#main/core/api/testRequest.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { leaverOf, ownersNameAt, phoneNowOf, wasTheirsOf, type ClientName } from '#shared/clients/phoneOwners.ts'
import { recordOf } from '#shared/values/read.ts'

import { createContactLookups } from './contactLookupsCore.ts'
import { applyPatch, newPayload } from './contactPayload.ts'
import { createMoveFaxes } from './moveFaxes.ts'
import { createContactPaymentsCore } from './payments/contactPaymentsCore.ts'
import { createPeopleApi } from './peopleApiCore.ts'
import { createReconcileContacts, type ReconcileContactsDeps } from './reconcileContactsCore.ts'
import { createTestPractice } from './testPractice.ts'

const ANA = '+15125550143'
const BEN = '+15125550187'
const NOW = Date.parse('2026-06-10T12:00:00Z')
const NO_TEXTS = { channel_pref: { value: 'no_texts', set_by_sub: 'kivo:dana', set_at: '2026-01-01T00:00:00Z' } }

/**
 * Only `people` is synced here. A test that uses `colleague` has to sync it first, and that lets a
 * test decide which computer works on an outdated copy.
 */
async function office() {
  const { computer } = createTestPractice()
  const [people, colleague] = [computer(), computer()]
  await people.sync()
  const service = createTestRequest({
    'PUT /contacts/channel-prefs': gives({}),
    'DELETE /payments/fee-exemptions': gives({}),
  })
  // The API reads this variable through a function, so `lock()` takes effect on the very next
  // call. Asking for the key sets it to `ready`, which is how an unanswered state can end.
  let keyState: 'ready' | 'locked' | 'no_key' | 'unanswered' = 'ready'
  const api = createPeopleApi({
    practiceScope: () => true,
    people,
    keyState: () => keyState,
    askForKey: async () => void (keyState = 'ready'),
    mySub: async () => 'kivo:dana',
    afterEdit: createContactPaymentsCore({
      request: service.request,
      people,
      sub: async () => 'kivo:dana',
      log: () => {},
      now: () => NOW,
    }).afterEdit,
    now: () => NOW,
  })
  return { people, colleague, api, service, lock: (state: typeof keyState) => (keyState = state) }
}

// The stub's list of requests is compared as a whole, so the test also proves which edits send
// nothing and that no number is sent twice.
test('a client who wants no texts gets none at a number that an edit or a merge adds', async () => {
  const { people, api, service, lock } = await office()
  const ana = await people.create({ ...newPayload({ first_name: 'Ana', phones: [ANA] }), ...NO_TEXTS })
  const ben = await people.create(newPayload({ phones: [BEN], emails: ['Ben@x.org'] }))
  expect(await api.update(ana.person_id, { notes: 'n' })).toMatchObject({ contact: { notes: 'n' } })
  // An edit of the notes adds no number or address, so the service hears nothing although Ana has
  // a wish.
  expect(service.seen).toEqual([])
  expect(await api.update(ana.person_id, { phones: [ANA, '512 555 0199'] })).not.toHaveProperty('handover_failed')
  expect(await api.merge(ana.person_id, ben.person_id)).not.toHaveProperty('handover_failed')
  expect(service.seen.map((call) => call.body)).toEqual([
    { phone: '+15125550199', no_texts: true },
    { phone: BEN, no_texts: true },
    { email: 'ben@x.org', no_texts: true },
  ])
  // The third number has no entry at all, since a target without a wish is left out and not listed
  // as `none`.
  expect(await api.channelPrefs([BEN, 'ben@x.org', '+15125550111'])).toEqual({
    [BEN]: 'no_texts',
    'ben@x.org': 'no_texts',
  })
  const daughter = await people.create(newPayload({ first_name: 'Dee', emails: ['dee@x.org'] }))
  const wish = { channel_pref: { ...NO_TEXTS.channel_pref, value: 'no_email' } }
  // BEN has belonged to Ana since the merge, so it is added in the store afterwards. Ana's
  // `no_texts` and Dee's `no_email` then meet at one phone, and joined they allow secure messages
  // only.
  await people.update(daughter.person_id, (dee) => ({ ...dee, phones: [BEN], ...wish }))
  expect(await api.channelPrefs([BEN])).toEqual({ [BEN]: 'secure_only' })
  const cleo = await people.create({
    ...newPayload({ phones: ['+15125550111'] }),
    missed_visit_fees_off: { set_by_sub: 'kivo:dana', set_at: '2026-01-01T00:00:00Z' },
  })
  // The merge itself succeeds and returns the contact. The flag only says that a step after it
  // failed, here with a client whose fees for missed visits are off.
  expect(await api.merge(ana.person_id, cleo.person_id)).toMatchObject({ first_name: 'Ana', handover_failed: true })
  // An error is expected here, because an empty answer would read as if nobody had a wish.
  lock('locked')
  await expect(api.channelPrefs([BEN])).rejects.toThrow('Contacts are locked')
})

test('a second client with a phone is added, and says that the phone is shared', async () => {
  const { people, api } = await office()
  const ways = { phones: [ANA], emails: ['family@example.com'] }
  await api.create({ first_name: 'Ana', ...ways })
  // The same input is refused by `create` and accepted by `createSharing` on the next line, so
  // sharing a phone has to be asked for.
  expect(await api.create({ first_name: 'Ben', ...ways })).toMatchObject({ ok: false })
  expect(await api.createSharing({ first_name: 'Ben', ...ways })).toMatchObject({
    ok: true,
    contact: { first_name: 'Ben', ...ways },
    phone: 'shared',
  })
  // A fax may refer a child with a parent's phone.
  expect(await api.createFromFax({ first_name: 'Cleo', phones: [ANA] }, 'fax1', true)).toMatchObject({
    contact: { phones: [ANA], source: { kind: 'fax' } },
  })
  expect((await people.findAllByPhone(ANA)).map(({ first_name }) => first_name)).toEqual(['Ana', 'Ben', 'Cleo'])
})

// Three versions of each list meet: the one the edit began with, the edited one and the
// colleague's. A value that either side removed stays removed, and the colleague's additions go to
// the end.
test('an edit keeps the numbers and tags that a colleague has changed meanwhile', async () => {
  const { people, colleague, api } = await office()
  const { person_id } = await people.create(newPayload({ first_name: 'Ana', phones: [ANA], tags: ['new', 'vip'] }))
  // The colleague needs the contact before changing it. `people` isn't synced after that change,
  // so the edit below starts from the old lists.
  await colleague.sync()
  await colleague.update(person_id, (ana) => ({ ...ana, phones: [ANA, BEN], tags: ['vip', 'couple'] }))
  // The edit swaps ANA for a new number while the colleague added BEN, which gives the new number
  // and then BEN. With the tags, the colleague's removal of `new` holds although the edit still
  // sends it, `evenings` comes from the edit, and `couple` is added last.
  const edit = { phones: ['+15125550199'], tags: ['new', 'vip', 'evenings'] }
  expect(await api.update(person_id, edit)).toMatchObject({
    contact: { phones: ['+15125550199', BEN], tags: ['vip', 'evenings', 'couple'] },
  })
})

test('a number that passes on is still its first client’s for what happened before', async () => {
  const { people, api } = await office()
  const ana = await people.create(newPayload({ first_name: 'Ana', phones: [ANA] }))
  // The clock stands still, so the number leaves Ana exactly at NOW. Times before NOW are hers and
  // times after it are Eve's.
  await api.update(ana.person_id, { phones: [BEN] })
  const eve = await people.create(newPayload({ first_name: 'Eve', phones: [ANA] }))
  const at = (hours: number) => new Date(NOW + hours * 3_600_000).toISOString()
  // The same lookup gives two answers, depending on the moment that is asked about: an hour before
  // the move it finds Ana, an hour after it Eve.
  expect(await people.findByPhone(ANA, at(-1))).toMatchObject({ first_name: 'Ana' })
  expect(await people.findByPhone(ANA, at(1))).toMatchObject({ first_name: 'Eve' })
  const owners = await api.pastOwners()
  expect(ownersNameAt(owners, ANA, NOW - 1, 'Eve')).toBe('Ana')
  // Eve may have booked with it while it was saved under her mother.
  expect(['Ana', 'Eve', 'Ida', null].map((client) => leaverOf(owners, ANA, NOW - 1, client)?.name)).toEqual([
    'Ana',
    undefined,
    'Ana',
    'Ana',
  ])
  // With no client named, an event before the move doesn't count as Eve's. It does when the
  // booking carries her own name.
  expect([null, 'Eve'].map((client) => wasTheirsOf(eve, owners)(ANA, NOW - 1, client))).toEqual([false, true])
  // A new computer reads earlier replies anew.
  const yes = { v: 1, number: ANA, kind: 'recorded_consent', wording_version: 'w1', source: 'yes_reply' } as const
  // A reply from before the move was Ana's, so it must not become Eve's consent. The same reply
  // dated an hour after the move is hers and is saved.
  expect(await people.applyConsent({ ...yes, date: at(-1) })).toBe('unchanged')
  expect(await people.applyConsent({ ...yes, date: at(1) })).toBe('updated')
  // For something from before the move, the way to reach Ana now is BEN. For something after it,
  // ANA itself is right, since Eve has it.
  expect([-1, 1].map((hours) => phoneNowOf(owners, ANA, Date.parse(at(hours))))).toEqual([BEN, ANA])
  // She has it again, beside the new one.
  await api.update(ana.person_id, { phones: [BEN, ANA] })
  // Once Ana has the old number again, earlier events are answered there and no longer at BEN,
  // even though BEN comes first in her list.
  expect(phoneNowOf(await api.pastOwners(), ANA, Date.parse(at(-1)))).toBe(ANA)
})

// The first three cases name the wrong number in `corrected_phone`, one of them while the mother
// has it in Contacts. The last starts with both numbers and drops ANA, with `no_new_phone` set.
test.each([
  { whose: 'a stranger’s' },
  { whose: 'a stranger’s, by a client in Contacts,', isKnown: true },
  { whose: 'their mother’s', mother: { first_name: 'Eve', phones: [ANA] } },
  { whose: 'a former partner’s', isKnown: true, had: [BEN, ANA], edit: { phones: [BEN], no_new_phone: true } },
])('a visit that was booked with $whose number follows the client to the right one', async (then) => {
  const { people, api } = await office()
  if (then.mother) await api.create(then.mother)
  const wrong = then.edit ?? { corrected_phone: ANA }
  const client = { first_name: 'Ana', phones: then.had ?? [BEN] }
  // A known client is created first and corrected by an edit. An unknown one is created with the
  // correction in the same input, so both ways of saving are covered.
  if (then.isKnown) await api.update((await people.create(newPayload(client))).person_id, wrong)
  else await api.create({ ...client, ...wrong })
  const owners = await api.pastOwners()
  expect(leaverOf(owners, ANA, NOW - 1, 'Ana')?.phoneNow).toBe(BEN)
  // Calls and texts don't: somebody else has the phone, and may not be in Contacts.
  expect(phoneNowOf(owners, ANA, NOW - 1)).toBe(ANA)
})

test('what came in just before a number moved to another contact may be from either, and is answered there', async () => {
  const { people, api } = await office()
  // Both contacts begin at the very moment of the move, so neither has a start that would settle
  // whose an earlier message was.
  const began = new Date(NOW).toISOString()
  const tom = await people.create(newPayload({ first_name: 'Tom', phones: [ANA] }, began))
  await api.update(tom.person_id, { phones: [BEN] })
  const sue = await people.create(newPayload({ first_name: 'Sue', phones: [ANA] }, began))
  const owners = await api.pastOwners()
  // One hour before the move is close enough for doubt: both names are given and the answer goes
  // to ANA. At 25 hours before it, only Tom is named and he is reached at BEN. A visit that
  // carries Tom's name is his in both cases.
  const seen = [1, 25].map((hours) => {
    const at = NOW - hours * 3_600_000
    return [ownersNameAt(owners, ANA, at, 'Sue'), phoneNowOf(owners, ANA, at), leaverOf(owners, ANA, at, 'Tom')?.name]
  })
  expect(seen).toEqual([
    ['Sue or Tom', ANA, 'Tom'],
    ['Tom', BEN, 'Tom'],
  ])
  // A visit in Tom's name is his alone, while one that lists both names counts for both contacts.
  const hadVisit = (client: ClientName) => [sue, tom].map((person) => wasTheirsOf(person, owners)(ANA, NOW - 1, client))
  expect([hadVisit('Tom'), hadVisit(['Sue', 'Tom'])]).toEqual([
    [false, true],
    [true, true],
  ])
  // It was a mistake.
  const undoneAt = NOW + 3_600_000
  // The changes go through the store because the API's clock can't move, and the undoing needs a
  // time one hour after the move. Sue gives up the number before Tom gets it back.
  for (const [id, phones] of [
    [sue.person_id, []],
    [tom.person_id, [BEN, ANA]],
  ] as const)
    await people.update(id, (person) => applyPatch(person, { phones: [...phones] }, new Date(undoneAt).toISOString()))
  // Before the move and from the undoing on, only Tom is named. In the hour between, both are,
  // because the number was with Sue then.
  const names = [NOW - 1, NOW + 1, undoneAt].map(async (at) => ownersNameAt(await api.pastOwners(), ANA, at, 'Tom'))
  expect(await Promise.all(names)).toEqual(['Tom', 'Tom or Sue', 'Tom'])
})

test('a deleted client’s history and wishes don’t pass to whoever gets the number next', async () => {
  const { people, api, service } = await office()
  const named = async (first_name: string, phones: string[]) => {
    const made = await api.create({ first_name, phones })
    if (!made.ok) throw new Error('It exists')
    return made.contact
  }
  // Returns when the number's first recorded owner stopped having it, and who is found one
  // millisecond earlier. Without a record both are 0, as `until &&` stops before the lookup.
  // `null` means that the time is on record but belongs to nobody.
  const firstOf = async (phone: string) => {
    const { until = 0 } = (await api.pastOwners()).find((owner) => samePhone(owner.phone, phone)) ?? {}
    return { before: until && (await people.findByPhone(phone, new Date(until - 1).toISOString())), until }
  }
  // Ana passes her number on and is deleted afterwards, Ben is deleted with his.
  const ana = await named('Ana', [ANA])
  await api.update(ana.person_id, { phones: ['+15125550199'] })
  const eve = await named('Eve', [ANA])
  await api.remove(ana.person_id)
  // The end of Ana's time stays on record after her deletion, but no contact is found for it.
  // Otherwise her earlier calls would count as Eve's.
  expect(await firstOf(ANA)).toEqual({ before: null, until: NOW })

  const ben = await people.create({ ...newPayload({ first_name: 'Ben', phones: [BEN] }), ...NO_TEXTS })
  await api.remove(ben.person_id)
  // A missed call makes a contact without a name for Ben's old number. Up to here there is no past
  // owner on record and the service has heard nothing about the number.
  await people.applyEvent({ phone: BEN }, { kind: 'missed_call', at: '2026-06-11T00:00:00Z' })
  const caller = await people.findByPhone(BEN)
  const toldOfBen = () => service.seen.map(({ body }) => body).filter((body) => recordOf(body).phone === BEN)
  expect([await firstOf(BEN), toldOfBen()]).toEqual([{ before: 0, until: 0 }, []])
  // Giving the caller a name is what separates them from Ben: the time before then belongs to
  // nobody, and the service is told that none of Ben's wishes hold for this number.
  await api.update(caller?.person_id ?? '', { first_name: 'Fay' })
  expect(await firstOf(BEN)).toMatchObject({ before: null })
  const none = { no_texts: false, no_email: false, secure_only: false }
  expect(toldOfBen()).toContainEqual({ phone: BEN, ...none })

  // Whoever was deleted by mistake gets everything back.
  await api.remove(eve.person_id)
  // The name differs by an accent and a surname and still counts as the same client, so the number
  // isn't marked as taken from somebody else.
  const again = await named('Éve Marsh', [ANA])
  expect(again.taken_phones).toBeUndefined()
})

test('a phone that a family shares keeps its history with those who keep it and with the one who leaves it', async () => {
  const { people, api } = await office()
  const ana = await people.create(newPayload({ first_name: 'Ana', phones: [ANA] }))
  const ben = await people.create(newPayload({ first_name: 'Ben', phones: [BEN] }))
  // A new contact can't be given a number that somebody has, so Ben is created with his own and
  // gets Ana's in the store. The edit after it is the one under test: he leaves a number that she
  // keeps.
  await people.update(ben.person_id, (person) => ({ ...person, phones: [ANA] }))
  const left = await api.update(ben.person_id, { phones: [BEN] })

  const owners = await api.pastOwners()
  const before = NOW - 3_600_000
  // Leaving a shared phone takes nothing from the past of either: the earlier time is still both
  // Ana's and Ben's, while after the edit it is no longer his.
  for (const contact of [ana, left?.contact]) expect(contact && wasTheirsOf(contact, owners)(ANA, before)).toBe(true)
  expect(left && wasTheirsOf(left.contact, owners)(ANA, NOW + 1)).toBe(false)
  expect(ownersNameAt(owners, ANA, before, 'Ana')).toBe('Ana or Ben')
  expect(ownersNameAt(owners, ANA, NOW + 1, 'Ana')).toBe('Ana')
  // Nobody texts him there about the visit that he booked with it, or tells him of one that may be hers.
  const clients = ['Ana', 'Ben', ['Ana', 'Ben'], 'Ana and Ben', 'Ana or Ben', null]
  const leavers = clients.map((client) => leaverOf(owners, ANA, before, client)?.phoneNow)
  expect(leavers).toEqual([undefined, BEN, ANA, undefined, undefined, undefined])
})

/** The practice build has none. */
const cards = {
  // These stubs find nobody, so the names in the lookup tests can only come from the contact
  // store.
  getByPhone: async () => null,
  listAll: async () => [],
  batchLookupNames: async () => new Map(),
  phones: () => [],
}

test('a visit that was booked with an email address names whose of a family it is, and without one all are named', async () => {
  const { api, people } = await office()
  await api.create({ first_name: 'Ana', phones: [ANA], emails: ['ana@example.com'] })
  const ben = await api.create({ first_name: 'Ben', emails: ['ben@example.com'] })
  if (ben.ok) await api.update(ben.contact.person_id, { phones: [ANA] })
  const { nameFor, getByPhone } = createContactLookups({ practiceScope: () => true, people, cards })
  // Case doesn't matter in the address, so the first one singles out Ben. The second belongs to
  // nobody, and then everybody with the phone is named, as a list.
  const names = ['Ben@example.com', 'x@example.com'].map((email) => nameFor('p', ANA, null, email))
  expect(await Promise.all(names)).toEqual(['Ben', ['Ana', 'Ben']])
  expect(await getByPhone('p', ANA), 'no mail to the other one').toMatchObject({
    display_name: 'Ana or Ben',
    email: '',
  })
  // A visit keeps the address with which it was booked.
  if (ben.ok) await api.update(ben.contact.person_id, { emails: ['ben@new.example'] })
  // The address changes at NOW. A visit booked a millisecond earlier is still found as Ben's by
  // the old address, while one booked a millisecond later is not.
  const bookedAt = [NOW - 1, NOW + 1].map((at) => new Date(at).toISOString())
  const later = bookedAt.map((at) => nameFor('p', ANA, at, 'ben@example.com'))
  expect(await Promise.all(later)).toEqual(['Ben', ['Ana', 'Ben']])
  // Ana has his address too, and he has a phone of his own since.
  const [ana] = await api.list()
  // With the new address on two contacts it no longer singles out one person, so all who have or
  // had the phone are named. Ben comes last, since he has left it by then.
  if (ana) await api.update(ana.person_id, { emails: ['ben@new.example'] })
  const cleo = await api.create({ first_name: 'Cleo', emails: ['cleo@example.com'] })
  if (cleo.ok) await api.update(cleo.contact.person_id, { phones: [ANA] })
  if (ben.ok) await api.update(ben.contact.person_id, { phones: [BEN] })
  expect(await nameFor('p', ANA, bookedAt[0], 'ben@new.example')).toEqual(['Ana', 'Cleo', 'Ben'])
})

test('a visit that the team books is the chosen client’s, of all who share the phone', async () => {
  const { api, people, colleague } = await office()
  const ana = await api.create({ first_name: 'Ana', phones: [ANA] })
  const ben = await api.createSharing({ first_name: 'Ben', phones: [ANA] })
  // A second Ben with another phone is there for the merge below, where he is the one who is kept.
  const twin = await api.create({ first_name: 'Ben', phones: [BEN] })
  if (!ana.ok || !ben.ok || !twin.ok) throw new Error('not created')
  const { person_id, status, status_changed_at } = ben.contact
  await colleague.sync()
  // The colleague's note is saved before the visit is noted on a computer that hasn't seen it. The
  // visit has to be added without overwriting the note or touching the status.
  await colleague.update(person_id, (contact) => ({ ...contact, notes: 'Comes with his dad' }))
  await api.noteVisit(person_id, 'v1')
  await colleague.sync()
  expect(await colleague.get(person_id)).toMatchObject({ notes: 'Comes with his dad', status, status_changed_at })
  const nameOn = (store: typeof people, visit: string) =>
    createContactLookups({ practiceScope: () => true, people: store, cards }).nameFor('p', ANA, null, null, visit)
  expect(await Promise.all([nameOn(people, 'v1'), nameOn(colleague, 'v1')])).toEqual(['Ben', 'Ben'])
  expect(await nameOn(people, 'v2')).toEqual(['Ana', 'Ben'])

  // The visit leads to the contact and not to a saved name, so a new first name shows at once.
  await api.update(person_id, { first_name: 'Benno' })
  expect(await nameOn(people, 'v1')).toBe('Benno')
  // The visit was noted on the contact that is dropped here. The kept one must take it over, and
  // the reset makes sure that the answer doesn't come from what this computer still remembered.
  await api.merge(twin.contact.person_id, person_id)
  people.reset()
  expect(await nameOn(people, 'v1')).toBe('Ben')
  await api.noteVisit(ana.contact.person_id, 'v3')
  expect(await nameOn(people, 'v3')).toBe('Ana')
  // With the chosen client gone, the name falls back to whoever has the phone, just as for a visit
  // that nobody noted.
  await api.remove(ana.contact.person_id)
  expect(await nameOn(people, 'v3'), 'whoever has the phone now').toBe('Ben')
})

test('invalid input is refused with a message, and a duplicate returns the existing contact', async () => {
  const { api, lock } = await office()
  // Seven digits without an area code don't make a phone number, so this input has no way to reach
  // the client.
  await expect(api.create({ first_name: 'Ana', phones: ['555 0143'] })).rejects.toThrow(
    'A phone number or email is needed',
  )
  // The same name without a phone or address is accepted from a fax.
  const made = await api.createFromFax({ first_name: 'Ana' }, 'fax1')
  expect(made).toMatchObject({ ok: true, contact: { source: { kind: 'fax', fax_id: 'fax1' } } })
  await api.create({ first_name: 'Ben', phones: [BEN] })
  const again = await api.create({ phones: [BEN] })
  expect(again).toMatchObject({ ok: false, existing: { first_name: 'Ben' } })
  const id = again.ok ? '' : again.existing.person_id
  const consent = { number: BEN, scriptVersion: 'verbal_script_v1', scriptCoversPayments: true, date: '2026-06-09' }
  expect(await api.recordConsent(id, consent)).toMatchObject({ texting_consent: { [BEN]: { source: 'verbal' } } })
  // The number is valid, but it is Ana's and not on Ben's contact, so his consent can't be
  // recorded for it.
  await expect(api.recordConsent(id, { ...consent, number: ANA })).rejects.toThrow('That number isn’t on this contact')
  lock('no_key')
  // Without a key the list is empty and the state says that it is waiting, while recording a
  // consent fails with an error.
  expect([await api.state(), await api.list()]).toEqual(['waiting', []])
  await expect(api.recordConsent(id, consent)).rejects.toThrow('Contacts are locked')
  lock('unanswered')
  expect(await api.state(), 'the key was asked for again').toBe('ready')
})

test('names are found however a number is written, and foreign numbers don’t match by their last digits', async () => {
  const { people } = await office()
  await people.create(newPayload({ first_name: 'Ana', phones: [ANA] }))
  await people.create(newPayload({ phones: [BEN] }))
  const lookupsIn = (store: typeof people) => createContactLookups({ practiceScope: () => true, people: store, cards })
  const lookups = lookupsIn(people)
  // The British number ends in the same ten digits as ANA but is another phone. BEN is found but
  // has no name, so it is left out, as are the short number and the empty string. The answer uses
  // the numbers as they were written in the question.
  const asked = ['(512) 555-0143', ANA, BEN, '+445125550143', '5550143', '']
  expect(await lookups.names('p', asked)).toEqual({ '(512) 555-0143': 'Ana', [ANA]: 'Ana' })
  expect(await lookups.nameFor('p', '')).toBeNull()
  expect(await lookups.getByPhone('p', BEN)).toMatchObject({ phone_norm: BEN, display_name: '' })
  expect(await lookups.getByPhone('p', '+15125550100')).toBeNull()
  // This computer has never synced. It must not answer `null`, which would mean that nobody has
  // the number.
  const unread = lookupsIn(createTestPractice().computer())
  await expect(unread.getByPhone('p', BEN)).rejects.toThrow('CONTACTS_NOT_READ')
})

test('faxes of a merged client move page by page, and a practice without fax has none to move', async () => {
  // Two of the three faxes belong to the dropped contact, one on each page, and `f2` has no
  // contact. The last change is refused, so the move as a whole has to fail.
  const { request, paths } = createTestRequest({
    'GET /faxes?limit=100': gives({ items: [{ id: 'f1', contact_id: 'old' }, { id: 'f2' }], next_cursor: 'c' }),
    'GET /faxes?limit=100&cursor=c': gives({ items: [{ id: 'f3', contact_id: 'old' }], next_cursor: null }),
    'PATCH /faxes/f1': gives({}),
    'PATCH /faxes/f3': refuses(503),
  })
  await expect(createMoveFaxes(request)('old', 'new')).rejects.toThrow('fax_not_moved')
  // The first two requests read the pages, so both are read before a fax is changed.
  expect(paths().slice(2)).toEqual(['PATCH /faxes/f1', 'PATCH /faxes/f3'])
  // Here not a single request is answered, and the move still has to end without an error.
  await createMoveFaxes(createTestRequest({}).request)('old', 'new')
})

test('bookings and chats update contacts, and a visit is cancelled only once every line was read', async () => {
  let told: unknown[] = []
  // The second line can't be read in either run, but for different reasons: `offline` may pass,
  // while a 404 counts as an answer.
  let second: 'offline' | 'lines_failed:404' = 'offline'
  const visit = (caller_number: string, more: object) =>
    ({ line_id: 'l1', caller_number, caller_name: null, action_line_id: null, status: 'booked', ...more }) as never
  const ahead = { starts_at: '2026-06-12T12:00:00Z', created_at: '2026-06-01T00:00:00Z' }
  const cancelled = { ...ahead, status: 'cancelled', cancelled_at: '2026-06-02T00:00:00Z' }
  const deps: ReconcileContactsDeps = {
    isOpen: () => true,
    people: {
      sync: async () => ({ count: 0, isDone: true }),
      applyEvent: async ({ phone, email }, { kind, at }) => {
        told.push([phone ?? email, kind, at.slice(0, 10)])
        return 'unchanged'
      },
    },
    lineIds: () => ['l1', 'l2'],
    // ANA has a cancelled visit and one ahead, written differently, so it counts as booked. BEN
    // has only the cancelled one. The visit of June 1 is already over at NOW, and the last number
    // is too short to belong to a contact.
    appointments: async (lineId) => {
      if (lineId === 'l2') throw new Error(second)
      return [
        visit(ANA, cancelled),
        visit('512 555 0143', ahead),
        visit(BEN, cancelled),
        visit('+15125550111', { ...ahead, starts_at: '2026-06-01T12:00:00Z' }),
        visit('5550143', ahead),
      ]
    },
    // The seconds fall on May 28, 2026, which is the date expected for this chat. The second
    // visitor has no time and causes no event.
    chatVisitors: async () => [{ email: 'cleo@x.org', created_at: { _seconds: 1_780_000_000 } }, { phone: BEN }],
    now: () => NOW,
    warn: (event) => void told.push(event),
  }
  const reconcile = createReconcileContacts(deps)
  const [booked, chat] = [
    [ANA, 'booked', '2026-06-01'],
    ['cleo@x.org', 'webchat', '2026-05-28'],
  ]
  // While a line is offline its visits are unknown, and BEN might have one there. The cancellation
  // is held back, but the booking and the chat are passed on already.
  expect(await reconcile(), 'to be repeated').toBe(false)
  expect(told).toEqual([booked, chat])
  ;[told, second] = [[], 'lines_failed:404']
  expect(await reconcile()).toBe(true)
  // Now the cancellation is told too, with the day on which it was cancelled and not the day of
  // the visit.
  expect(told).toEqual([booked, [BEN, 'booking_cancelled', '2026-06-02'], chat])
})

test('a merge keeps the texting consent of both numbers', async () => {
  const { people, api } = await office()
  const withConsent = async (number: string) => {
    const { person_id } = await people.create(newPayload({ phones: [number] }))
    const input = { number, scriptVersion: 'verbal_script_v1', scriptCoversPayments: true, date: '2026-06-01' }
    return (await api.recordConsent(person_id, input)).person_id
  }
  // Each consent is recorded on its own contact before the merge. The merged record keeps them by
  // number, so neither replaces the other.
  const merged = await api.merge(await withConsent(ANA), await withConsent(BEN))
  expect(merged.texting_consent).toMatchObject({ [ANA]: { number: ANA }, [BEN]: { number: BEN } })
})

test('a screen is sent only what changed after its cursor, and everything after a restart', async () => {
  const { people, api } = await office()
  const ana = await people.create(newPayload({ phones: [ANA] }))
  const ben = await people.create(newPayload({ phones: [BEN] }))
  const { cursor } = await api.changes(null)
  // With nothing changed, the same cursor comes back, so a screen can go on asking with it.
  expect(await api.changes(cursor)).toEqual({ fromStart: false, contacts: [], removed: [], cursor, more: false })

  await api.update(ana.person_id, { notes: 'n' })
  await api.remove(ben.person_id)
  expect(await api.changes(cursor)).toMatchObject({ contacts: [{ notes: 'n' }], removed: [ben.person_id] })
  // After the reset the old cursor no longer fits. `fromStart` tells the screen to replace what it
  // has, since Ben's removal can't be reported to it any more.
  people.reset()
  expect(await api.changes(cursor)).toMatchObject({ fromStart: true, contacts: [{ notes: 'n' }] })
})
