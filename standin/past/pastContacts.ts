/*
 * Fills the contact list with people from earlier years and blocks one of their numbers. `seed`
 * saves each of them with an age in days, so the list has a history, and some point to the
 * colleague who left. It also looks up the practice's lines, released ones included, for the
 * block. The family's number and the clients are exported, so that other records can be about the
 * same people.
 */
import type { ContactPayload } from '#shared/clients/contacts.ts'
import { blocks } from '#standin/calls/history/blockedCalls.ts'
import { savePerson } from '#standin/contacts/people.ts'
import { contactOf } from '#standin/demo/contactsDemo.ts'
import type { Demo, DemoService } from '#standin/demo/demo.ts'
import { DAY, DEMO, minutesAgo } from '#standin/demo/demoPractice.ts'
import { lineRecords, releasedLines } from '#standin/lines.ts'
import type { World } from '#standin/world.ts'

import { FORMER } from './formerColleagues.ts'

/** Of a mother and her daughter. It ends like an emergency call. */
export const FAMILY_PHONE = '+15035550911'

/**
 * Two of them share a phone, so a number alone doesn't tell who is calling. Two have no name, and
 * one of those can be reached only by email.
 */
export const PAST_CLIENTS = {
  samira: { name: 'Samira Haddad', phone: FAMILY_PHONE },
  lena: { name: 'Lena Haddad', phone: FAMILY_PHONE, email: 'lena.haddad@example.com' },
  siobhan: { name: 'Siobhán O’Brien', phone: '+15035550132' },
  kate: { name: "Kate O'Neill", phone: '+15035550133' },
  yulia: { name: 'Юлия Ковальчук', phone: '+15035550134' },
  inaki: { name: 'Iñaki Muñoz', phone: '+15035550135' },
  nameless: { name: '', phone: '+15035550136' },
  emailOnly: { name: '', email: 'h.winter@example.com' },
  tomas: { name: 'Tomas Weller', phone: '+15035550137' },
  blocked: { name: 'Victor Lang', phone: '+15035550138' },
}

function seed(world: World): void {
  // Hands back what `savePerson` returns, which the merged contact below needs.
  const add = (
    client: (typeof PAST_CLIENTS)[keyof typeof PAST_CLIENTS],
    days: number,
    more?: Partial<ContactPayload>,
  ) => savePerson(world, DEMO.practiceId, contactOf(client, minutesAgo(world, days * DAY), more))
  const { samira, lena, siobhan, kate, yulia, inaki, nameless, emailOnly, tomas, blocked } = PAST_CLIENTS

  add(samira, 300, { tags: ['Weekly'] })
  add(lena, 30, { notes: 'Shares her mother’s phone.' })
  add(siobhan, 210, { assigned_to: FORMER.sub })
  add(kate, 190)
  add(yulia, 150)
  add(inaki, 120)
  add(nameless, 90, { status: 'new', source: { kind: 'missed_call' } })
  add(emailOnly, 80, { status: 'new', source: { kind: 'webchat' } })
  add(blocked, 60, { status: 'closed' })

  // Two contacts of one client were merged: one took the other's number and note, the other is gone.
  add(tomas, 500, {
    phones: [tomas.phone, '+15035550140'],
    notes: 'Prefers afternoons.\n\nNew mobile since May.',
  })
  // The merged contact stays as a record without content: marked as deleted, with no ciphertext
  // and no hashes to match. Its number now belongs to `tomas` as his second.
  Object.assign(add({ name: 'T. Weller', phone: '+15035550140' }, 200), {
    deleted: true,
    ciphertext_b64: null,
    match_hashes: [],
  })

  // Released lines are included only if they were added before this runs.
  const lineIds = [...lineRecords(world), ...releasedLines(world)]
    .filter(({ practiceId }) => practiceId === DEMO.practiceId)
    .map(({ id }) => id)
  // The block is 59 days old, a day younger than the contact it concerns.
  blocks(world).push({
    practiceId: DEMO.practiceId,
    number: blocked.phone,
    lineIds,
    source: 'settings',
    by: FORMER.name,
    at: minutesAgo(world, 59 * DAY),
  })
}

export const pastContacts = ({ world }: DemoService): Demo => ({ title: 'Past contacts', seed: () => seed(world) })
