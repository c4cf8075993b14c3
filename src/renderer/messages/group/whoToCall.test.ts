/*
 * These tests pin down who must be phoned after an absence: whoToCall sorts visits into those
 * texted, to call and unclear, and callCount adds up a stopped group text. Times are offsets from
 * a sending moment of 0, so a start of 2 * HOUR_MS means two hours' notice. The call helper
 * reduces the results to ids, which name each visit's situation.
 */
import { expect, test } from 'vitest'

import type { VisitNow } from '#renderer/data/visits/phonesNow.ts'
import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import type { BulkText, BulkTextAudience } from '#shared/messages/bulkTexts.ts'
import { HOUR_MS } from '#shared/time/day.ts'

import { callCount, whoToCall } from './whoToCall.ts'

const DAY = { from: '2026-03-05', to: '2026-03-05' }
/**
 * Every visit takes the next number, even one that overrides it, because two visits sharing a
 * phone would both land in toCall. The 14 visits here end at 0113, clear of the fixed numbers from
 * 0197.
 */
let phones = 100
const visit = (id: string, more: Partial<VisitNow> = {}) =>
  ({
    id,
    kind: 'appointment',
    calendarId: 'shared',
    start: 2 * HOUR_MS,
    clientPhone: `+15035550${phones++}`,
    ...more,
  }) as VisitNow
const onPage = { kind: 'booking', calendarId: FORMS_CALENDAR } as const
const OPTED_OUT = '+15035550199'

const call = (visits: VisitNow[], audience: BulkTextAudience) => {
  const found = whoToCall(visits, {
    audience,
    clinicians: new Map([
      ['danas', 'dana'],
      ['sams', 'sam'],
    ]),
    mayText: (phone) => phone !== OPTED_OUT,
    textedAt: 0,
  })
  const idsOf = (some: VisitNow[]) => some.map(({ id }) => id)
  return { texted: idsOf(found.texted), toCall: idsOf(found.toCall), unclear: idsOf(found.unclear) }
}

test('on a closed day, whoever isn’t told of their visit in time is called', () => {
  const visits = [
    visit('texted'),
    visit('no number', { clientPhone: null }),
    visit('other number by now', { gaveUp: '+15035550198' }),
    visit('opted out', { clientPhone: OPTED_OUT }),
    visit('in half an hour', { start: HOUR_MS / 2 }),
    visit('mother', { clientPhone: '+15035550197' }),
    visit('daughter', { clientPhone: '(503) 555-0197', start: 3 * HOUR_MS }),
    visit('on a page', onPage),
  ]
  // The page booking is off but isn't an appointment, so slice drops it from texted. Mother and
  // daughter share a phone key despite the different formatting, and one text names only one hour,
  // so both are called.
  const [told, ...others] = visits.map(({ id }) => id)
  expect(call(visits, { kind: 'appointments', ...DAY })).toEqual({
    texted: [told, ...others.slice(0, -1)],
    toCall: others,
    unclear: [],
  })
})

test('a clinician who is out has the visits that name them or are on their own calendar, and may have others', () => {
  const visits = [
    visit('named', { clinicianSub: 'dana' }),
    visit('on their calendar', { calendarId: 'danas' }),
    visit('with Sam there', { calendarId: 'danas', clinicianSub: 'sam' }),
    visit('on Sam’s calendar', { calendarId: 'sams' }),
    visit('shared calendar'),
    visit('page', onPage),
  ]
  // A visit's own clinicianSub outranks its calendar's clinician, which keeps Sam's visit on
  // Dana's calendar out of all three lists.
  expect(call(visits, { kind: 'clinician_day', clinician_sub: 'dana', ...DAY })).toEqual({
    texted: ['named', 'on their calendar'],
    toCall: [],
    unclear: ['shared calendar', 'page'],
  })
})

test.each([
  { where: 'here', found: { ...DAY, visits: ['a', 'b', 'c'], toCall: ['a'] }, count: 3 },
  { where: 'on another computer', found: undefined, count: 5 },
])('$where, $count clients are still to be called after a group text was stopped', ({ found, count }) => {
  // Duplicates and unavailable never count. Here it is 1 to call + 2 cancelled = 3; elsewhere 2
  // opted out + 1 without a number + 2 cancelled = 5.
  const skipped_reasons = { opted_out: 2, no_number: 1, duplicates: 4, unavailable: 8, cancelled: 2 }
  expect(callCount({ skipped_reasons } as unknown as BulkText, found)).toBe(count)
})
