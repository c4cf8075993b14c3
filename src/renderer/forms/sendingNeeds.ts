/*
 * Tells what still depends on a contact, a form or a packet that is to be removed, as sentences
 * with a path to the place concerned. Forms and packets look for clients who are still waiting to
 * finish, and forms also name the packets that contain them. Contacts are matched by address
 * against open sends and the inbox. Everything is read from the bridge at the time of asking.
 */
import { addressesEverOf, isAmong } from '#renderer/data/clients/addresses.ts'
import { needsOfEach, type Need, type NeedsByKind, type Removable } from '#renderer/data/needs/removable.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { ALL_ROWS } from '#shared/forms/formsInbox.ts'
import type { SentRow } from '#shared/forms/formsSent.ts'
import type { Packet } from '#shared/forms/packets.ts'
import { andList, plural } from '#shared/values/words.ts'

import { tabOf } from './sent/sentWords.ts'

/** Whether the client would still have to fill it out. A form may have been taken out of its packet since. */
async function isIn({ id, packet_id }: SentRow, thing: Removable, packets: readonly Packet[]): Promise<boolean> {
  // Enough for a send of one of these packets, and it saves reading the send.
  if (packets.some(({ bundle_id }) => bundle_id === packet_id)) return true
  // Reached by a form that was sent by itself or has left its packet since: only the send's own
  // items tell. For a packet there is nothing more to look up.
  const items = thing.kind === 'form' ? (await window.kivo.formsSent.get(id))?.items : []
  return !!items?.some(({ form_id, status }) => form_id === thing.id && status === 'pending')
}

async function waitingClients(thing: Removable, packets: readonly Packet[]): Promise<Need[]> {
  const waiting = await openSends()
  const areIn = await Promise.all(waiting.map((row) => isIn(row, thing, packets)))
  const names = waiting.filter((_row, place) => areIn[place]).map(({ recipient_name }) => recipient_name)
  if (names.length === 0) return []
  // Up to three names are spelled out; from four on, only the number is given.
  const who = names.length > 3 ? plural(names.length, 'client') : andList(names)
  return [{ text: `${who} got it by email and can’t finish then.`, path: '/forms/sent' }]
}

/**
 * The tab depends on the clock as well as the row, so the answer can change without a change to
 * the send.
 */
const openSends = async (): Promise<SentRow[]> =>
  (await window.kivo.formsSent.list()).filter((row) => tabOf(row, Date.now()) === 'waiting')

/** The service goes on reminding whoever was sent forms. */
const remindersTo = async (addresses: readonly string[]): Promise<Need[]> =>
  needsOfEach(await openSends(), async ({ id, packet_name, recipient_name }) => {
    // The list has no phone or email, so each open send is read by itself. Null means that it is
    // gone or went to somebody else.
    const sent = await window.kivo.formsSent.get(id)
    if (!sent || !isAmong(addresses, sent.recipient_phone, sent.recipient_email)) return null
    const text = `${recipient_name} still gets email reminders to fill out “${packet_name}”.`
    return { text, path: `/forms/sent/${encodeURIComponent(id)}` }
  })

/** What was sent in outlives the contact. */
async function submissionsFrom(addresses: readonly string[]): Promise<Need[]> {
  const forms = await window.kivo.formsInbox.list(ALL_ROWS)
  const count = forms.filter(({ phone, email }) => isAmong(addresses, phone, email)).length
  if (count === 0) return []
  const text = `${plural(count, 'form')} from their number or address ${count === 1 ? 'stays' : 'stay'} in the inbox.`
  return [{ text, path: '/forms/inbox' }]
}

const needs: NeedsByKind = {
  async contact({ person }) {
    const addresses = addressesEverOf(person)
    return (await Promise.all([remindersTo(addresses), submissionsFrom(addresses)])).flat()
  },
  async form(thing) {
    // These packets serve twice: each is a need of its own, and a send of any of them counts as a
    // send of the form.
    const packets = (await window.kivo.formsPackets.list()).filter(({ items }) =>
      items.some(({ form_id }) => form_id === thing.id),
    )
    const containing = packets.map(({ bundle_id, name }) => ({
      text: `The packet “${name}” contains it.`,
      path: `/forms/packets/${encodeURIComponent(bundle_id)}`,
    }))
    return [...containing, ...(await waitingClients(thing, packets))]
  },
  async packet(thing) {
    const packets = await window.kivo.formsPackets.list()
    return waitingClients(
      thing,
      packets.filter(({ bundle_id }) => bundle_id === thing.id),
    )
  },
}

/**
 * Without the practice scope, nothing is looked up for any of the kinds.
 */
export const sendingNeeds = kivoConfig.practiceScope ? needs : {}
