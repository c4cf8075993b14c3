/*
 * Plays made-up form lists through the stubbed bridge and checks two readings of them: which
 * published forms start the client journey, and which of those a given person can't open.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'

import { brokenJourney } from './brokenLinks.ts'
import { readFormsClosedTo, readInquiryForms } from './inquiryForms.ts'

// The bridge is put back after each test, so one test's forms can't answer for the next.
afterEach(() => void vi.unstubAllGlobals())

test.each([
  { why: 'no form is marked', forms: [[true, false]], missing: 'No form starts it' },
  { why: 'the marked form is a draft', forms: [[false, true]], missing: 'No form starts it' },
  { why: 'a published form is marked', forms: [[true, true]] },
  { why: 'the service doesn’t tell which are', forms: [[true, null]] },
])('the client journey lacks $missing when $why', async ({ forms, missing }) => {
  // Each pair is `is_enabled`, then `new_client_inquiry`. `[false, true]` is a marked draft and
  // counts as no form, while `[true, null]` makes the reading null, so nothing is reported missing
  // and `missing` stays undefined.
  const list = forms.map(([is_enabled, new_client_inquiry]) => ({ name: 'Contact us', is_enabled, new_client_inquiry }))
  playKivo({ forms: { list: async () => ({ forms: list, practice_slug: null }) as never } })
  expect(brokenJourney({ booking_form_id: 'b' }, null, await readInquiryForms())?.text).toBe(missing)
})

test('whoever gets the inquiries can’t open those of forms that don’t go to them', async () => {
  const form = (name: string, recipient_mode: string, ids: string[] = []) => ({
    name,
    recipient_mode,
    recipients: ids.map((id) => ({ id })),
    is_enabled: true,
    new_client_inquiry: true,
  })
  // Sam's id `sam` differs from the inbox key `key-sam`, so the match goes by email.
  const forms = [form('All', 'all'), form('Sam’s', 'selected', ['key-sam']), form('Dana’s', 'selected', ['key-dana'])]
  const people = ['sam', 'dana'].map((who) => ({ id: `key-${who}`, email: `${who}@example.com` }))
  playKivo({
    forms: { list: async () => ({ forms, practice_slug: null }) as never, people: async () => people as never },
  })
  const closedTo = (who: string) => readFormsClosedTo({ user_id: who, email: `${who}@example.com` })
  expect(await closedTo('sam')).toEqual(['Dana’s'])
  // Not set up yet, so nothing can be sealed to them.
  expect(await closedTo('lee')).toEqual(['All', 'Sam’s', 'Dana’s'])
})
