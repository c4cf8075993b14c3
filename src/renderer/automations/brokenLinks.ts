import type { Missing } from '#renderer/practice/reminders/sending.ts'
import type { JourneySettings } from '#shared/automations/clientJourney.ts'
import type { Packet } from '#shared/packets.ts'

import type { BookingPage } from './bookingPages.ts'

interface BrokenLink extends Missing {
  /** To whoever turns the message on. */
  first: string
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

/** What is wrong with the packet that a message links to. `packets` is undefined while nobody knows them. */
export function brokenPacket(
  packetId: string | null | undefined,
  packets: readonly Pick<Packet, 'bundle_id' | 'enabled'>[] | undefined,
): BrokenLink | null {
  if (!packetId) return PACKET_NEEDED
  const packet = packets?.find(({ bundle_id }) => bundle_id === packetId)
  if (!packets || packet?.enabled) return null
  if (!packet) return PACKET_GONE
  return {
    text: 'Its packet’s link is off',
    first: 'The link of its packet is off. Turn that on first, or pick another packet.',
    detail: 'Clients get a link that doesn’t open. Turn the packet’s link on, or pick another packet.',
    action: 'Open the packet',
    path: `/forms/packets/${encodeURIComponent(packetId)}`,
  }
}

/** The same for the booking page of the client journey. */
export function brokenPage(
  { booking_form_id: id }: Pick<JourneySettings, 'booking_form_id'>,
  pages: readonly BookingPage[] | null | undefined,
): BrokenLink | null {
  if (!id) return PAGE_NEEDED
  return !pages || pages.some((page) => page.id === id) ? null : PAGE_GONE
}
