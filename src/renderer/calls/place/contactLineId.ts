import { samePhone } from '#shared/clients/phone.ts'
import { listOf, numberOrNull, recordOf, textOf } from '#shared/values/read.ts'

/** A source that can't be read is skipped: it must not keep anyone from calling. */
const rowsOf = async (read: Promise<unknown>) => listOf(await read.catch(() => [])).map(recordOf)

/** The line of the newest text with this number, or of the newest call on these lines. */
export async function contactLineId(phone: string, lineIds: readonly string[]): Promise<string | null> {
  const { conversations, calls } = window.kivo
  const isTheirs = (number: unknown) => samePhone(textOf(number), phone)
  let newest: { lineId: string; at: number } | undefined
  function consider(lineId: string, time: unknown) {
    const at = numberOrNull(time) ?? 0
    if (lineId && (!newest || at > newest.at)) newest = { lineId, at }
  }

  for (const row of await rowsOf(conversations.listAll()))
    if (isTheirs(row.contact_phone_norm || row.contact_phone)) consider(textOf(row.line_id), row.last_message_at)
  for (const row of await rowsOf(calls.listWith([phone])))
    if (lineIds.includes(textOf(row.line_id)) && (isTheirs(row.from_number) || isTheirs(row.to_number)))
      consider(textOf(row.line_id), row.created_at)
  return newest?.lineId ?? null
}
