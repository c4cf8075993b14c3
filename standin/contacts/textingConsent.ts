import { randomUUID } from 'node:crypto'

import { DAY_MS } from '#shared/time/day.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import { linesOf } from '#standin/lines.ts'
import { sendText, textFromClient } from '#standin/messages.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import { signedIn, timestamp, type World } from '#standin/world.ts'

import { textsStoppedBy } from './reach.ts'

const SCRIPT = {
  version: 'verbal_script_v1',
  text: 'May we text you at this number about your appointments and payments? Message and data rates may apply, and you can reply STOP at any time. You don’t have to agree to get care from us.',
  covers_payments: true,
}
const QUESTION = 'May we text you about appointments and payments? Reply YES to agree, or STOP to opt out.'
const ASK_LIFETIME_MS = 7 * DAY_MS

interface Ask {
  id: string
  practiceId: string
  lineId: string
  phone: string
  at: number
  agreed: boolean
}

const asks = (world: World) => world.feature<Ask[]>('consentAsks', () => [])

/** Plays a client who answers the consent question. False if nobody asked them. */
export function replyYes(world: World, phone: string): boolean {
  const ask = asks(world).findLast((one) => one.phone === phone && !one.agreed)
  if (!ask) return false
  ask.agreed = true
  const texting_consent = { ask_id: ask.id, wording_version: 'ask_text_v1', recorded_at: timestamp(world) }
  textFromClient(world, ask.lineId, { from: phone, body: 'YES', meta: { texting_consent } })
  return true
}

export function textingConsentRoutes(world: World): Routes {
  return {
    'GET /contacts/texting-consent/script': signedIn(world, () => ok(SCRIPT)),
    'POST /contacts/texting-consent/ask': signedIn(world, ({ body }, { practiceId, person }) => {
      const phone = textOf(recordOf(body).phone)
      const line = linesOf(world, practiceId, person.sub).find(({ id }) => id === recordOf(body).line_id)
      if (!line) return refuse(403, 'FORBIDDEN')
      const earlier = asks(world).filter((one) => one.practiceId === practiceId && one.phone === phone)
      const stoppedBy = textsStoppedBy(world, practiceId, phone)
      if (stoppedBy) return refuse(409, stoppedBy.toUpperCase())
      if (earlier.some(({ agreed }) => agreed)) return refuse(409, 'CONSENT_RECORDED')
      if (earlier.some(({ at }) => world.now() - at < DAY_MS)) return refuse(429, 'ASKED_RECENTLY')

      asks(world).push({ id: randomUUID(), practiceId, lineId: line.id, phone, at: world.now(), agreed: false })
      sendText(world, line, { to: phone, body: QUESTION })
      return ok({ expires_at: new Date(world.now() + ASK_LIFETIME_MS).toISOString() })
    }),
  }
}
