import { afterEach, expect, test, vi } from 'vitest'

import { accountFeature } from '#renderer/account/accountFeature.ts'
import { automationsFeature } from '#renderer/automations/automationsFeature.ts'
import { contactsFeature } from '#renderer/contacts/contactsFeature.ts'
import { testContact } from '#renderer/contacts/testContacts.ts'
import { playKivo } from '#renderer/data/testBridge.ts'
import { formBuilderFeature } from '#renderer/formBuilder/formBuilderFeature.ts'
import { formsFeature } from '#renderer/forms/formsFeature.ts'
import { linesFeature } from '#renderer/lines/linesFeature.ts'
import { messagesFeature } from '#renderer/messages/messagesFeature.ts'
import { newslettersFeature } from '#renderer/newsletters/newslettersFeature.ts'
import { paymentsFeature } from '#renderer/payments/paymentsFeature.ts'
import { receptionistFeature } from '#renderer/receptionist/receptionistFeature.ts'
import { scheduleFeature } from '#renderer/schedule/scheduleFeature.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'

import type { Feature } from './shell/feature.ts'

afterEach(() => vi.unstubAllGlobals())

const sources = import.meta.glob<string>(
  ['/src/shared/**/*.ts', '!**/*.test.ts', '!**/test*.ts', '!**/ipcChannels/**'],
  {
    eager: true,
    query: '?raw',
    import: 'default',
  },
)

/** Fields that name a person, a client, a form, a packet, a line or an address of the practice. */
const REFERENCE =
  /(?:^|[{,;])\s*(\w*(?:[a-z]_subs?|(?:user|person|form|bundle|packet|line|sender)(?:_id|Id)s?|assigned_to|notify_emails|reply_to)|emails)\??:/gm

/** What will still happen. Whoever removes what they name is told by the feature's `needs`. */
const NEEDING: Record<string, [Feature, fields: string]> = {
  'automations/automation.ts': [automationsFeature, 'formId trigger_form_id'],
  'automations/clientJourney.ts': [automationsFeature, 'assignee_sub booking_form_id form_id'],
  'automations/flowSpec.ts': [automationsFeature, 'form_id'],
  'automations/flowSteps.ts': [automationsFeature, 'formId form_id'],
  'automations/stepTypes.ts': [automationsFeature, 'reply_to'],
  'schedule/booking.ts': [scheduleFeature, 'calendar_line_id clinician_sub clinician_subs'],
  'schedule/bookingStep.ts': [formBuilderFeature, 'calendar_line_id lineId'],
  'clients/contacts.ts': [contactsFeature, 'assigned_to person_id'],
  'calls/crisis.ts': [receptionistFeature, 'user_id'],
  'email/emailAutomations.ts': [automationsFeature, 'bundle_id'],
  'forms/forms.ts': [formBuilderFeature, 'form_id notify_emails'],
  'forms/formsSent.ts': [formsFeature, 'form_id packet_id'],
  'formspec/elementSchema.ts': [formBuilderFeature, 'calendar_line_id clinician_sub clinician_subs'],
  'lines/lines.ts': [scheduleFeature, 'action_line_id form_id line_id notify_line_id user_id'],
  'forms/packets.ts': [formsFeature, 'bundle_id form_id'],
  'practice/payments.ts': [
    paymentsFeature,
    'created_by_sub lineId line_id personId person_id set_up_by_sub tip_for_sub',
  ],
  'lines/porting.ts': [linesFeature, 'answer_subs line_id owner_sub'],
  'practice/receptionist.ts': [receptionistFeature, 'emails line_id user_id'],
  'schedule/schedule.ts': [scheduleFeature, 'action_line_id form_id line_id page_form_id'],
  'messages/webChat.ts': [receptionistFeature, 'scheduling_form_id'],
}

/** They tell of the past, are removed along with what they name, are sent and forgotten, or the removal's dialog tells. */
const OTHERS: Record<string, string> = {
  'account/account.ts': 'user_id',
  'messages/bulkTexts.ts': 'clinician_sub form_id lineId line_id',
  'calls/callHistory.ts': 'line_id',
  'calls/callKind.ts': 'line_id',
  'calls/calls.ts': 'lineId',
  'clients/contactPayments.ts': 'notices_opt_out_by_sub',
  'clients/contacts.ts': 'emails',
  'account/deviceLinks.ts': 'requester_sub',
  'files/diagnosticsFields.ts': 'lineId',
  'email/emailSenders.ts': 'owner_sub sender_id',
  'practice/fax.ts': 'personId',
  'forms/formsInbox.ts': 'form_id',
  'account/keyApi.ts': 'attester_sub line_id line_ids requester_sub unlinked_line_ids',
  'lines/lines.ts': 'person_user_id userId',
  'email/mailingLists.ts': 'source_form_id',
  'messages/messages.ts': 'line_id sender_id',
  'messages/waiting.ts': 'lineId',
  'clients/nameSearch.ts': 'person_id',
  'clients/phoneOwners.ts': 'personId',
  'lines/portOut.ts': 'lineId',
  'messages/secureChat.ts': 'line_id',
  'account/signalEvents.ts': 'lineId',
  'team/team.ts': 'line_ids sender_id successor_sub user_id',
  'team/teamChat.ts': 'line_id person_id sender_id',
  'team/teamMessages.ts': 'line_id sender_id user_id',
  'lines/textingConsent.ts': 'attested_by_sub',
}

/**
 * A record with a new reference fails here. Ask what happens to clients once the thing is gone: if anything does, let the
 * feature's `needs` name it.
 */
test('for every record that names something removable, it is known who tells of it', () => {
  const found = Object.entries(sources).flatMap(([path, source]) =>
    [...source.matchAll(REFERENCE)].map(([, field]) => `${path.replace('/src/shared/', '')} ${field}`),
  )
  const needing = Object.entries(NEEDING).map(([file, [, fields]]) => [file, fields] as const)
  const known = [...needing, ...Object.entries(OTHERS)].flatMap(([file, fields]) =>
    fields.split(' ').map((field) => `${file} ${field}`),
  )
  expect([...new Set(found)].toSorted()).toEqual(known.toSorted())
  for (const [feature] of Object.values(NEEDING)) expect(feature.needs).toBeTypeOf('function')
})

test('whoever notes that a client has another address, or wants no email, reads what still goes there', async () => {
  const sent = { id: 'send', packet_name: 'Intake', status: 'sent', deadline_at: '2999-01-01T00:00:00Z' }
  const visit = {
    hold_id: 'visit',
    slot_start: '2999-01-01T18:00:00Z',
    slot_end: '2999-01-01T19:00:00Z',
    status: 'confirmed',
  }
  const sentTo = (recipient: string) => ({ recipient, amount_cents: 15_000 })
  const usually_paid_by = { name: 'Maya', relation: 'Parent', email: 'chens@example.com' }
  const daughter = testContact({ person_id: 'lily', first_name: 'Lily', last_name: 'Chen', usually_paid_by })
  playKivo({
    formsSent: {
      list: async () => [sent] as never,
      get: async () => ({ recipient_email: 'Chens@example.com' }) as never,
    },
    payments: {
      list: async () => ({ ok: true, rows: [sentTo('chens@example.com'), sentTo('+15035550199')] }) as never,
    },
    people: { list: async () => [daughter], pastOwners: async () => [] },
    mailingLists: {
      list: async () => ({ available: true, lists: [{ list_id: 'news', name: 'Monthly news' }] }) as never,
      members: async () => ({ members: [{ email: 'chens@example.com', phone: null, first_name: null }] }) as never,
    },
    messaging: { get: async () => ({ reminders: { enabled: true, channels: { email: true } } }) as never },
    lines: { list: async () => [] },
    schedule: {
      waitlist: async () => [],
      formsBookings: async () => [{ ...visit, client_email: 'chens@example.com' }] as never,
    },
    settings: { getSnapshot: async () => ({ practice: { timezone: null } }) as never },
  })
  const thing = { kind: 'formerAddress', id: 'chens@example.com', person: testContact() } as const
  const features = [formsFeature, paymentsFeature, scheduleFeature, newslettersFeature]
  const needs = (await Promise.all(features.map(async (feature) => feature.needs?.(thing)))).flat()
  expect(needs.map((need) => need?.text)).toEqual([
    expect.stringMatching(/^Reminders to fill out “Intake” still go to chens@example.com/),
    'Reminders of 1 open payment request for $150.00 still go to chens@example.com.',
    'Lily Chen’s usual payer is still listed with chens@example.com.',
    expect.stringMatching(/^Email reminders for 1 upcoming visit .* still go to chens@example.com/),
    '“Monthly news” still goes to chens@example.com.',
  ])

  // Whoever used to pay for the client gets nothing but the requests.
  const payer = { ...thing, kind: 'formerPayer' } as const
  const asked = (await Promise.all(features.map(async (feature) => feature.needs?.(payer)))).flat()
  expect(asked.map((need) => need?.text)).toEqual([expect.stringMatching(/^Reminders of 1 open payment request/)])

  // The same client keeps the address, and asks for no email.
  const person = testContact({ emails: ['chens@example.com'] })
  const unwanted = { kind: 'unwantedEmail', id: person.person_id, person } as const
  const going = (await Promise.all(features.map(async (feature) => feature.needs?.(unwanted)))).flat()
  expect(going.map((need) => need?.text)).toEqual([
    expect.stringMatching(/email reminders to fill out “Intake”/),
    expect.stringMatching(/email reminders for 1 upcoming visit/),
    'They stay subscribed to “Monthly news”.',
  ])

  // Deleted, although all that was under an address that the client has given up since.
  const moved = {
    ...person,
    emails: [],
    former_emails: [{ email: 'chens@example.com', until: '3000-01-01T00:00:00Z' }],
  }
  const deleted = { kind: 'contact', id: person.person_id, person: moved } as const
  const left = await Promise.all([scheduleFeature, newslettersFeature].map(async (feature) => feature.needs?.(deleted)))
  expect(left.flat().map((need) => need?.text)).toEqual([
    expect.stringMatching(/^They have 1 upcoming visit/),
    'They stay subscribed to “Monthly news”.',
  ])
})

test('of a family with one phone and address, only what still goes to the deleted one is named', async () => {
  const start = { slot_start: '2999-01-01T18:00:00Z', slot_end: '2999-01-01T19:00:00Z', status: 'confirmed' }
  const sent = { id: 'send', packet_name: 'Intake', status: 'sent', deadline_at: '2999-01-01T00:00:00Z' }
  const [ana, amy, kate] = ['Ana', 'Amy', 'Katherine'].map((first_name) =>
    testContact({ person_id: first_name, first_name, last_name: 'Ruiz', emails: ['ruiz@example.com'] }),
  )
  let contacts = [ana, amy]
  playKivo({
    formsSent: {
      list: async () => [{ ...sent, recipient_name: 'Ana Ruiz' }] as never,
      get: async () => ({ recipient_email: 'ruiz@example.com' }) as never,
    },
    formsInbox: { list: async () => [] },
    people: { list: async () => contacts as PersonRecord[], pastOwners: async () => [] },
    lines: { list: async () => [] },
    schedule: {
      waitlist: async () => [],
      formsBookings: async () =>
        [{ ...start, hold_id: 'visit', client_name: 'Ana Ruiz', client_email: 'ruiz@example.com' }] as never,
    },
    settings: { getSnapshot: async () => ({ practice: { timezone: null } }) as never },
  })
  const needsOf = async (person = testContact()) => {
    const thing = { kind: 'contact', id: person.person_id, person } as const
    const needs = await Promise.all([formsFeature, scheduleFeature].map(async (feature) => feature.needs?.(thing)))
    return needs.flat().map((need) => need?.text)
  }
  const theirs = [
    'They still get email reminders to fill out “Intake”.',
    expect.stringMatching(/^They have 1 upcoming visit/),
  ]
  expect(await needsOf(ana)).toEqual(theirs)
  expect(await needsOf(amy)).toEqual([])
  // One of them has a phone and an address of her own by now.
  const former_emails = [{ email: 'ruiz@example.com', until: '3000-01-01T00:00:00Z' }]
  const gone = { phones: [], emails: [], former_emails }
  expect(await needsOf(testContact({ ...amy, ...gone }))).toEqual([])
  contacts = [testContact({ ...ana, ...gone }), testContact(amy)]
  expect(await needsOf(amy)).toEqual([])
  // Nobody else has that name, so it may be hers.
  contacts = [kate]
  expect(await needsOf(kate)).toEqual(theirs)

  // A child's forms go to whoever pays.
  const usually_paid_by = { name: 'Rosa Ruiz', relation: 'Parent', email: 'ruiz@example.com' }
  contacts = [testContact({ first_name: 'Ana', last_name: 'Ruiz', emails: [], usually_paid_by })]
  expect(await needsOf(contacts[0])).toEqual([theirs[0]])
})

test('whoever deletes a form reads who is filling it out, also after it was taken out of its packet', async () => {
  const sent = { id: 'send', packet_id: 'new', status: 'in_progress', deadline_at: '2999-01-01T00:00:00Z' }
  playKivo({
    formsPackets: { list: async () => [{ bundle_id: 'new', name: 'Welcome', items: [] }] as never },
    formsSent: {
      list: async () => [{ ...sent, recipient_name: 'Ana' }] as never,
      get: async () => ({ items: [{ form_id: 'consent', status: 'pending' }] }) as never,
    },
  })
  const needsOf = async (id: string) => (await formsFeature.needs?.({ kind: 'form', id }))?.map(({ text }) => text)
  expect(await needsOf('consent')).toEqual(['Ana got it by email and can’t finish then.'])
  expect(await needsOf('other')).toEqual([])
})

test('whoever changes the address of the forms, or turns off a packet’s, reads who still sends the old one', async () => {
  const old = 'https://forms.example/f/willow'
  const [ours, other] = [`Fill this out: ${old}/intake?x=1`, `Not ours: ${old}-2/intake`]
  const line = (id: string) => ({ id, display_name: id }) as never
  playKivo({
    lineControls: { all: async () => [line('Desk'), line('Intake')] },
    aiPanel: {
      config: async (id) => ({ actions: [{ enabled: id === 'Desk', url: `${old}/intake/` }] }) as never,
      knowledge: async () =>
        ({ data: { faqs: [ours, other].map((answer) => ({ question: 'How?', answer })) } }) as never,
    },
    lines: {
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
  const things = {
    'the old link': { kind: 'formLink', id: old },
    'its link': { kind: 'packet', id: 'packet' },
  } as const
  for (const [link, thing] of Object.entries(things)) {
    const needs = await Promise.all(features.map(async (feature) => feature.needs?.(thing)))
    expect(needs.flat().map((need) => need?.text)).toEqual([
      `The AI on Desk texts callers ${link}.`,
      `An answer in What Kivo knows holds ${link}: “${ours}”`,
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
  const voicemail_greeting = 'If it’s urgent, call 503-555-0177.'
  playKivo({
    lineControls: {
      all: async () =>
        [line('desk', 'Desk', { forwarding_rule }), line('intake', 'Intake', { voicemail_greeting })] as never,
    },
    lines: {
      getAutoReply: async () => ({}),
      getMissedCallText: async () => ({ enabled: true, message: 'We’ll call you from (503) 555-0110.' }),
      getCrisis: async (id) => ({
        config: { mode: 'oncall_then_988', oncall: id === 'intake' ? oncall : [], ring_secs: 25 },
        lifeline_stand_in: false,
      }),
    },
    profile: { mobile: async () => ({ phone_e164: '+15035550177', verified: true, can_text_codes: true }) },
  })
  const thing = { kind: 'formerMobile', id: '+15035550177' } as const
  const features = [linesFeature, receptionistFeature, accountFeature]
  const needs = await Promise.all(features.map(async (feature) => feature.needs?.(thing)))
  expect(needs.flat().map((need) => need?.text)).toEqual([
    'Desk still forwards calls to (503) 555-0177.',
    `The voicemail greeting of Intake gives this number: “${voicemail_greeting}”`,
    'Callers in crisis on Intake are still put through to (503) 555-0177.',
    'Calls passed to you still ring (503) 555-0177.',
  ])
})
