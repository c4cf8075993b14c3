import { useStore } from '#renderer/data/kept/createStore.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withPhonesNow, type VisitNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive } from '#renderer/data/visits/scheduleItems.ts'
import { samePhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { BulkText } from '#shared/messages/bulkTexts.ts'
import { addDay } from '#shared/time/day.ts'

import { hasStarted } from './groupTextWords.ts'
import { foundCalls, isToCall, type FoundCalls } from './whoToCall.ts'

/** Those of the numbers that never got their text: a carrier refused it, or somebody stopped the sending before. */
async function readUnreached({ line_id, created_at, status }: BulkText, phones: readonly string[]): Promise<string[]> {
  const since = Date.parse(created_at ?? '')
  const [refused, conversations] = await Promise.all([
    window.kivo.messages.unreachedByTexts(),
    window.kivo.conversations.listAll(),
  ])
  const refusedPhones = refused.flatMap((text) =>
    text.line_id === line_id && text.created_at >= since ? text.phones : [],
  )
  const texted = conversations.filter((one) => one.line_id === line_id && (one.last_message_at ?? 0) >= since)
  const isTexted = (phone: string) => texted.some(({ contact_phone }) => samePhone(contact_phone, phone))
  return [...refusedPhones, ...(status === 'cancelled' ? phones.filter((phone) => !isTexted(phone)) : [])]
}

async function readFound(item: BulkText, calls: FoundCalls, lines: readonly LineRecord[]) {
  const { rows, incomplete } = await readVisits(lines, { from: addDay(calls.from, -1), to: addDay(calls.to) })
  // Somebody may have booked just before it went out.
  const ids = [...calls.visits, ...item.cancelled_appointments.items.map(({ id }) => id)]
  const found = (await withPhonesNow(rows.filter(({ id }) => ids.includes(id)))).toSorted(
    (one, other) => one.start - other.start,
  )
  const phones = found.flatMap(({ clientPhone }) => clientPhone ?? [])
  const unreached = hasStarted(item) ? await readUnreached(item, phones) : []
  return {
    cancelled: found.filter(({ status }) => !isLive(status)),
    booked: found.filter(({ status }) => isLive(status)),
    incomplete,
    isToCall: (visit: VisitNow) => isToCall(visit, calls, unreached),
  }
}

/** The visits that this computer found for a text about an absence. Undefined for one that was written elsewhere, or undone. */
export function useFoundVisits(item: BulkText, lines: readonly LineRecord[]) {
  const found = useStore(foundCalls, (all) => all[item.id])
  return useLoad({
    key: [
      'messages',
      'foundVisits',
      item.id,
      item.status,
      item.cancelled_appointments.count,
      lines.map(({ id }) => id),
    ],
    load: async () => (found ? readFound(item, found, lines) : null),
    enabled: found !== undefined && (item.status !== 'cancelled' || hasStarted(item)),
    live: { signals: ['sms'] },
  }).data
}
