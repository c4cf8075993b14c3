import { useStore } from '#renderer/data/kept/createStore.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withPhonesNow, type VisitNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive } from '#renderer/data/visits/scheduleItems.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { BulkText } from '#shared/messages/bulkTexts.ts'
import { conversationId, SAID } from '#shared/messages/messages.ts'
import { addDay, dayOf } from '#shared/time/day.ts'

import { hasStarted } from './groupTextWords.ts'
import { foundCalls, isToCall, type FoundCalls } from './whoToCall.ts'

/** Those of the numbers that never got their text: a carrier refused it, or somebody stopped the sending before. */
async function readUnreached(item: BulkText, phones: readonly string[]): Promise<string[]> {
  const { line_id, created_at, send_at, status } = item
  const { listDecrypted, unreachedByTexts } = window.kivo.messages
  const since = Date.parse(created_at ?? '')
  const refused = (await unreachedByTexts()).flatMap((text) =>
    text.line_id === line_id && text.created_at >= since ? text.phones : [],
  )
  if (status !== 'cancelled') return refused

  const startedAt = Date.parse(send_at ?? '') || since
  // What the client wrote since, or was reminded of, doesn't tell them.
  const textsTo = async (phone: string) =>
    (await listDecrypted(conversationId(line_id, phone), { withoutFiles: true })).filter(
      (text) =>
        text.direction === 'outbound' && !text.automatic && SAID.includes(text.status) && text.created_at >= startedAt,
    )
  const texted = await Promise.all(phones.map(async (phone) => ((await textsTo(phone)).length > 0 ? phone : [])))
  return [...refused, ...phones.filter((phone) => !texted.includes(phone))]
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

/** What another computer found isn't known here, but the service lists what the text cancelled. */
function cancelledBy({ cancelled_appointments }: BulkText): FoundCalls | null {
  const { items } = cancelled_appointments
  const days = items.flatMap(({ starts_at }) => (starts_at ? dayOf(Date.parse(starts_at)) : [])).toSorted()
  const [from, to] = [days[0], days.at(-1)]
  return from && to ? { from, to, visits: items.map(({ id }) => id), toCall: [] } : null
}

/** The visits that a text about an absence concerns, as far as anybody can tell here. */
export function useFoundVisits(item: BulkText, lines: readonly LineRecord[]) {
  const found = useStore(foundCalls, (all) => all[item.id]) ?? cancelledBy(item)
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
    enabled: found !== null && (item.status !== 'cancelled' || hasStarted(item)),
    live: { signals: ['sms'] },
  }).data
}
