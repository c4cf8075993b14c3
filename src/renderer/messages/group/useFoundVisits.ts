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
import { foundCalls, type FoundCalls } from './whoToCall.ts'

/** The numbers that never got their text: a carrier refused it, or somebody stopped the sending before. */
async function readUnreached({ line_id, created_at, status }: BulkText): Promise<(phone: string) => boolean> {
  const since = Date.parse(created_at ?? '')
  const [refused, conversations] = await Promise.all([
    window.kivo.messages.unreachedByTexts(),
    window.kivo.conversations.listAll(),
  ])
  const phones = refused.flatMap((text) => (text.line_id === line_id && text.created_at >= since ? text.phones : []))
  const texted = conversations.filter((one) => one.line_id === line_id && (one.last_message_at ?? 0) >= since)
  return (phone) =>
    phones.some((one) => samePhone(one, phone)) ||
    (status === 'cancelled' && !texted.some(({ contact_phone }) => samePhone(contact_phone, phone)))
}

async function readFound(item: BulkText, { from, to, visits, toCall }: FoundCalls, lines: readonly LineRecord[]) {
  const { rows } = await readVisits(lines, { from: addDay(from, -1), to: addDay(to) })
  // Somebody may have booked just before it went out.
  const ids = [...visits, ...item.cancelled_appointments.items.map(({ id }) => id)]
  const found = (await withPhonesNow(rows.filter(({ id }) => ids.includes(id)))).toSorted(
    (one, other) => one.start - other.start,
  )
  const isUnreached = hasStarted(item) ? await readUnreached(item) : () => false
  return {
    cancelled: found.filter(({ status }) => !isLive(status)),
    booked: found.filter(({ status }) => isLive(status)),
    isToCall: ({ id, clientPhone }: VisitNow) => toCall.includes(id) || (!!clientPhone && isUnreached(clientPhone)),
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
