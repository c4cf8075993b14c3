import { setTimeout as wait } from 'node:timers/promises'

import type { FieldEncryption } from '#main/core/fieldEncryptionCore.ts'
import { createInTurn } from '#main/core/inTurn.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import { linePath } from '#main/lines/lineAnswers.ts'
import type { MessageStatus, SentMessage } from '#shared/messages.ts'
import { listOf, recordOf, textOrNull } from '#shared/read.ts'

import type { MessagesStore, OutgoingRow } from './messagesStore.ts'
import { conversationId, normalizePhone } from './textRules.ts'

/** The service knows a text by what follows. */
const ID_PREFIX = 'sms_out_'
const RETRY_BATCH = 5
const RETRY_PAUSE_MS = 500
const DAY_MS = 86_400_000

const TEXT = {
  tooMany: 'SMS rate limit reached. Please wait a moment and try again.',
  notSent: "The message wasn't sent. Please try again.",
  unreached: "Couldn't reach Kivo. The message will be sent again when the app reconnects.",
  notScheduled: "Couldn't reach Kivo. The text wasn't scheduled. Try again.",
  unknown: 'Kivo can’t tell if this text went out. If it didn’t, it will be sent when the app reconnects.',
  unknownScheduled: 'Kivo can’t tell if this text was scheduled. Look at this conversation before you try again.',
}

export interface SendTextsDeps {
  store: MessagesStore
  fields: Pick<FieldEncryption, 'encryptField' | 'decryptField' | 'encryptFieldFor' | 'decryptFieldFor'>
  request: ApiRequest
  /** Rejects when nobody is signed in. */
  session: () => Promise<{ practiceId: string }>
  epochGuard: () => () => boolean
  textSent: (to: string, at: number) => void
  now: () => number
  newId: () => string
  info: LogEvent
  warn: LogEvent
}

/** What goes to the service; every attempt of one text is the same. */
interface Outgoing {
  id: string
  lineId: string
  to: string
  body: string
  mediaUrls: string[]
  sendAt: number | null
}

export interface RetryOptions {
  /** This text alone. */
  messageId?: string | undefined
  /** Nobody pressed anything: what failed more than a day ago stays where it is. */
  unasked?: boolean | undefined
}

/** Sends texts from this computer. Each is stored before it goes out, so that none is lost and none goes out twice. */
export function createSendTexts({ store, fields, request, session, now, info, warn, ...deps }: SendTextsDeps) {
  const inTurn = createInTurn()
  let retrying: Promise<number> | null = null

  async function send(
    lineId: string,
    toPhone: string,
    body: string,
    mediaUrls: string[] = [],
    sendAt?: string | null,
  ): Promise<SentMessage> {
    if (!lineId) throw new Error('No line selected')
    if (!toPhone) throw new Error('No phone number provided')
    if (!body.trim() && mediaUrls.length === 0) throw new Error('Message body or attachment required')
    const isCurrent = deps.epochGuard()
    const { practiceId } = await session()
    const time = Date.parse(sendAt ?? '')
    const wish = { lineId, to: toPhone, body, mediaUrls, sendAt: Number.isFinite(time) ? time : null }
    const conversation = conversationId(lineId, toPhone)
    const createdAt = now()
    const text = await inTurn(conversation, async () => {
      const earlier = await findUnsettled(practiceId, conversation, wish)
      if (earlier) store.renew(earlier.id, createdAt)
      return earlier ?? keep(practiceId, conversation, wish, { createdAt, isCurrent })
    })

    const answer = await deliver(text)
    const scheduled = text.sendAt !== null
    const outcome = statusAfter(answer, scheduled)
    const telnyxId = scheduled ? textOrNull(recordOf(answer.data).telnyx_message_id) : null
    const status = (isCurrent() && store.settle(text.id, outcome, telnyxId)) || outcome
    if (answer.outcome === 'done' && !scheduled && isCurrent()) deps.textSent(toPhone, now())
    // Its copy on the feed may have told meanwhile that it went out.
    const failure = status === outcome && answer.outcome !== 'done' ? failureOf(answer, scheduled) : null
    if (failure) logFailure(text, answer)
    return {
      id: text.id,
      conversation_id: conversation,
      direction: 'outbound',
      body,
      sender_id: null,
      sender_verified: 0,
      status,
      created_at: createdAt,
      send_at: text.sendAt,
      error_message: failure?.message ?? null,
      error_code: failure?.code ?? null,
    }
  }

  async function keep(
    practiceId: string,
    conversation: string,
    wish: Omit<Outgoing, 'id'>,
    { createdAt, isCurrent }: { createdAt: number; isCurrent: () => boolean },
  ): Promise<Outgoing> {
    const text = { id: ID_PREFIX + deps.newId(), ...wish }
    const { mediaUrls } = wish
    const bodyEnc = await fields.encryptField(practiceId, wish.body)
    // Beside a count of none, so that no thread takes the addresses for the pictures themselves.
    const media =
      mediaUrls.length > 0 && (await fields.encryptFieldFor(practiceId, 'attachments', JSON.stringify(mediaUrls)))
    if (!isCurrent()) throw new Error('No active session')
    store.addPending({
      id: text.id,
      conversation_id: conversation,
      line_id: wish.lineId,
      contact_phone: wish.to,
      contact_phone_norm: normalizePhone(wish.to),
      body_enc: bodyEnc,
      attachments_enc: media || null,
      created_at: createdAt,
      send_at: wish.sendAt,
    })
    return text
  }

  /**
   * As long as nobody knows whether a text went out, the same words to the same client are that text: pressing "Send"
   * again must not text them twice.
   */
  async function findUnsettled(practiceId: string, conversation: string, wish: Omit<Outgoing, 'id'>) {
    for (const row of store.unsettledTo(conversation, now() - DAY_MS)) {
      const text = await opened(practiceId, row).catch(() => null)
      const same = text && text.body === wish.body && text.sendAt === wish.sendAt
      if (same && text.mediaUrls.join() === wish.mediaUrls.join()) return text
    }
    return null
  }

  async function opened(practiceId: string, row: OutgoingRow): Promise<Outgoing> {
    const body = await fields.decryptField(practiceId, row.body_enc)
    const media = row.attachments_enc && (await fields.decryptFieldFor(practiceId, 'attachments', row.attachments_enc))
    return {
      id: row.id,
      lineId: row.line_id,
      to: row.contact_phone,
      body: body.toString(),
      mediaUrls: media ? listOf(JSON.parse(media.toString())).flatMap((url) => textOrNull(url) ?? []) : [],
      sendAt: row.send_at,
    }
  }

  async function deliver({ id, lineId, to, body, mediaUrls, sendAt }: Outgoing): Promise<ServiceAnswer> {
    const call = {
      method: 'POST',
      body: {
        to,
        body,
        msg_id: id.replace(ID_PREFIX, ''),
        ...(mediaUrls.length > 0 ? { media_urls: mediaUrls } : {}),
        ...(sendAt === null ? {} : { send_at: new Date(sendAt).toISOString() }),
      },
      refusals: ['texting_paused'],
    }
    const path = linePath(lineId, '/sms/send')
    const answer = await request(path, call)
    // The service sends a text once, however often it hears of it: asking again tells what became of the first request.
    return answer.outcome === 'unknown' ? request(path, call) : answer
  }

  function logFailure({ id, sendAt }: Outgoing, { status, outcome }: ServiceAnswer): void {
    const msg_id = id.replace(ID_PREFIX, '')
    if (status === 0) warn('sms_send_error', { msg_id, error: outcome })
    else warn('sms_send_failed', { msg_id, status, scheduled: sendAt !== null })
  }

  /** Gives the number of texts that went out. */
  function retryFailed({ messageId, unasked = false }: RetryOptions = {}): Promise<number> {
    if (messageId) return retry(() => [store.failedOne(messageId) ?? []].flat())
    retrying ??= retry(() => store.failed(unasked ? now() - DAY_MS : 0, RETRY_BATCH)).finally(() => (retrying = null))
    return retrying
  }

  async function retry(pick: () => OutgoingRow[]): Promise<number> {
    const isCurrent = deps.epochGuard()
    const { practiceId } = await session()
    const rows = pick()
    let retried = 0
    for (const [index, row] of rows.entries()) {
      if (!isCurrent()) break
      const result = await sendAgain(practiceId, row, isCurrent)
      if (result === 'stop') break
      if (result === 'sent') retried += 1
      if (result !== 'refused' && index < rows.length - 1) await wait(RETRY_PAUSE_MS)
    }
    if (retried > 0) info('sms_retry_completed', { retried, total: rows.length })
    return retried
  }

  async function sendAgain(practiceId: string, row: OutgoingRow, isCurrent: () => boolean) {
    const text = await opened(practiceId, row).catch(() => null)
    if (!text || !isCurrent()) return 'failed'
    const answer = await deliver(text)
    const { status, outcome } = answer
    const msg_id = row.id.replace(ID_PREFIX, '')
    if (outcome === 'notSent' && status === 429) {
      warn('sms_retry_rate_limited', { msg_id })
      return 'stop'
    }
    if (outcome !== 'done' && outcome !== 'refused') return 'failed'
    if (isCurrent()) store.settle(row.id, statusAfter(answer, false))
    if (outcome === 'done') return 'sent'
    warn('sms_retry_refused', { msg_id, status })
    return 'refused'
  }

  return { send, retryFailed }
}

function statusAfter({ outcome }: ServiceAnswer, scheduled: boolean): MessageStatus {
  if (outcome === 'done') return scheduled ? 'scheduled' : 'sent'
  if (outcome === 'refused') return 'rejected'
  // It may be scheduled: its copy on the feed will tell. Nothing sends it again at the wrong time.
  if (scheduled) return outcome === 'unknown' ? 'pending' : 'rejected'
  return 'failed'
}

function failureOf(
  { status, outcome, data }: ServiceAnswer,
  scheduled: boolean,
): { message: string; code: string | null } {
  if (outcome === 'unknown') return { message: scheduled ? TEXT.unknownScheduled : TEXT.unknown, code: 'UNKNOWN' }
  const error = recordOf(recordOf(data).error)
  if (status === 0) return { message: scheduled ? TEXT.notScheduled : TEXT.unreached, code: null }
  const given = textOrNull(error.message)?.trim()
  return { message: given || (status === 429 ? TEXT.tooMany : TEXT.notSent), code: textOrNull(error.code) }
}
