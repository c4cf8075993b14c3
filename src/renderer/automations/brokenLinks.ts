/*
 * Finds the first reason why a message’s packet link or the client journey wouldn’t work, and
 * returns it ready worded, or null. The checks run from nothing picked, through deleted, to
 * problems inside the thing picked, so one problem shows at a time. Null also covers what isn’t
 * known yet: data that is still loading is never reported as broken.
 */
import { packetProblems } from '#renderer/forms/packets/packetWords.ts'
import type { Missing } from '#renderer/practice/reminders/sending.ts'
import type { JourneySettings } from '#shared/automations/clientJourney.ts'
import type { Packet, PacketFormOption } from '#shared/forms/packets.ts'

import type { BookingPage } from './bookingPages.ts'

interface BrokenLink extends Missing {
  /** Keeps the message from being turned on, and says why. */
  first?: string
}

const PACKET_NEEDED: BrokenLink = {
  text: 'No packet picked',
  first: 'Pick the packet to send, then turn it on.',
  detail: 'Pick the packet to send. Clients get nothing until then.',
}
const PACKET_GONE: BrokenLink = {
  text: 'Its packet was deleted',
  first: 'Its packet was deleted. Pick another, then turn it on.',
  detail: 'Clients get a link that leads nowhere. Pick another packet.',
}
const PAGE_NEEDED: BrokenLink = {
  text: 'No booking page picked',
  first: 'Pick the booking page to send, then turn it on.',
  detail: 'Pick the booking page to send. New clients get no answer until then.',
}
const PAGE_GONE: BrokenLink = {
  text: 'Its booking page is gone',
  first: 'Its booking page is gone. Pick another, then turn it on.',
  detail: 'New clients get a link that leads nowhere. Pick another booking page.',
}
/**
 * It has no `first`, so unlike the others it doesn’t keep the journey from being turned on.
 */
const NO_INQUIRY_FORM: BrokenLink = {
  text: 'No form starts it',
  detail: 'New clients get no answer until a published form is marked “New client inquiry”, in its settings.',
  action: 'Open My forms',
  path: '/forms/my-forms',
}

/** What is wrong with the packet that a message links to. `packets` and `forms` are undefined while nobody knows them. */
export function brokenPacket(
  packetId: string | null | undefined,
  packets: readonly Pick<Packet, 'bundle_id' | 'enabled' | 'items' | 'items_loaded'>[] | undefined,
  forms: PacketFormOption[] | undefined,
): BrokenLink | null {
  // Needs no list, so a missing choice is reported even while the packets are still unknown.
  if (!packetId) return PACKET_NEEDED
  const packet = packets?.find(({ bundle_id }) => bundle_id === packetId)
  if (!packets) return null
  if (!packet) return PACKET_GONE
  // The id is encoded so that a slash in it can’t split the path.
  const open = { action: 'Open the packet', path: `/forms/packets/${encodeURIComponent(packetId)}` }
  if (!packet.enabled)
    return {
      text: 'Its packet’s link is off',
      first: 'The link of its packet is off. Turn that on first, or pick another packet.',
      detail: 'Clients get a link that doesn’t open. Turn the packet’s link on, or pick another packet.',
      ...open,
    }
  // Until the items are loaded, an empty list doesn’t prove that the packet is empty.
  if (!packet.items_loaded) return null
  if (packet.items.length === 0)
    return {
      text: 'Its packet is empty',
      first: 'Its packet has no forms. Add one first, or pick another packet.',
      detail: 'Clients get a link without any form. Add one to the packet, or pick another.',
      ...open,
    }
  if (!forms || packetProblems(packet, forms) === 0) return null
  return {
    text: 'Clients can’t finish its packet',
    first: 'A form in its packet was deleted or isn’t published. Change the packet first, or pick another.',
    detail: 'A form in its packet was deleted or isn’t published. Publish it, or take it out of the packet.',
    ...open,
  }
}

/** The same for the booking page of the client journey, and for the forms that start it. */
export function brokenJourney(
  { booking_form_id: id }: Pick<JourneySettings, 'booking_form_id'>,
  pages: readonly BookingPage[] | null | undefined,
  inquiryForms: readonly string[] | null,
): BrokenLink | null {
  if (!id) return PAGE_NEEDED
  // With unknown pages the optional call gives undefined and the check is passed over. A known but
  // empty list makes `every` true, so a picked id counts as gone.
  if (pages?.every((page) => page.id !== id)) return PAGE_GONE
  // Null means the forms aren’t known, and only a known list of length 0 is a problem.
  return inquiryForms?.length === 0 ? NO_INQUIRY_FORM : null
}
