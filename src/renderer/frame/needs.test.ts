/*
 * Tests the warnings that features give before something is deleted, changed or given up. The
 * tests play server answers through `playKivo`, name the thing at stake by its kind and id, and
 * compare the sentences that come back. The answers mix records that hang on the thing with near
 * misses, so a match that is too wide shows up as an extra sentence and one that is too narrow as
 * a missing one.
 */
import { afterEach, expect, test, vi } from 'vitest'

import { accountFeature } from '#renderer/account/accountFeature.ts'
import { automationsFeature } from '#renderer/automations/automationsFeature.ts'
import { testContact } from '#renderer/contacts/testContacts.ts'
import { askSource, type Removable } from '#renderer/data/needs/removable.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { formsFeature } from '#renderer/forms/formsFeature.ts'
import { sendingNeeds } from '#renderer/forms/sendingNeeds.ts'
import { linesFeature } from '#renderer/lines/linesFeature.ts'
import { messagesFeature } from '#renderer/messages/messagesFeature.ts'
import { newslettersFeature } from '#renderer/newsletters/newslettersFeature.ts'
import { receptionistFeature } from '#renderer/receptionist/receptionistFeature.ts'
import { scheduleFeature } from '#renderer/schedule/scheduleFeature.ts'

import type { Feature } from './shell/feature.ts'

afterEach(() => vi.unstubAllGlobals())

async function textsOf(features: readonly Feature[], thing: Removable): Promise<string[]> {
  // `Promise.all` keeps the order of the features whichever answers first, so the expected lists
  // can rely on it. A feature without a source adds nothing.
  const needs = await Promise.all(features.map(async ({ needs: source }) => (source ? askSource(source, thing) : [])))
  return needs.flat().map(({ text }) => text)
}

test('whoever deletes a contact reads of all that hangs on a number or address that they have or had, in the names that came with it', async () => {
  const visit = { slot_start: '2999-01-01T18:00:00Z', slot_end: '2999-01-01T19:00:00Z', status: 'confirmed' }
  // `old` is the contact's former address. `other` isn't theirs, so a record with only `other`
  // must stay out however alike the name is.
  const [old, other] = ['ruiz@example.com', 'ana@example.com']
  const sent = { status: 'sent', packet_name: 'Intake', deadline_at: '2999-01-01T00:00:00Z' }
  // The first matches by the former email and the third by the former phone, although its email is
  // `other`. The second shares only the surname and gets no sentence about reminders.
  const sends = [
    { id: 'leo', recipient_name: 'Leo Ruiz', recipient_email: old },
    { id: 'ana', recipient_name: 'Ana Ruiz', recipient_email: other },
    { id: 'mia', recipient_name: 'Mia Ruiz', recipient_email: other, recipient_phone: '+15035550142' },
  ]
  const person = testContact({
    phones: ['+15035550199'],
    former_phones: [{ phone: '+15035550142', until: '2020-01-01T00:00:00Z' }],
    emails: [],
    former_emails: [{ email: old, until: '2020-01-01T00:00:00Z' }],
  })
  playKivo({
    formsSent: {
      // `as never` lets a stub answer with just the fields that the test needs, as `never` fits
      // any type.
      list: async () => sends.map((one) => ({ ...sent, ...one })) as never,
      get: async (id) => sends.find((one) => one.id === id) as never,
    },
    formsInbox: { list: async () => [old, other].map((email) => ({ email, phone: null })) as never },
    mailingLists: {
      list: async () => ({ available: true, lists: [{ list_id: 'news', name: 'Monthly news' }] }) as never,
      // Filters by the exact query, so the list counts only if the feature searches for the former
      // email itself.
      members: async (_list, query) =>
        ({ members: [{ email: old, phone: null }].filter(({ email }) => email === query?.q) }) as never,
    },
    lines: { list: async () => [] },
    schedule: {
      waitlist: async () => [{ client_name: 'Mia Ruiz', client_phone: '+15035550199', client_email: null }] as never,
      // The first booking's phone is written in another format than the contact's former number
      // and must still match; the second has a different number.
      formsBookings: async () =>
        [
          { ...visit, hold_id: 'theirs', client_name: 'Ana and Leo Ruiz', client_phone: '(503) 555-0142' },
          { ...visit, hold_id: 'other', client_name: 'Ana Ruiz', client_phone: '+15035550177' },
        ] as never,
    },
    settings: { getSnapshot: async () => ({ practice: { timezone: null } }) as never },
  })
  const thing = { kind: 'contact', id: person.person_id, person } as const
  const features = [formsFeature, scheduleFeature, newslettersFeature]
  // Three sends give two reminders, two inbox forms count as one, and two bookings give one
  // sentence. The pattern leaves the booking's time open.
  expect(await textsOf(features, thing)).toEqual([
    'Leo Ruiz still gets email reminders to fill out “Intake”.',
    'Mia Ruiz still gets email reminders to fill out “Intake”.',
    '1 form from their number or address stays in the inbox.',
    expect.stringMatching(/^Ana and Leo Ruiz is booked for .*, and nobody cancels that\.$/),
    'Mia Ruiz is on the waitlist, and may still be offered a time.',
    '“Monthly news” still goes to ruiz@example.com.',
  ])
})

test('whoever deletes a form reads who is filling it out, also after it was taken out of its packet', async () => {
  const sent = { id: 'send', packet_id: 'new', status: 'in_progress', deadline_at: '2999-01-01T00:00:00Z' }
  // The packet is empty now, while the send still lists the form as pending, so the answer has to
  // come from the send.
  playKivo({
    formsPackets: { list: async () => [{ bundle_id: 'new', name: 'Welcome', items: [] }] as never },
    formsSent: {
      list: async () => [{ ...sent, recipient_name: 'Ana' }] as never,
      get: async () => ({ items: [{ form_id: 'consent', status: 'pending' }] }) as never,
    },
  })
  const needsOf = async (id: string) => (await sendingNeeds.form?.({ kind: 'form', id }))?.map(({ text }) => text)
  expect(await needsOf('consent')).toEqual(['Ana got it by email and can’t finish then.'])
  expect(await needsOf('other')).toEqual([])
})

test('whoever changes the address of the forms, or turns off a packet’s, reads who still sends the old one', async () => {
  const old = 'https://forms.example/f/willow'
  // `other` begins with the same characters as the old link but goes on with -2, so a plain prefix
  // search would wrongly count it. `ours` adds a path and a query, which must not hide the match.
  const [ours, other] = [`Fill this out: ${old}/intake?x=1`, `Not ours: ${old}-2/intake`]
  const line = (id: string) => ({ id, display_name: id }) as never
  playKivo({
    lineControls: { all: async () => [line('Desk'), line('Intake')] },
    aiPanel: {
      // Both lines have the action, but only Desk has it enabled. The slash at the end must not
      // keep it from matching the packet's link.
      config: async (id) => ({ actions: [{ enabled: id === 'Desk', url: `${old}/intake/` }] }) as never,
      knowledge: async () =>
        ({ data: { faqs: [ours, other].map((answer) => ({ question: 'How?', answer })) } }) as never,
    },
    lines: {
      // The other way round from the AI: here Intake holds the link and Desk the near miss, so
      // each sentence has to name its own line.
      getAutoReply: async (id) => ({ acknowledgment: { message: id === 'Desk' ? other : ours } }),
      getMissedCallText: async () => null,
    },
    quickReplies: { list: async () => [ours, other].map((body) => ({ id: body, label: body, body, sort_order: 0 })) },
    formsPackets: { list: async () => [{ bundle_id: 'packet', hosted_url: `${old}/intake`, items: [] }] as never },
    formsSent: { list: async () => [] },
    bulkTexts: {
      list: async () => ({ available: true, items: [{ status: 'scheduled', body: ours, send_at: null }] as never }),
    },
    messages: { listScheduled: async () => [ours, other].map((body) => ({ body, send_at: 1 })) as never },
    newsletters: {
      list: async () => ({ enabled: true, newsletters: [{ id: 'n', name: 'June', status: 'scheduled' }] }) as never,
      get: async () => ({ ok: true, newsletter: { spec: ours } }) as never,
    },
    formsAutomations: {
      list: async () => [{ flow_id: 'flow', name: 'Welcome', step_types: ['action.email_autoreply'] }] as never,
      get: async () => ({ spec: { nodes: [{ data: { body_template: ours } }] } }) as never,
    },
    emailAutomations: { list: async () => ({ state: 'not_set_up' }) },
  })
  const features = [receptionistFeature, linesFeature, messagesFeature, automationsFeature, newslettersFeature]
  // The keys are the words that the sentences use for each link. The whole address and the one
  // packet's link under it must find the same eight places, since the texts that count all link to
  // that packet.
  const things = {
    'the old link': { kind: 'formLink', id: old },
    'its link': { kind: 'packet', id: 'packet' },
  } as const
  for (const [link, thing] of Object.entries(things)) {
    expect(await textsOf(features, thing)).toEqual([
      `The AI on Desk texts callers ${link}.`,
      `An answer in What Kivo knows holds ${link}.`,
      `The automatic texts of Intake hold ${link}.`,
      `The quick reply “${ours}” holds ${link}.`,
      expect.stringMatching(`^The group text for .* holds ${link}.`),
      expect.stringMatching(`^A text scheduled for .* holds ${link}.`),
      `The automation “Welcome” sends ${link}.`,
      `The scheduled newsletter “June” holds ${link}.`,
    ])
  }
})

test('whoever gives up a mobile number reads which calls still ring it, and where clients are told to call it', async () => {
  const line = (id: string, display_name: string, more: object = {}) => ({ id, display_name, ...more })
  const forwarding_rule = { hours: 'practice', closed_mode: 'forward', closed_forward_to: '+15035550177' }
  const oncall = [{ name: 'Theo Marsh', number: '+15035550177' }]
  // Written with dashes and without the country code, so the greeting has to match as the same
  // number rather than as the same text.
  const voicemail_greeting = 'If it’s urgent, call 503-555-0177.'
  playKivo({
    lineControls: {
      all: async () =>
        [line('desk', 'Desk', { forwarding_rule }), line('intake', 'Intake', { voicemail_greeting })] as never,
    },
    lines: {
      getAutoReply: async () => ({}),
      // A different number, so this text must not give a sentence.
      getMissedCallText: async () => ({ enabled: true, message: 'We’ll call you from (503) 555-0110.' }),
      // Both lines have the same crisis mode, but only Intake lists someone on call, so Desk gets
      // no crisis sentence.
      getCrisis: async (id) => ({
        config: { mode: 'oncall_then_988', oncall: id === 'intake' ? oncall : [], ring_secs: 25 },
        lifeline_stand_in: false,
      }),
    },
    profile: { mobile: async () => ({ phone_e164: '+15035550177', verified: true, can_text_codes: true }) },
  })
  const thing = { kind: 'formerMobile', id: '+15035550177' } as const
  const features = [linesFeature, receptionistFeature, accountFeature]
  expect(await textsOf(features, thing)).toEqual([
    'Desk still forwards calls to (503) 555-0177.',
    'The voicemail greeting of Intake gives this number.',
    'Callers in crisis on Intake are still put through to (503) 555-0177.',
    'Calls passed to you still ring (503) 555-0177.',
  ])
})
