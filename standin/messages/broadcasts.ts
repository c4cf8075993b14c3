/*
 * Answers a check that shows which proposed recipients of a line have opted out or are blocked,
 * and a broadcast that sends one body to many numbers. The broadcast first tests what refuses the
 * whole request, then sets aside single numbers with a reason, and hands the rest to sendText one
 * after another before it answers.
 */
import { emergencyCodeOf, samePhone } from '#shared/clients/phone.ts'
import { recordOf, textOf, textsIn } from '#shared/values/read.ts'
import { isBlocked } from '#standin/calls/history/blockedCalls.ts'
import { textsStoppedBy, unreachable } from '#standin/contacts/reach.ts'
import { ofLine } from '#standin/lines.ts'
import { limitReached, sendText, textingPaused } from '#standin/messages.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

/** One text to many. */
export function broadcastRoutes(world: World): Routes {
  const among = (numbers: string[], to: string) => numbers.some((one) => samePhone(one, to))

  return {
    'POST /lines/:id/sms/recipients/check': ofLine(world, (line, { body }) => {
      const recipients = textsIn(recordOf(body).recipients)
      const { optedOut } = unreachable(world, line.practiceId)
      return ok({
        opted_out: recipients.filter((to) => among(optedOut, to)),
        blocked: recipients.filter((to) => isBlocked(world, line.id, to)),
      })
    }),
    'POST /lines/:id/sms/broadcast': ofLine(world, (line, { body }, { person }) => {
      const { recipients, body: words, send_at } = recordOf(body)
      const numbers = textsIn(recipients)
      // One emergency number refuses the whole broadcast before a single text goes out, whereas an
      // opted-out or blocked number is merely left out further down.
      if (numbers.some((to) => emergencyCodeOf(to))) return refuse(422, 'emergency_text_refused')
      if (limitReached(world, line.practiceId).reached) return textingPaused()

      // The opt-out test comes first, so a number that is both opted out and blocked is listed
      // once, as opted_out.
      const skipped = numbers.flatMap((to) => {
        if (textsStoppedBy(world, line.practiceId, to)) return [{ to, reason: 'opted_out' }]
        return isBlocked(world, line.id, to) ? [{ to, reason: 'blocked' }] : []
      })
      const reachable = numbers.filter((to) => !skipped.some((one) => one.to === to))
      if (reachable.length === 0) return refuse(422, 'no_sendable_recipients')
      // A send_at that can't be parsed gives NaN, and || turns that into null.
      const text = { body: textOf(words), senderId: person.sub, sendAt: Date.parse(textOf(send_at)) || null }
      const results = reachable.map((to) => {
        const { telnyxId } = sendText(world, line, { to, ...text })
        return { to, ok: true, telnyx_message_id: telnyxId }
      })
      return ok({ ok: true, sent: results.length, failed: 0, skipped, texting_paused: false, results })
    }),
  }
}
