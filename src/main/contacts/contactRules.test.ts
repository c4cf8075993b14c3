/*
 * Pins down the rules that contacts keep through their life: how numbers, names and tags are
 * normalised, what survives parsing, editing and merging, which events move the status, and which
 * consents count. The tests call the functions directly, without a database or service, and pass
 * times in where a result depends on them. Many build on each other's output, such as an edited
 * contact that is then merged, so that a field lost at one step shows up in the next.
 */
import { expect, test } from 'vitest'

import { displayName, normalizePhone, tidyTags, type ContactPayload } from '#shared/clients/contacts.ts'
import { asConsentRecord, consentBasisFor, type TextingConsentRecord } from '#shared/lines/textingConsent.ts'

import { attestDate, verbalConsentRecord, withTextingConsent, yesReplyConsentRecord } from './consentRecords.ts'
import { newestVisits } from './contactFields.ts'
import { applyPatch, mergePayloads, newPayload, parsePayload } from './contactPayload.ts'
import { nextStatus } from './contactStatus.ts'

const ANA = '+15125550143'
/**
 * Months count from 0, so this is 10 June 2026 at 9:00 in local time. The consent tests below
 * depend on that hour.
 */
const NOW = new Date(2026, 5, 10, 9).getTime()

test('a contact keeps its newest 200 visits', () => {
  const visits = Array.from({ length: 200 }, (_, at) => `v${at}`)
  // 200 visits and one more make 201, so the oldest, `v0`, drops out and the new one goes last.
  expect(newestVisits(visits, ['new'])).toEqual([...visits.slice(1), 'new'])
})

test.each([
  { raw: '(512) 555-0143', is: ANA },
  { raw: '1 512 555 0143', is: ANA },
  { raw: '+47 12 34 56 78', is: '+4712345678' },
  { raw: '442079460958', is: '+442079460958' },
  { raw: '555-0143', is: null },
  { raw: '1234567890123456', is: null },
])('normalizePhone of $raw', ({ raw, is }) => expect(normalizePhone(raw)).toBe(is))

test('names and tags are normalised', () => {
  expect(displayName({ first_name: ' ', emails: [], phones: [] })).toBe('No name')
  expect(displayName({ emails: [], phones: [ANA] })).toBe(ANA)
  // Tags are compared without regard to case or outer spaces, and the first spelling stays. Runs
  // of spaces inside shrink to one, and blank tags go.
  expect(tidyTags(['VIP', ' vip ', 'new  client', ' '])).toEqual(['VIP', 'new client'])
  expect(tidyTags(Array.from({ length: 25 }, (_, at) => `${at}`))).toHaveLength(20)
})

test('unknown fields of a contact survive reading, editing and merging', () => {
  // Has to be JSON text: in an object literal, `__proto__` would set the prototype, whereas
  // `JSON.parse` makes it an ordinary key, which is what parsing must drop.
  const sealed = `{"v":1,"first_name":"Ana","phones":["5550143",7],"status":"?","created_at":"2026-01-01",
    "person_id":"x","channel_pref":{"value":"no_texts"},"__proto__":{"admin":true}}`
  const ana = parsePayload(JSON.parse(sealed))
  if (!ana) throw new Error('unreadable')
  // An unknown status reads as 'new', and a missing date of the last change falls back on
  // `created_at`.
  expect(ana).toMatchObject({ status: 'new', status_changed_at: '2026-01-01', channel_pref: { value: 'no_texts' } })
  expect(Object.keys(ana)).not.toContain('person_id')
  expect(Object.keys(ana)).not.toContain('__proto__')
  expect(parsePayload({ v: 2 })).toBeNull()

  const edited = applyPatch(ana, { notes: 'n', referred_by_fax_contact_id: 'f1' }, 'now')
  expect(edited).toMatchObject({ phones: ['5550143'], channel_pref: { value: 'no_texts' }, created_at: '2026-01-01' })
  // Null clears a field, so only the note still differs from `ana`. Giving the status that the
  // contact already has must leave its date and source alone.
  expect(applyPatch(edited, { referred_by_fax_contact_id: null, status: 'new' }, 'now')).toEqual({ ...ana, notes: 'n' })
  expect(applyPatch(ana, { status: 'closed' }, 'now')).toMatchObject({
    status_changed_at: 'now',
    status_source: 'person',
  })

  const visit = { status: 'scheduled', status_changed_at: '2026-02-02', status_source: 'event' } as const
  const ruiz = newPayload({ last_name: 'Ruiz', notes: '  ', phones: [ANA] })
  const ben = { ...ruiz, ...visit, channel_pref: 1, usually_paid_by: 2 }
  // Nobody has touched Ana's status, so Ben's wins together with its date and source. Of the
  // fields this code doesn't know, Ana's `channel_pref` beats Ben's 1, and `usually_paid_by`,
  // which only Ben has, is carried over.
  expect(mergePayloads(edited, ben)).toMatchObject({
    first_name: 'Ana',
    last_name: 'Ruiz',
    phones: ['5550143', ANA],
    notes: 'n',
    channel_pref: { value: 'no_texts' },
    usually_paid_by: 2,
    ...visit,
  })
})

// An initial gives way to a longer name that it fits, whichever side that is on. 'Kim' doesn't fit
// 'J.', so the survivor's value stays.
test.each([
  ['J.', 'Jordan', 'Jordan'],
  ['J.', 'Kim', 'J.'],
  ['Jordan', 'J.', 'Jordan'],
  ['', 'J.', 'J.'],
])('of "%s" and "%s", a merge keeps "%s", as a first or a last name', (name, other, kept) => {
  const both = (value: string) => newPayload({ first_name: value, last_name: value })
  expect(mergePayloads(both(name), both(other))).toMatchObject({ first_name: kept, last_name: kept })
})

// The contact last changed on 1 January, and events are from 2 January unless a case says
// otherwise. An event of the very same moment counts as too old, except a booking for a contact
// that is still 'new' by an event. A status set by a person blocks that exception.
test.each([
  { status: 'new', kind: 'call_connected', is: 'contacted' },
  { status: 'contacted', kind: 'missed_call', is: null },
  { status: 'contacted', kind: 'booked', is: 'scheduled' },
  { status: 'closed', kind: 'booked', is: null },
  { status: 'scheduled', kind: 'booking_cancelled', is: 'contacted' },
  { status: 'contacted', kind: 'booking_cancelled', is: null },
  { status: 'contacted', kind: 'booked', at: '2026-01-01T00:00:00Z', is: null },
  { status: 'new', kind: 'call_connected', at: '2026-01-01T00:00:00Z', is: null },
  // Whoever books online may be saved after that.
  { status: 'new', kind: 'booked', at: '2026-01-01T00:00:00Z', is: 'scheduled' },
  { status: 'new', status_source: 'person', kind: 'booked', at: '2026-01-01T00:00:00Z', is: null },
] as const)('$kind takes a $status contact to $is', ({ kind, is, at = '2026-01-02T00:00:00Z', ...contact }) =>
  expect(
    nextStatus({ status_changed_at: '2026-01-01T00:00:00Z', status_source: 'event', ...contact }, { kind, at }),
  ).toBe(is),
)

test('a consent is dated by the day, never in the future', () => {
  // Today gives the current time, not noon: at 9:00, noon would still lie ahead.
  expect(attestDate('2026-06-10', NOW)).toBe(new Date(NOW).toISOString())
  // An earlier day gives its local noon.
  expect(attestDate('2026-06-09', NOW)).toBe(new Date(2026, 5, 9, 12).toISOString())
  expect(() => attestDate('2026-06-11', NOW)).toThrow('future_date')
  // '2026-02-30' has the right form, yet there is no such day.
  for (const date of ['soon', '2026-02-30']) expect(() => attestDate(date, NOW)).toThrow('bad_date')
})

const verbal = {
  number: ANA,
  scriptVersion: 'verbal_script_v1',
  scriptCoversPayments: true,
  date: '2026-06-01',
  sub: 'me',
}
/**
 * The id ends up as `source_ref`, which lets a test tell which reply was kept.
 */
const reply = (wording_version: string, id = 'e1') =>
  yesReplyConsentRecord(ANA, { wording_version, recorded_at: '2026-06-02T00:00:00Z', ask_id: 'a' }, id)

// Each refused record differs from an accepted one in a single respect, so a case fails for its
// own reason. The date ahead is only ten minutes past `NOW`.
test.each([
  { why: 'a script that covers payments', record: verbalConsentRecord(verbal, NOW), counts: true },
  { why: 'a newer wording', record: reply('ask_text_v9'), counts: true },
  { why: 'the first wording', record: reply('consent_text_v1'), counts: false },
  { why: 'a reply that claims to be spoken', record: { ...reply('ask_text_v1'), source: 'verbal' }, counts: false },
  {
    why: 'a script that is none',
    record: { ...verbalConsentRecord(verbal, NOW), script_version: 'ask_text_v1' },
    counts: false,
  },
  {
    why: 'a date ahead',
    record: { ...reply('ask_text_v1'), date: new Date(NOW + 600_000).toISOString() },
    counts: false,
  },
  { why: 'a number in another form', record: { ...reply('ask_text_v1'), number: '5125550143' }, counts: false },
])('payment texts may rely on $why: $counts', ({ record, counts }) => {
  // Consents may be stored keyed by number or as a list, where an empty entry must do no harm. The
  // number is asked for in national form, so the lookup has to normalise it.
  for (const texting_consent of [{ [ANA]: record }, [null, record]])
    expect(consentBasisFor({ texting_consent }, '512 555 0143', NOW) !== null).toBe(counts)
})

test('a stronger consent is never replaced by a weaker one', () => {
  const ana = newPayload({ phones: [ANA] })
  const spoken = verbalConsentRecord(verbal, NOW)
  const noted = (contact: ContactPayload, record: TextingConsentRecord | null) =>
    record && withTextingConsent(contact, record)
  // A consent for a number that the contact doesn't have isn't noted.
  expect(noted(newPayload({}), spoken)).toBeNull()
  const old = noted({ ...ana, texting_consent: [reply('consent_text_v1')] }, spoken)
  // Noting a consent also turns the old list into an object keyed by number.
  expect(old?.texting_consent).toEqual({ [ANA]: spoken })
  const replied = noted(old ?? ana, reply('ask_text_v1'))
  if (!replied) throw new Error('not noted')
  expect(asConsentRecord(Object.values(replied.texting_consent as object)[0])).toMatchObject({ source_ref: 'e1' })
  // A yes by text outranks a spoken one. The same reply again isn't noted either, so a repeat
  // changes nothing.
  for (const weaker of [spoken, reply('ask_text_v1'), reply('consent_text_v1', 'e2')])
    expect(noted(replied, weaker)).toBeNull()
  // `scriptCoversPayments` is still true here, so the flag alone isn't enough: the script version
  // has to fit too.
  expect(() => verbalConsentRecord({ ...verbal, scriptVersion: 'consent_text_v1' }, NOW)).toThrow('script_not_payments')
})
