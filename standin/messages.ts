import { randomUUID } from 'node:crypto'

import { emergencyCodeOf } from '#shared/clients/phone.ts'
import { recordOf, textOf } from '#shared/values/read.ts'

import { textsStoppedBy } from './contacts/reach.ts'
import { addEnvelope, envelopes, phoneHash, sealedToLine, tellOf, type Envelope } from './envelopes.ts'
import { ofLine, type Line } from './lines.ts'
import { ok, refuse, type Answer, type Routes } from './router.ts'
import type { World } from './world.ts'

/** A text that the practice sent. Its words are in its sealed copy alone. */
interface SentText {
  msgId: string
  lineId: string
  toHash: string
  telnyxId: string
  envelopeId: string
  media: number
  /** When it is to go out; null for those that went at once. */
  sendAt: number | null
  cancelled: boolean
  /** A carrier has it. */
  isTaken?: boolean
  /** The carrier has said what became of it. */
  settled?: boolean
}

export interface Media {
  mime: string
  size: number
  data_b64: string
  filename: string
}

interface Outgoing {
  to: string
  body: string
  /** Who wrote it. Missing for a text that the service sends by itself. */
  senderId?: string
  msgId?: string
  media?: Media[]
  sendAt?: number | null
}

const STOPPED = {
  opted_out: 'This client replied STOP, so they can’t be texted.',
  channel_pref: 'This client asked for no texts.',
}

export const sentTexts = (world: World) => world.feature<SentText[]>('sentTexts', () => [])

/** Numbers whose carriers refuse texts, such as landlines. They take a text at first, and report the failure afterwards. */
export const landlines = (world: World) => world.feature<string[]>('landlines', () => [])

/** Whether a practice has used up the day's texts. */
export const limitReached = (world: World, practiceId: string) =>
  (world.feature<Record<string, { reached: boolean }>>('textingLimits', () => ({}))[practiceId] ??= { reached: false })

export const textingPaused = () => refuse(429, 'texting_paused', {}, 'Your practice has reached today’s texting limit.')

/** Plays a client who texts the practice. The words are sealed to the line before anything here keeps them. */
export function textFromClient(
  world: World,
  lineId: string,
  { from, body, media, meta = {}, ...envelope }: { from: string; body: string; media?: Media[] } & Partial<Envelope>,
): Envelope {
  const sealed = sealedToLine(world, lineId, { direction: 'inbound', from_number: from, body, media })
  return addEnvelope(world, lineId, {
    type: 'sms_message',
    meta: { direction: 'inbound', ...meta },
    from_hash: phoneHash(from),
    ...sealed,
    ...envelope,
  })
}

/** Sends a text once for each id, and puts its copy on the line's feed. */
export function sendText(
  world: World,
  line: Line,
  { to, body, senderId, msgId = randomUUID(), media = [], sendAt = null }: Outgoing,
): SentText {
  const known = sentTexts(world).find((one) => one.msgId === msgId)
  if (known) return known
  const telnyxId = randomUUID()
  const later = sendAt === null ? {} : { send_at: new Date(sendAt).toISOString() }
  const copy = addEnvelope(world, line.id, {
    envelope_id: `sms_out_${msgId}`,
    type: 'sms_message',
    meta: { direction: 'outbound', delivery_status: sendAt === null ? 'sent' : 'scheduled', ...later },
    ...sealedToLine(world, line.id, {
      direction: 'outbound',
      from_number: line.number,
      to_number: to,
      ...(senderId && { sender_id: senderId }),
      body,
      ...(media.length > 0 ? { media } : {}),
      ...later,
      ...(sendAt === null ? {} : { telnyx_message_id: telnyxId }),
    }),
  })
  const text: SentText = {
    msgId,
    lineId: line.id,
    toHash: phoneHash(to),
    telnyxId,
    envelopeId: copy.envelope_id,
    media: media.length,
    sendAt,
    cancelled: false,
  }
  sentTexts(world).push(text)
  return text
}

function setDelivery(world: World, { envelopeId }: SentText, delivery_status: string): void {
  const copy = envelopes(world).find((one) => one.envelope_id === envelopeId)
  if (!copy || copy.meta.delivery_status === delivery_status) return
  copy.meta.delivery_status = delivery_status
  tellOf(world, copy)
}

/** Lets every scheduled text go out whose time has come, and reports what the carriers say of it a moment later. */
function sendWhatIsDue(world: World): void {
  const refusing = landlines(world).map(phoneHash)
  for (const text of sentTexts(world)) {
    if (text.settled || !hasLeft(world, text)) continue
    const isLeaving = text.sendAt !== null && !text.isTaken
    text.isTaken = true
    text.settled = !isLeaving
    setDelivery(world, text, isLeaving ? 'sent' : refusing.includes(text.toHash) ? 'failed' : 'delivered')
  }
}

const hasLeft = (world: World, { sendAt, cancelled }: SentText) => !cancelled && (sendAt ?? 0) <= world.now()

export function messageRoutes(world: World): Routes {
  // Pictures wait here for their text; nothing keeps them in the clear.
  const uploads = new Map<string, Media>()
  setInterval(() => sendWhatIsDue(world), 1000).unref()

  function refusalOf({ practiceId }: Line, to: string): Answer | null {
    // An e-mail address or a name that texted the practice; a short code can be answered.
    if (/[^\d+().\s-]/.test(to)) return refuse(422, 'invalid_number', {}, 'This sender can’t get texts.')
    const stoppedBy = textsStoppedBy(world, practiceId, to)
    if (stoppedBy) return refuse(422, stoppedBy, {}, STOPPED[stoppedBy])
    return limitReached(world, practiceId).reached ? textingPaused() : null
  }

  function sendOne(line: Line, senderId: string, body: unknown): Answer {
    const { to, body: words, msg_id, media_urls, send_at } = recordOf(body)
    const media = Array.isArray(media_urls) ? media_urls.flatMap((url) => uploads.get(textOf(url)) ?? []) : []
    if (!textOf(to) || !textOf(msg_id) || (!textOf(words).trim() && media.length === 0))
      return refuse(422, 'INVALID_BODY')
    if (emergencyCodeOf(textOf(to))) {
      return refuse(422, 'emergency_number', {}, 'Texts can’t reach emergency services. Call instead.')
    }
    const isKnown = sentTexts(world).some((one) => one.msgId === msg_id)
    const refusal = isKnown ? null : refusalOf(line, textOf(to))
    if (refusal) return refusal
    const sendAt = textOf(send_at) ? Date.parse(textOf(send_at)) : null
    const text = { to: textOf(to), body: textOf(words), msgId: textOf(msg_id), senderId, media, sendAt }
    sendText(world, line, text)
    // The sealed copy on the feed has the provider's id.
    return ok()
  }

  return {
    'POST /lines/:id/sms/send': ofLine(world, (line, { body }, { person }) => sendOne(line, person.sub, body)),
    'DELETE /lines/:id/sms/scheduled/:text': ofLine(world, (line, { params }) => {
      const text = sentTexts(world).find((one) => one.telnyxId === params.text && one.lineId === line.id)
      if (!text) return refuse(404, 'NOT_FOUND')
      if (hasLeft(world, text)) return refuse(409, 'already_sent')
      text.cancelled = true
      setDelivery(world, text, 'cancelled')
      return ok()
    }),
    'POST /lines/:id/messages/mark-read': ofLine(world, () => ok()),
    'POST /lines/:id/media/upload': ofLine(world, (_line, { body }) => {
      const { data_b64, mime, filename } = recordOf(body)
      const size = Buffer.from(textOf(data_b64), 'base64').length
      if (size === 0) return refuse(422, 'INVALID_BODY')
      const media_url = `${world.origin()}/media/${randomUUID()}`
      uploads.set(media_url, { mime: textOf(mime), size, data_b64: textOf(data_b64), filename: textOf(filename) })
      return ok({ media_url, size })
    }),
  }
}
