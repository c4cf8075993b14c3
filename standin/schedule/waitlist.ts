/*
 * Lists the people waiting for a time, removes them, and offers them openings by text. Entries are
 * reached through the signed-in practice, so an id from another practice is answered as not found.
 * An offer to one person texts straight away if asked to; an offer of an opening goes to the first
 * few in line, holds texts back during quiet hours, and can be run dry to see the outcome. Either
 * kind of offer changes the stored entries in place.
 */
import { randomUUID } from 'node:crypto'

import { addDay, apptLabel, dayOf, formatDate } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { textsStoppedBy } from '#standin/contacts/reach.ts'
import { lineAnswer, lineRecords, type Line } from '#standin/lines.ts'
import { sendText } from '#standin/messages.ts'
import { messagingSettingsOf } from '#standin/practice/messagingSettings.ts'
import { zoneOf } from '#standin/practice/practiceDetails.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

import { momentIn } from './openTimes.ts'
import { calendarIdOf, ofPractice, practiceIdOf, settingsOf, waitlist, type Waiting } from './records.ts'

/**
 * How many entries from the front of the list each choice reaches. A choice not listed here
 * reaches nobody, through the fallback to 0 where it is read.
 */
const REACH: Record<string, number> = { first: 1, first_3: 3, everyone: Infinity }

/** When texts may go out again; null outside quiet hours. */
function quietUntil(world: World, practiceId: string): number | null {
  const { quiet_hours } = messagingSettingsOf(world, practiceId)
  const timezone = zoneOf(world, practiceId)
  const [today, time] = [dayOf(world.now(), timezone), formatDate(world.now(), 'clock24', timezone)]
  // Start and end bound the hours in which texts may go, despite the name. With 08:00 and 20:00, a
  // text at 08:00 goes out, while 07:59 and 20:00 are quiet. The times are compared as 24-hour
  // text.
  if (!quiet_hours.enabled || (time >= quiet_hours.start && time < quiet_hours.end)) return null
  // Before the start, the wait ends today; after the end, it ends tomorrow. With those hours,
  // 06:30 waits until 08:00 the same day and 21:00 until 08:00 the next.
  return momentIn(timezone, time < quiet_hours.start ? today : addDay(today), quiet_hours.start)
}

function offerWords(world: World, line: Line, slotStart?: number) {
  const practice = world.records.practices.find(({ id }) => id === line.practiceId)
  // A start that is absent, or that didn't parse and came in as NaN, is falsy and gets the general
  // wording.
  const what = slotStart
    ? `A time opened up on ${apptLabel(slotStart, settingsOf(line)?.timezone)}`
    : 'Times are open this week'
  const book = `Book at https://forms.kivo.example/${practice?.slug}/book`
  return {
    sms_text: `${practice?.name}: ${what}. ${book} Reply STOP to opt out.`,
    email_subject: `An opening at ${practice?.name}`,
    email_text: `${what}. Whoever books first gets it. ${book}`,
  }
}

export function waitlistRoutes(world: World): Routes {
  const entriesOf = (practiceId: string) => waitlist(world).filter(ofPractice(world, practiceId))
  // Changes the stored entry itself. Once offer_texted is true it stays so, even if a later offer
  // goes without a text.
  const markOffered = (entry: Waiting, texted: boolean) =>
    Object.assign(entry, {
      status: 'offered',
      offered_at: timestamp(world),
      offer_texted: texted || entry.offer_texted,
    })

  /** A booking page has no line, so its texts go from the practice's first one. */
  const senderOf = (practiceId: string, lineId: unknown) =>
    lineRecords(world).find((line) => line.practiceId === practiceId && line.id === (lineId ?? line.id))

  // Gives the first reason that applies, or null when the person can be texted. The number is
  // checked first because the opt-out lookup needs it.
  function whyNoText(line: Line, { client_phone }: Waiting): string | null {
    if (!client_phone) return 'no_number'
    if (!lineAnswer(world, line).sms_enabled) return 'sms_not_enabled'
    return textsStoppedBy(world, line.practiceId, client_phone) ? 'opted_out' : null
  }

  const text = (line: Line, { client_phone }: Waiting, body: string, sendAt: number | null = null) =>
    sendText(world, line, { to: textOf(client_phone), body, sendAt })

  return {
    'GET /scheduling/waitlist': signedIn(world, (_request, { practiceId }) =>
      ok({ entries: entriesOf(practiceId).map((entry) => ({ ...entry, can_text: !!entry.client_phone })) }),
    ),
    'POST /scheduling/waitlist/:id/offer': signedIn(world, ({ params, body }, { practiceId }) => {
      const entry = entriesOf(practiceId).find(({ id }) => id === params.id)
      const line = senderOf(practiceId, entry?.line_id)
      if (!entry || !line) return refuse(404, 'NOT_FOUND', {}, 'They’re no longer on the waitlist.')
      const wanted = recordOf(body).text === true
      // Null covers two cases, that no text was asked for and that nothing stands in its way, so
      // texted has to check wanted as well.
      const reason = wanted ? whyNoText(line, entry) : null
      const texted = wanted && !reason
      if (texted) text(line, entry, offerWords(world, line).sms_text)
      // The entry counts as offered even when no text could go; the answer carries the reason.
      markOffered(entry, texted)
      return ok({ texted, reason })
    }),
    'POST /scheduling/waitlist/:id/remove': signedIn(world, ({ params }, { practiceId }) => {
      const entry = entriesOf(practiceId).find(({ id }) => id === params.id)
      if (!entry) return refuse(404, 'NOT_FOUND', {}, 'They’re no longer on the waitlist.')
      // Works on the stored array, because entriesOf returns a filtered one whose splicing would
      // change nothing.
      waitlist(world).splice(waitlist(world).indexOf(entry), 1)
      return ok()
    }),
    'POST /scheduling/waitlist/offer-opening': signedIn(world, ({ body }, { practiceId }) => {
      const { line_id = null, form_id = null, mode, slot_start = null, who, channels, dry_run = false } = recordOf(body)
      const { sms, email } = recordOf(channels)
      const line = senderOf(practiceId, line_id)
      // The practice must have a line to send from, the calendar must belong to the practice, and
      // a line's calendar must have settings. A booking page's calendar has no such settings
      // check.
      if (!line || practiceIdOf(world, { line_id, form_id }) !== practiceId || (line_id && !settingsOf(line)))
        return refuse(404, 'NO_CALENDAR', {}, 'Booking isn’t set up for this calendar.')
      // Entries already offered a time are passed over here, so a second run reaches the next
      // people in line.
      const waiting = entriesOf(practiceId).filter(
        (one) => calendarIdOf(one) === (line_id ?? form_id) && one.status === 'waiting',
      )
      const preview = offerWords(world, line, Date.parse(textOf(slot_start)))
      const waitUntil = quietUntil(world, practiceId)
      const send_at = waitUntil && new Date(waitUntil).toISOString()
      const goes = { status: dry_run ? 'ready' : 'sent' }

      // Decides the outcome without sending, so a dry run and a real one report by the same rules.
      // Without a readable number the result asks for an offer from a device, since the contact is
      // sealed to the line.
      function textResult(entry: Waiting) {
        const reason = line && whyNoText(line, entry)
        if (!sms) return { status: 'not_requested' }
        if (reason === 'no_number') return { status: 'needs_device_offer', reason: 'sealed_to_line' }
        if (reason) return { status: 'failed', reason, message: 'They can’t be texted from this line.' }
        return send_at ? { status: 'queued', send_at } : goes
      }

      // The list is in order of joining. With five waiting, 'first_3' offers to three, and the
      // answer reports waiting 5 and offered 3.
      const results = waiting.slice(0, REACH[textOf(who)] ?? 0).map((entry, index) => {
        const bySms = textResult(entry)
        const byEmail = entry.client_email ? goes : { status: 'skipped', reason: 'no_email' }
        if (!dry_run && ['sent', 'queued'].includes(bySms.status)) text(line, entry, preview.sms_text, waitUntil)
        // Here a queued text doesn't set offer_texted; only one reported as 'sent' does.
        if (!dry_run) markOffered(entry, bySms.status === 'sent')
        const { id, source } = entry
        return { id, source, position: index + 1, sms: bySms, email: email ? byEmail : { status: 'not_requested' } }
      })
      return ok({
        offer_id: dry_run ? null : randomUUID(),
        dry_run,
        mode,
        who,
        slot_start,
        line_id,
        form_id,
        waiting: waiting.length,
        offered: results.length,
        quiet_hours: waitUntil !== null,
        texts_wait_until: send_at,
        preview,
        results,
      })
    }),
  }
}
