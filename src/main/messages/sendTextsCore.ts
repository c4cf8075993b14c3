import type { LogEvent } from '#main/core/logEvent.ts'
import type { FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { ServiceAnswer } from '#main/core/signedInRequest.ts'
import { senderKey } from '#shared/clients/phone.ts'
import { conversationId, type SentMessage } from '#shared/messages/messages.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { errorIn, textOrNull } from '#shared/values/read.ts'

import { messageIdOf, textId, type Outgoing, type TextDelivery } from './textDelivery.ts'
import type { TextFilesStore } from './textFilesStore.ts'
import type { ThreadsStore } from './threadsStore.ts'

const TEXT = {
  tooMany: 'SMS rate limit reached. Please wait a moment and try again.',
  notSent: "The message wasn't sent. Please try again.",
  unreached: "Couldn't reach Kivo. The message will be sent again when the app reconnects.",
  notScheduled: "Couldn't reach Kivo. The text wasn't scheduled. Try again.",
  unknown: 'Kivo can’t tell if this text went out. If it didn’t, it will be sent when the app reconnects.',
  unknownScheduled: 'Kivo can’t tell if this text was scheduled. Look at this conversation before you try again.',
}

export interface SendTextsDeps {
  store: Pick<ThreadsStore, 'addPending' | 'renew' | 'unsettledTo'>
  files: Pick<TextFilesStore, 'claim' | 'of'>
  delivery: TextDelivery
  fields: Pick<FieldEncryption, 'encryptField' | 'encryptFieldFor'>
  /** Rejects when nobody is signed in. */
  requireSession: () => Promise<{ practiceId: string }>
  epochGuard: () => () => boolean
  textSent: (to: string, at: number) => void
  /** The service is out of reach, overloaded or broken, and nothing else may tell when it is back. */
  unreached: () => void
  now: () => number
  newId: (isReply: boolean, isScheduled: boolean) => string
  warn: LogEvent
}

interface Intent extends Omit<Outgoing, 'id'> {
  /** What `keepFile` gave for each file. */
  fileIds: string[]
  isReply: boolean
}

/** Sends texts from this computer. Each is stored before it goes out, so that none is lost and none goes out twice. */
export function createSendTexts({ store, delivery, fields, requireSession, now, warn, ...deps }: SendTextsDeps) {
  const inTurn = createInTurn()

  async function send(
    lineId: string,
    toPhone: string,
    body: string,
    mediaUrls: string[] = [],
    sendAt?: string | null,
    fileIds: string[] = [],
    isReply = true,
  ): Promise<SentMessage> {
    if (!lineId) throw new Error('No line selected')
    if (!toPhone) throw new Error('No phone number provided')
    if (!body.trim() && mediaUrls.length + fileIds.length === 0) throw new Error('Message body or attachment required')
    const isCurrent = deps.epochGuard()
    const { practiceId } = await requireSession()
    const time = Date.parse(sendAt ?? '')
    const intent = {
      lineId,
      to: toPhone,
      body,
      mediaUrls,
      sendAt: Number.isFinite(time) ? time : null,
      fileIds,
      isReply,
    }
    const conversation = conversationId(lineId, toPhone)
    const createdAt = now()
    const { text, isNew } = await inTurn(conversation, async () => {
      const earlier = await findUnsettled(practiceId, conversation, intent)
      if (earlier) store.renew(earlier.id, createdAt)
      const text = earlier ?? (await keep(practiceId, conversation, intent, { createdAt, isCurrent }))
      return { text, isNew: !earlier }
    })

    // A text may have waited for its turn until after a sign-out, when nobody sees any more what becomes of it.
    if (!isCurrent()) throw new Error('No active session')

    const { answer, outcome, status, unattached } = await delivery.deliver(text, isNew, isCurrent)
    const scheduled = text.sendAt !== null
    if (answer.outcome === 'done' && !scheduled && isCurrent()) deps.textSent(toPhone, now())
    // After a 401, the next sign-in sends it.
    if (['failed', 'pending'].includes(status) && answer.status !== 401) deps.unreached()
    // Its copy on the feed may have confirmed meanwhile that it was sent.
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
      unattached,
      error_message: failure?.message ?? null,
      error_code: failure?.code ?? null,
    }
  }

  async function keep(
    practiceId: string,
    conversation: string,
    intent: Intent,
    { createdAt, isCurrent }: { createdAt: number; isCurrent: () => boolean },
  ): Promise<Outgoing> {
    const { mediaUrls, fileIds } = intent
    const text = { id: textId(deps.newId(intent.isReply, intent.sendAt !== null)), ...intent }
    const bodyEnc = await fields.encryptField(practiceId, intent.body)
    // Stored with an attachment count of 0, so that no thread mistakes the URLs for the pictures.
    const media =
      mediaUrls.length + fileIds.length > 0 &&
      (await fields.encryptFieldFor(practiceId, 'attachments', JSON.stringify(mediaUrls)))
    if (!isCurrent()) throw new Error('No active session')
    deps.files.claim(text.id, fileIds)
    store.addPending({
      id: text.id,
      conversation_id: conversation,
      line_id: intent.lineId,
      contact_phone: intent.to,
      contact_phone_norm: senderKey(intent.to),
      body_enc: bodyEnc,
      attachments_enc: media || null,
      created_at: createdAt,
      send_at: intent.sendAt,
    })
    return text
  }

  /**
   * While a text's outcome is unknown, the same body to the same client is that text: pressing "Send" again must not
   * send it twice.
   */
  async function findUnsettled(practiceId: string, conversation: string, intent: Intent) {
    // Nobody can tell here whether two pictures are the same.
    if (intent.fileIds.length > 0) return null
    for (const row of store.unsettledTo(conversation, now() - DAY_MS)) {
      const text = await delivery.openText(practiceId, row).catch(() => null)
      const same =
        text && deps.files.of(text.id).length === 0 && text.body === intent.body && text.sendAt === intent.sendAt
      if (same && text.mediaUrls.join() === intent.mediaUrls.join()) return text
    }
    return null
  }

  function logFailure({ id, sendAt }: Outgoing, { status, outcome }: ServiceAnswer): void {
    const msg_id = messageIdOf(id)
    if (status === 0) warn('sms_send_error', { msg_id, error: outcome })
    else warn('sms_send_failed', { msg_id, status, scheduled: sendAt !== null })
  }

  return { send }
}

function failureOf(
  { status, outcome, data }: ServiceAnswer,
  scheduled: boolean,
): { message: string; code: string | null } {
  if (outcome === 'unknown') return { message: scheduled ? TEXT.unknownScheduled : TEXT.unknown, code: 'UNKNOWN' }
  const error = errorIn(data)
  if (status === 0) return { message: scheduled ? TEXT.notScheduled : TEXT.unreached, code: null }
  const given = textOrNull(error.message)?.trim()
  return { message: given || (status === 429 ? TEXT.tooMany : TEXT.notSent), code: textOrNull(error.code) }
}
