/*
 * Finds built-in messages whose welcome packet or booking page no longer exists, and returns a
 * short text under the key of each. useMissing takes the packet id from the given automations, and
 * findMissing compares it and the booking page id with the current lists.
 */
import { readBookingPages } from '#renderer/automations/bookingPages.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import type { BuiltinAutomation, BuiltinKey } from '#shared/emailAutomations.ts'

type Missing = { readonly [Key in BuiltinKey]?: string }

async function findMissing(packetId: string | null | undefined): Promise<Missing> {
  const { clientJourney, formsPackets } = window.kivo
  // One failed read rejects the whole load, so a partial result never passes for a finding.
  const [packets, journey, pages] = await Promise.all([
    packetId ? formsPackets.list() : null,
    clientJourney.getSettings(),
    readBookingPages(),
  ])
  const pageId = journey?.booking_form_id
  // An id counts as gone when no entry matches it, which includes an empty list. Without an id the
  // check is skipped and its key is left out.
  return {
    ...(packets?.every(({ bundle_id }) => bundle_id !== packetId) && { welcome_packet: 'Its packet was deleted' }),
    ...(pageId && pages.every(({ id }) => id !== pageId) && { client_journey: 'Its booking page is gone' }),
  }
}

/** The messages that send a link to something that is gone. Empty while nobody can tell. */
export function useMissing(builtins: readonly BuiltinAutomation[]): Missing {
  const packetId = builtins.find(({ key }) => key === 'welcome_packet')?.settings.bundle_id
  return useLoad({ key: ['automations', 'missing', packetId], load: () => findMissing(packetId) }).data ?? {}
}
