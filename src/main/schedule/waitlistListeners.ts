/*
 * Turns waitlist signals into events and, when a time opens up that somebody waits for, into a
 * desktop notice. Importing the module registers the listener. The event is made from the message
 * alone, while the notice also needs the stored line and a look at the line's open times.
 */
import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { linesService } from '#main/lines/linesService.ts'
import { idIn, noticeKeyOf, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'
import { dayOf } from '#shared/time/day.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { textOf, textOrNull } from '#shared/values/read.ts'

const storedLines = createLinesStore(getDb)

export function waitlistEvent({ line_id, event, slot_start }: SignalMessage): SignalEnvelopeEvent {
  const lineId = idIn(line_id)
  // Any other kind of event still tells which line changed, but without details.
  if (event !== 'opening' && event !== 'joined') return { type: 'waitlist', lineId }
  const slot = event === 'opening' && typeof slot_start === 'string' ? Date.parse(slot_start) : Number.NaN
  // The check must come first, because toISOString throws on an invalid date.
  const slotStart = Number.isNaN(slot) ? {} : { slotStart: new Date(slot).toISOString() }
  return { type: 'waitlist', lineId, event, ...slotStart }
}

/** `label` is null for a line that this computer doesn't know. */
export function waitlistNotice(message: SignalMessage, label: string | null): NotifyRequest | null {
  const { event, waiting } = message
  const lineId = textOrNull(message.line_id)
  // Anything but a finite number counts as 0, and fractions are rounded down: 2.7 gives 2.
  const count = typeof waiting === 'number' && Number.isFinite(waiting) ? Math.floor(waiting) : 0
  // A message without a line passes even when the label is null, and its text then names no line.
  if (event !== 'opening' || count < 1 || (lineId && label === null)) return null
  const people = count === 1 ? '1 person is' : `${count} people are`
  return {
    kind: 'other',
    title: 'A time opened up',
    body: `${people} on the waitlist${lineId ? ` for ${label}` : ''}.`,
    routeTo: '/schedule?view=waitlist',
    ...(lineId ? { lineId } : {}),
    ...noticeKeyOf(message),
  }
}

/** A visit that is cancelled because its day is closed leaves no time that could be offered. */
async function isOffered({ line_id, slot_start }: SignalMessage): Promise<boolean> {
  const [lineId, at] = [idIn(line_id), Date.parse(textOf(slot_start))]
  // Without a line or a readable time there is nothing to look up, so the notice is not held back.
  if (!lineId || Number.isNaN(at)) return true
  const { scheduleService } = await import('./scheduleService.ts')
  const { data } = await linesService.getScheduling(lineId)
  // Open times are read by day, and it must be the day in the line's time zone: 23:30 UTC on 26
  // December is already the 27th in Berlin.
  const times = await scheduleService.openTimes(lineId, dayOf(at, textOrNull(data?.timezone) ?? undefined))
  // Moments are compared, not texts, since the same time can be written with different offsets.
  // Null, when there are no times to read, lets the notice through.
  return !times || times.slots.some(({ start, available }) => available && Date.parse(start) === at)
}

onSignal('scheduling_waitlist', {
  event: waitlistEvent,
  notice: async (message) => {
    const line = storedLines.get(textOf(message.line_id))
    // A known line with an empty label becomes "your line", because null is kept for a line that
    // isn't stored here.
    const notice = waitlistNotice(message, line ? lineLabel(line) || 'your line' : null)
    // While the times can't be read, somebody may still want to look.
    return notice && (await isOffered(message).catch(() => true)) ? notice : null
  },
  noticeFailed: 'waitlist_notice_failed',
})
