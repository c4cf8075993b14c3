import type { Need } from '#renderer/data/needs/removable.ts'
import { onlyReaderWords } from '#renderer/lines/lineWords.ts'
import { addDay } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

/** Whether somebody is away for days on end, and what only they read waits too long. */
export const isAwayForDays = (daysOff: readonly string[]): boolean =>
  daysOff.some((day) => daysOff.includes(addDay(day, 2)))

/** Whether whoever writes will read that somebody is away. */
async function hasAwayMessage(lineId: string): Promise<boolean> {
  const { enabled, out_of_office } = recordOf(await window.kivo.lines.getAutoReply(lineId).catch(() => null))
  const away = recordOf(out_of_office)
  return enabled === true && away.enabled === true && Date.parse(textOf(away.ends_at)) > Date.now()
}

/** Says so if one person alone reads a line's texts. */
export async function readOnlyReader(lineId: string): Promise<string | null> {
  // Without an answer, the visits that stay booked must still be named.
  const [ringing, colleagues] = await Promise.all([
    window.kivo.lineControls.ringing(lineId).catch(() => null),
    window.kivo.users.list().catch(() => []),
  ])
  // Somebody who works alone can do no more.
  if (colleagues.length < 2 && (await hasAwayMessage(lineId))) return null
  return onlyReaderWords(ringing?.people ?? [], colleagues)
}

/** Time off closes a line's calendar, and clients go on writing to the line. */
export async function unreadDuringTimeOff(lineId: string, days: readonly string[]): Promise<Need[]> {
  if (!isAwayForDays(days)) return []
  const text = await readOnlyReader(lineId)
  return text ? [{ text, path: `/lines/${encodeURIComponent(lineId)}` }] : []
}
