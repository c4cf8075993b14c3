/*
 * Checks how calls, voicemails, texts and visits become one contact's story, and which of them
 * belong to that contact in the first place. The cases build small records around a fixed time,
 * pass them through the ownership and visit filters where these matter, and compare the rows that
 * come out. Much of it is about phone numbers that two people share, that change hands or that
 * someone else pays from, since a mistake there shows one client's history to another.
 */
import { expect, test } from 'vitest'

import { testCall } from '#renderer/calls/model/testCalls.ts'
import { TEST_PHONE, testContact } from '#renderer/contacts/testContacts.ts'
import { fromAppointment } from '#renderer/data/visits/scheduleItems.ts'
import { appointmentPath } from '#renderer/frame/shell/navigation.ts'
import { pastOwnersOf, wasTheirsOf } from '#shared/clients/phoneOwners.ts'
import { HOUR_MS } from '#shared/time/day.ts'

import { buildStory, nextVisitOf, type StoryInput, type StoryText } from './buildStory.ts'
import { contactCrisis, crisisPlacement } from './contactCrisis.ts'
import { visitsOf, withoutSharers } from './useStoryInput.ts'

// The clocks go forward in the night after this day.
const NOW = new Date(2026, 2, 7, 12).getTime()
/**
 * Counts elapsed hours, not clock time: `hours(13)` is 01:00 on the next day, but where the clocks
 * change that night `hours(24)` is 13:00 and not noon.
 */
const hours = (count: number) => NOW + count * HOUR_MS

/**
 * The ownership check for the default contact, with nobody else having held the number before.
 */
const theirs = wasTheirsOf(testContact(), [])

/**
 * Starts from an empty story, so each test names only what it is about. `input` is spread last and
 * overrides the defaults.
 */
const story = (input: Partial<StoryInput>) =>
  buildStory({
    contact: testContact(),
    wasTheirs: theirs,
    calls: [],
    voicemails: [],
    texts: [],
    visits: [],
    zone: null,
    lineName: () => 'Front desk line',
    crisisInBlock: undefined,
    now: NOW,
    ...input,
  })

/**
 * The voicemail's id and `call_id` are both the call's id, which ties the audio to a call in the
 * same story.
 */
const audio = (call_id: string, created_at: number) => ({
  id: call_id,
  call_id,
  line_id: 'front',
  from_number: TEST_PHONE,
  created_at,
  duration_s: 9,
  listened_at: null,
})

test('where two contacts shared a phone, the story says that either may have called or texted', () => {
  // Lena no longer has the number, but the shared period ends at 3 ms, after the call at 1 and the
  // text at 2. Both therefore fall in the time when either of them could have used it.
  const lena = testContact({
    first_name: 'Lena',
    phones: [],
    former_phones: [{ phone: TEST_PHONE, until: new Date(3).toISOString(), shared: true }],
  })
  const sharer = { first_name: 'Lena', wasTheirs: wasTheirsOf(lena, pastOwnersOf(lena)) }
  const texts = [
    {
      id: 't',
      conversation_id: 'front::1',
      direction: 'inbound',
      body: 'Hi',
      phone: TEST_PHONE,
      created_at: 2,
      automatic: null,
    } as const,
  ]
  const rows = story({ sharers: [sharer], calls: [testCall({ created_at: 1, outcome: 'answered' })], texts })
  expect(rows.slice(0, 2).map(({ title }) => title)).toEqual(['Maya or Lena texted', 'Maya or Lena called'])
})

test('partners on one contact are told apart by their phones', () => {
  const other = '+15035550157'
  const contact = testContact({ phones: [TEST_PHONE, other] })
  // The second call comes from the other number and is newer, so it is expected first. With two
  // phones on the contact the number leads the subtitle; the tests with a single phone expect the
  // line name alone.
  const calls = [testCall({ id: 'hers', created_at: 1 }), testCall({ id: 'his', created_at: 2, from_number: other })]
  const rows = story({ contact, wasTheirs: wasTheirsOf(contact, []), calls })
  expect(rows.slice(0, 2)).toMatchObject([
    { sub: '(503) 555-0157 · Front desk line' },
    { sub: '(503) 555-0142 · Front desk line' },
  ])
})

test('a call that still rings is neither answered nor unanswered', () => {
  // Both outbound calls share these fields and differ only in outcome: "no answer" may be said of
  // the one that ended, not of the one still ringing.
  const call = { direction: 'outbound', to_number: TEST_PHONE } as const
  const calls = [
    testCall({ ...call, id: 'tried', created_at: 1, outcome: 'no_answer' }),
    testCall({ ...call, id: 'rings', created_at: 2, outcome: 'ringing' }),
    testCall({ id: 'rings here', created_at: 3, outcome: 'ringing' }),
  ]
  expect(story({ calls }).slice(0, 3)).toMatchObject([
    { title: 'Maya called', sub: 'Front desk line' },
    { title: 'You called Maya' },
    { title: 'You called · no answer' },
  ])
})

test('a voicemail replaces its call, a recording does not, and a dot marks what still waits', () => {
  // The time doubles as the id, so each text in this test needs a different one.
  const text = (created_at: number, automatic: StoryText['automatic']): StoryText => ({
    id: String(created_at),
    conversation_id: 'front::1',
    direction: 'outbound',
    body: 'Hi',
    phone: TEST_PHONE,
    created_at,
    automatic,
  })
  // Six calls and texts go in with two audio files, and five rows come out. The audio of `left`
  // merges with its call, while `recorded` keeps its call row because its outcome isn't a
  // voicemail. `other` ends in the same ten digits but has another country code, so it isn't
  // Maya's.
  const rows = story({
    calls: [
      testCall({ id: 'early', created_at: 1 }),
      testCall({ id: 'recorded', created_at: 2, outcome: 'crisis_988' }),
      testCall({ id: 'left', created_at: 4, outcome: 'voicemail', waits: 'voicemail' }),
      testCall({ id: 'other', created_at: 6, from_number: '+445035550142' }),
    ],
    voicemails: [audio('recorded', 2), audio('left', 4)],
    texts: [text(3, null), text(5, 'missed_call_text')],
  })
  // `attention` may be left undefined, so it is turned into a boolean before comparing. Only
  // `left` still waits for someone.
  expect(rows.map(({ title, attention }) => [title, !!attention])).toEqual([
    ['Missed-call text sent', false],
    ['Maya left a voicemail', true],
    ['You texted', false],
    ['Kivo answered and flagged the call', false],
    ['Missed call', false],
  ])
})

test('an unhandled crisis beats a newer handled one, and becomes a row a day after it is handled', () => {
  const open = testCall({ id: 'open', outcome: 'crisis_escalated', waits: 'crisis', created_at: hours(-50) })
  const handled = testCall({
    id: 'handled',
    outcome: 'crisis_988',
    created_at: hours(-30),
    crisis_handled_at: hours(-23),
    crisis_handled_by_name: 'Dana Reyes',
    crisis_handled_reason: 'called_back',
  })
  // `toBe` asks for the same object. The open crisis is 20 hours older than the handled one and
  // still wins.
  expect(contactCrisis([handled, open], theirs)).toBe(open)
  // The array has to match in length as well, so this also proves that the open crisis, already
  // shown in the block, isn't repeated as a row.
  expect(story({ calls: [handled, open], crisisInBlock: 'open' })).toMatchObject([
    { sub: 'Gave 988 · Handled by Dana Reyes, called back · Front desk line' },
  ])
  // The outcome is still `crisis_988`, but with the status `caller_left` the row no longer says
  // that 988 was given.
  expect(story({ calls: [{ ...handled, crisis_status: 'caller_left' }] })).toMatchObject([
    { sub: 'Handled by Dana Reyes, called back · Front desk line' },
  ])
  // Handled 23 hours before `NOW`, the call still belongs in the block. Seen from `hours(2)` it is
  // 25 hours, past the day, and it moves to the story.
  expect([crisisPlacement(open, NOW), crisisPlacement(handled, NOW), crisisPlacement(handled, hours(2))]).toEqual([
    'open',
    'handled',
    'story',
  ])
})

test('visits are found by either number, and neither a released nor a cancelled one is the next', () => {
  const appointment = (id: string, inHours: number, fields: object) => ({
    id,
    line_id: 'front',
    starts_at: new Date(hours(inHours)).toISOString(),
    created_at: new Date(hours(-100)).toISOString(),
    status: 'booked',
    caller_number: TEST_PHONE,
    caller_name: null,
    action_line_id: null,
    ...fields,
  })
  // `fromAppointment` can return nothing, and the empty array makes `flatMap` drop such a row. The
  // visit of `today` has no caller number and is found through `client_phone`, written in another
  // format than the contact's.
  const visits = visitsOf(
    [
      appointment('released', 1, { status: 'released' }),
      appointment('cancelled', 2, { status: 'cancelled', cancelled_at: new Date(hours(-1)).toISOString() }),
      appointment('stranger', 3, { caller_number: '+15035550199' }),
      appointment('today', 4, { caller_number: null, client_phone: '(503) 555-0142', clinician_sub: 'dana' }),
      appointment('tomorrow', 13, {}),
    ].flatMap((row) => fromAppointment({ ...row, ends_at: row.starts_at }, 'front') ?? []),
    theirs,
    [{ id: 'dana', name: 'Dana Reyes' }],
  )
  // The released and cancelled visits start sooner, at one and two hours, and the stranger's at
  // three, yet the one at four hours is next.
  expect(nextVisitOf(visits, NOW)?.id).toBe('today')
  // Only the next visit is titled "Visit". Tomorrow's booking has a row too, as the last check
  // shows, but under another title.
  expect(story({ visits }).filter(({ title }) => title === 'Visit')).toMatchObject([
    { sub: 'Coming up · with Dana Reyes' },
  ])
  // When a client cancelled decides about a fee, so the day of the booking must not pass for it.
  expect(story({ visits }).find(({ key }) => key === 'a:cancelled')).toMatchObject({ at: hours(-1) })
  expect(story({ visits }).find(({ key }) => key === 'a:tomorrow')?.link).toBe(appointmentPath('tomorrow', hours(13)))
})

test('a visit that was booked in the client’s name is theirs if whoever pays or their address tells so', () => {
  const payer = { name: 'Marisol Alvarez', relation: 'Parent', phone: '+15035550179' }
  const former_payer_phones = ['+15035550170']
  const theo = {
    first_name: 'Theo',
    last_name: 'Alvarez',
    emails: ['theo@example.com'],
    usually_paid_by: payer,
    former_payer_phones,
  }
  // Nobody in Theo's record has the mistyped number, so only a name or an address can link a visit
  // that carries it.
  const [at, mistyped] = [new Date(NOW).toISOString(), '+15035550197']
  const booked = [
    { id: 'paid', caller_name: 'Theo Alvarez', caller_number: payer.phone },
    { id: 'before', caller_name: 'Theo Alvarez', caller_number: former_payer_phones[0] },
    { id: 'hers', caller_name: 'Marisol Alvarez', caller_number: payer.phone },
    { id: 'mistyped', caller_name: 'theo alvarez', caller_number: mistyped, client_email: 'Theo@example.com' },
    { id: 'namesake', caller_name: 'Theo Alvarez', caller_number: mistyped },
  ].flatMap((row) => fromAppointment({ ...row, starts_at: at, ends_at: at, action_line_id: null } as never, 'f') ?? [])
  // The ownership check always says no here, which leaves the match to Theo's details. The name
  // has to fit together with a present or former payer's phone, or with his email, both compared
  // without regard to case. `hers` has the payer's phone but her own name, and `namesake` has the
  // name and nothing else.
  expect(visitsOf(booked, () => false, [], theo as never).map(({ id }) => id)).toEqual(['paid', 'before', 'mistyped'])
})

test('a visit booked for the daughter isn’t shown as her mother’s', () => {
  const appointment = { id: 'v', starts_at: new Date(NOW).toISOString(), ends_at: new Date(NOW).toISOString() }
  // Two visits from the shared number, one with the daughter's address and one with none. Both
  // pass the check by number, so only `withoutSharers` can tell them apart.
  const booked = ['Lena@example.com', null].flatMap((client_email) => {
    const row = { ...appointment, client_email, caller_number: TEST_PHONE, caller_name: null, action_line_id: null }
    return visitsOf(
      [fromAppointment(row as never, 'front')].flatMap((item) => item ?? []),
      theirs,
      [],
    )
  })
  const mother = { emails: [] }
  const former_emails = [{ email: 'lena@example.com', until: new Date(hours(1)).toISOString() }]
  // The daughter's address may be current or a former one that was still hers at the time of the
  // visit; both must count. The mother then keeps just the visit without an address, while Lena
  // keeps both, as nothing shows that the other one isn't hers.
  for (const lena of [{ emails: ['lena@example.com'] }, { emails: ['lena@new.example'], former_emails }]) {
    const shown = [withoutSharers(booked, mother, [lena]), withoutSharers(booked, lena, [mother])]
    expect(shown.map(({ length }) => length)).toEqual([1, 2])
  }
  // The mother has no address in Contacts, and gave her daughter's for herself.
  const anna = testContact({ first_name: 'Anna', last_name: 'Diaz', emails: [] })
  // Here name and address point to different people: the booking says Anna but carries Lena's
  // email.
  const row = { ...appointment, client_email: 'lena@example.com', caller_number: TEST_PHONE, caller_name: 'Anna Diaz' }
  const own = visitsOf(
    [fromAppointment(row as never, 'front')].flatMap((item) => item ?? []),
    theirs,
    [],
    anna,
  )
  const lena = { emails: ['lena@example.com'] }
  // The name on the booking is Anna's and not Lena's, so the visit stays with Anna in spite of the
  // address.
  expect(withoutSharers(own, anna, [{ ...lena, first_name: 'Lena', last_name: 'Diaz' }])).toHaveLength(1)
  // Where both have the same name, only the address tells whose it is.
  expect(withoutSharers(own, anna, [{ ...lena, first_name: 'Anna', last_name: 'Diaz' }])).toEqual([])
})

test('a number that passes to another client takes no history along', () => {
  const until = new Date(hours(-10)).toISOString()
  // Maya gave up the number ten hours ago, and Eve has it now. The two calls lie on either side of
  // that moment, at 20 hours and one hour ago.
  const maya = testContact({ phones: ['+15035550199'], former_phones: [{ phone: TEST_PHONE, until }] })
  const eve = testContact({ person_id: 'eve', first_name: 'Eve' })
  const [before, after] = [
    testCall({ id: 'before', outcome: 'crisis_escalated', created_at: hours(-20) }),
    testCall({ id: 'after', created_at: hours(-1) }),
  ]
  const appointment = { id: 'visit', line_id: 'front', status: 'booked', caller_number: TEST_PHONE, caller_name: null }
  // The visit starts after the handover but was booked 30 hours ago, before it. It has to count as
  // Maya's, so the time of booking decides and not the start.
  const starts_at = new Date(hours(4)).toISOString()
  const created_at = new Date(hours(-30)).toISOString()
  const visit = fromAppointment(
    { ...appointment, action_line_id: null, starts_at, ends_at: starts_at, created_at },
    'f',
  )
  const seen = [maya, eve].map((contact) => {
    // Both contacts are checked against Maya's past ownership. Without it, nothing here would tell
    // Eve's check that the number was someone else's until ten hours ago.
    const wasTheirs = wasTheirsOf(contact, pastOwnersOf(maya))
    const rows = story({ contact, wasTheirs, calls: [before, after] }).map(({ key }) => key)
    return {
      rows,
      crisis: contactCrisis([before], wasTheirs)?.id,
      visits: visitsOf(visit ? [visit] : [], wasTheirs, []).length,
    }
  })
  // Each call appears in exactly one of the two stories, and neither the crisis nor the visit
  // reaches Eve.
  expect(seen).toEqual([
    { rows: ['c:before'], crisis: 'before', visits: 1 },
    { rows: ['c:after'], crisis: undefined, visits: 0 },
  ])
})
