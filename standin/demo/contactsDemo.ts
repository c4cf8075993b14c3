/*
 * Gives the demo practice its contacts and the client and payment settings that go with them. Each
 * client passes through `contactOf`, which fills in a complete payload, and is then saved as a
 * person whose id is kept by phone number. The buttons play a client's consent reply and a refused
 * change of channel preference.
 */
import type { ContactPayload } from '#shared/clients/contacts.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { clientSettings } from '#standin/contacts/clientSettings.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { replyYes } from '#standin/contacts/textingConsent.ts'
import { paymentSettings } from '#standin/payments/paymentSettings.ts'
import { refuse } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import type { Demo, DemoService } from './demo.ts'
import { clientField, CLIENTS, DEMO } from './demoPractice.ts'

interface Client {
  name: string
  phone?: string
  email?: string
}

/**
 * `created_at` also serves as the time of the last status change, even when `more` sets another
 * status. `more` is spread last and replaces whole fields, so a list of tags given there takes the
 * place of the empty one.
 */
export function contactOf({ name, phone, email }: Client, created_at: string, more: Partial<ContactPayload> = {}) {
  // Only the first two words count, so a third would be lost. An empty name splits into one empty
  // string, and the default supplies the missing last name.
  const [first_name = '', last_name = ''] = name.split(' ')
  const contact: ContactPayload = {
    v: 1,
    first_name,
    last_name,
    phones: phone ? [phone] : [],
    emails: email ? [email] : [],
    status: 'contacted',
    status_changed_at: created_at,
    status_source: 'person',
    tags: [],
    assigned_to: null,
    notes: '',
    source: { kind: 'manual' },
    created_at,
  }
  return { ...contact, ...more }
}

/** The ids of the demo's contacts by phone number. */
export const clientIds = (world: World) => world.feature<Record<string, string>>('demoClientIds', () => ({}))

function seed(world: World): void {
  const daysAgo = (days: number) => new Date(world.now() - days * DAY_MS).toISOString()
  const add = (client: Client, days: number, more?: Partial<ContactPayload>) => {
    const { person_id } = savePerson(world, DEMO.practiceId, contactOf(client, daysAgo(days), more))
    // A contact without a phone number is saved but can't be looked up in this map.
    if (client.phone) clientIds(world)[client.phone] = person_id
  }
  const { maya, jordan, priya, theo, grace, noah } = CLIENTS
  const stamp = { set_by_sub: DEMO.owner, set_at: daysAgo(20) }
  const consent = { v: 1, kind: 'recorded_consent', source: 'consent_form', wording_version: 'consent_text_v2' }

  // The consent is keyed by the number it covers and repeats that number inside. It is dated like
  // the contact, 94 days back.
  add(maya, 94, {
    status: 'scheduled',
    tags: ['Weekly', 'Telehealth'],
    assigned_to: DEMO.owner,
    notes: 'Prefers mornings. Fine to leave a voicemail.',
    source: { kind: 'submission' },
    texting_consent: { [maya.phone]: { ...consent, number: maya.phone, date: daysAgo(94) } },
  })
  add(jordan, 41, { tags: ['Sliding scale'], assigned_to: DEMO.colleague })
  add(priya, 12, { status: 'new', source: { kind: 'webchat' }, tags: ['Couples'] })
  // The payer's phone number differs from the client's own in the last digit.
  add(theo, 60, {
    status: 'scheduled',
    tags: ['Teen', 'Weekly'],
    assigned_to: DEMO.colleague,
    usually_paid_by: { name: 'Marisol Alvarez', relation: 'Parent', phone: '+15035550179' },
    language_access: { preferred_language: 'es', needs_communication_aids: false },
  })
  add(grace, 410, {
    assigned_to: DEMO.owner,
    channel_pref: { value: 'no_email', ...stamp },
    missed_visit_fees_off: stamp,
  })
  add(noah, 15, { source: { kind: 'voicemail' } })
  // Shares its e-mail address with an earlier contact but has its own phone number, so the two
  // records overlap in one detail only.
  add({ name: 'J. Ellis', phone: '+15035550158', email: jordan.email }, 9, { source: { kind: 'webchat' } })
  add({ name: 'Élodie Marchand', email: 'elodie.m@example.com' }, 220, { status: 'closed', notes: 'Moved to Seattle.' })
  add({ name: '', phone: '+15035550131' }, 2, { status: 'new', source: { kind: 'missed_call' } })

  // These settings are kept for each phone number or address, so both get the values. They match
  // the preference and the fee exemption on the contact itself.
  for (const target of [grace.phone, grace.email]) {
    Object.assign(clientSettings(world, DEMO.practiceId, target), { no_email: true, fees_off: true })
  }
  Object.assign(paymentSettings(world, DEMO.practiceId), {
    missedVisitPolicy: { enabled: true, held: false },
    needs1557: true,
  })
}

export function contactsDemo({ world, router }: DemoService): Demo {
  return {
    title: 'Contacts',
    seed: () => seed(world),
    actions: () => [
      {
        label: 'Reply YES to the consent question',
        fields: [clientField],
        run: ({ from = '' }) =>
          replyYes(world, from) ? 'The consent shows on their contact.' : 'Ask for it on their contact first.',
      },
      {
        label: 'Refuse the next channel preference',
        // Sets up the 503 answer in advance. Nothing is refused until Kivo sends such a request.
        run: () => {
          router.fail('PUT /contacts/channel-prefs', { kind: 'answer', answer: refuse(503, 'UNAVAILABLE') })
          return 'The next “No texts” or similar won’t reach the service. Add a number to Grace to see it.'
        },
      },
    ],
  }
}
