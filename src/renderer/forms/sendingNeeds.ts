import { readIsInNameOf } from '#renderer/data/clients/isInNameOf.ts'
import { formsOf } from '#renderer/data/clients/whoWrote.ts'
import { needsOfEach, type Need, type NeedSource, type Removable } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { tidyPayer } from '#shared/clients/contactPayments.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { mayBeNamed, mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import { ALL_ROWS } from '#shared/forms/formsInbox.ts'
import type { SentRow } from '#shared/forms/formsSent.ts'
import type { Packet } from '#shared/forms/packets.ts'
import { apptInZone } from '#shared/time/day.ts'
import { andList, plural } from '#shared/values/words.ts'

import { tabOf } from './sent/sentWords.ts'

/** Whether the client would still have to fill it out. A form may have been taken out of its packet since. */
async function isIn({ id, packet_id }: SentRow, thing: Removable, packets: readonly Packet[]): Promise<boolean> {
  if (packets.some(({ bundle_id }) => bundle_id === packet_id)) return true
  const items = thing.kind === 'form' ? (await window.kivo.formsSent.get(id))?.items : []
  return !!items?.some(({ form_id, status }) => form_id === thing.id && status === 'pending')
}

async function waitingClients(thing: Removable, packets: readonly Packet[]): Promise<Need[]> {
  const waiting = await openSends()
  const areIn = await Promise.all(waiting.map((row) => isIn(row, thing, packets)))
  const names = waiting.filter((_row, place) => areIn[place]).map(({ recipient_name }) => recipient_name)
  if (names.length === 0) return []
  const who = names.length > 3 ? plural(names.length, 'client') : andList(names)
  return [{ text: `${who} got it by email and can’t finish then.`, path: '/forms/sent' }]
}

const openSends = async (): Promise<SentRow[]> =>
  (await window.kivo.formsSent.list()).filter((row) => tabOf(row, Date.now()) === 'waiting')

/** A family may share an address, so the name must fit too. */
interface Reminded {
  emails: readonly string[]
  isNamed: (name: string) => boolean
}

/** Where a client's forms may have gone: also to an address that they had then, and to a parent who pays. */
const formAddressesOf = ({ emails, former_emails = [], usually_paid_by }: PersonRecord): string[] =>
  [...emails, ...former_emails.map(({ email }) => email), tidyPayer(usually_paid_by)?.email ?? ''].filter(Boolean)

/** The service goes on reminding whoever was sent forms. */
async function remindersTo(
  clients: readonly Reminded[],
  text: (packet: string, client: string, due: number) => string,
): Promise<Need[]> {
  const reachable = clients.filter(({ emails }) => emails.length > 0)
  if (reachable.length === 0) return []
  return needsOfEach(await openSends(), async ({ id, packet_name, recipient_name, deadline_at }) => {
    const emails = reachable.filter(({ isNamed }) => isNamed(recipient_name)).flatMap((client) => client.emails)
    const to = emails.length > 0 && (await window.kivo.formsSent.get(id))?.recipient_email
    const path = `/forms/sent/${encodeURIComponent(id)}`
    const isTheirs = !!to && emails.some((email) => sameEmail(email, to))
    return isTheirs && { text: text(packet_name, recipient_name, Date.parse(deadline_at)), path }
  })
}

/** What a client has sent in outlives their contact. */
async function answersOf(client: PersonRecord): Promise<Need[]> {
  const { formsInbox, people } = window.kivo
  const [forms, contacts, owners] = await Promise.all([formsInbox.list(ALL_ROWS), people.list(), people.pastOwners()])
  const count = formsOf(client, forms, contacts, owners).length
  if (count === 0) return []
  const text = `${plural(count, 'form')} that they filled out ${count === 1 ? 'stays' : 'stay'} in the inbox.`
  return [{ text, path: '/forms/inbox' }]
}

/** Of the clients of visits that are cancelled. Whoever books by phone gives no address, but their contact has it. */
async function visitorsOf(clients: Extract<Removable, { kind: 'visits' }>['clients']): Promise<Reminded[]> {
  const contacts = await window.kivo.people.list()
  return clients.map(({ clientName, clientPhone, clientEmail }) => {
    const onPhone = contacts.filter(({ phones }) => phones.some((phone) => samePhone(phone, clientPhone)))
    const named = onPhone.filter((contact) => mayBeNamed(contact, clientName))
    const theirs = named.length > 0 ? named : onPhone
    return {
      emails: [...(clientEmail ? [clientEmail] : []), ...theirs.flatMap(formAddressesOf)],
      isNamed: (name) => mayBeSamePerson(clientName, name) || theirs.some((contact) => mayBeNamed(contact, name)),
    }
  })
}

const reminded = async (person: PersonRecord, emails: readonly string[]): Promise<Reminded[]> => [
  { emails, isNamed: await readIsInNameOf(person) },
]

/** Packets that contain a form, clients who are filling it or a packet out, and what a client has yet to fill out. */
export const sendingNeeds: NeedSource = async (thing) => {
  if (thing.kind === 'contact' && kivoConfig.practiceScope) {
    const reminders = remindersTo(
      await reminded(thing.person, formAddressesOf(thing.person)),
      (packet) => `They still get email reminders to fill out “${packet}”.`,
    )
    return (await Promise.all([reminders, answersOf(thing.person)])).flat()
  }
  if (thing.kind === 'visits' && kivoConfig.practiceScope) {
    const zone = await readPracticeZone().catch(() => null)
    return remindersTo(
      await visitorsOf(thing.clients),
      (packet, name, due) =>
        `${name} still has “${packet}” to fill out by ${apptInZone(due, zone)}. Change that date if they come later, or turn off the link.`,
    )
  }
  if (thing.kind === 'unwantedEmail')
    return remindersTo(
      await reminded(thing.person, thing.person.emails),
      (packet) => `They may still get email reminders to fill out “${packet}”. To stop them, turn off the link.`,
    )
  if (thing.kind === 'formerAddress')
    return remindersTo(
      await reminded(thing.person, [thing.id]),
      (packet) =>
        `Reminders to fill out “${packet}” still go to ${thing.id}. To change that, edit the client’s details in Sent.`,
    )
  if ((thing.kind !== 'form' && thing.kind !== 'packet') || !kivoConfig.practiceScope) return []
  const packets = (await window.kivo.formsPackets.list()).filter(({ bundle_id, items }) =>
    thing.kind === 'packet' ? bundle_id === thing.id : items.some(({ form_id }) => form_id === thing.id),
  )
  const containing = packets.map(({ bundle_id, name }) => ({
    text: `The packet “${name}” contains it.`,
    path: `/forms/packets/${encodeURIComponent(bundle_id)}`,
  }))
  return [...(thing.kind === 'form' ? containing : []), ...(await waitingClients(thing, packets))]
}
