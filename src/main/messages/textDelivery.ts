import { linePath } from '#main/core/api/paths.ts'
import type { FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { isDecision, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { MessageStatus } from '#shared/messages/messages.ts'
import { recordOf, textOrNull, textsIn } from '#shared/values/read.ts'

import type { TextFiles } from './textFilesCore.ts'
import type { OutgoingRow, ThreadsStore } from './threadsStore.ts'

/** The service's id for a text is what follows this prefix. */
const ID_PREFIX = 'sms_out_'
export const textId = (messageId: string) => ID_PREFIX + messageId
export const messageIdOf = (textId: string) => textId.replace(ID_PREFIX, '')

export interface TextDeliveryDeps {
  store: Pick<ThreadsStore, 'settle'>
  fields: Pick<FieldEncryption, 'decryptField' | 'decryptFieldFor'>
  files: Pick<TextFiles, 'upload'>
  request: ApiRequest
}

/** What goes to the service; every attempt of one text is the same. */
export interface Outgoing {
  id: string
  lineId: string
  to: string
  body: string
  mediaUrls: string[]
  sendAt: number | null
}

export interface Attempt {
  answer: ServiceAnswer
  /** The status that the response implies. */
  outcome: MessageStatus
  /** The text's status: its copy on the feed may say more than the response. */
  status: MessageStatus
  /** The names of files that it went out without. */
  unattached: string[]
}

/** Submits a stored text to the service, which sends it only once however often it is submitted. */
export function createTextDelivery({ store, fields, files, request }: TextDeliveryDeps) {
  const onTheirWay = new Set<string>()

  async function openText(practiceId: string, row: OutgoingRow): Promise<Outgoing> {
    const body = await fields.decryptField(practiceId, row.body_enc)
    const media = row.attachments_enc && (await fields.decryptFieldFor(practiceId, 'attachments', row.attachments_enc))
    return {
      id: row.id,
      lineId: row.line_id,
      to: row.contact_phone,
      body: body.toString(),
      mediaUrls: media ? textsIn(JSON.parse(media.toString())) : [],
      sendAt: row.send_at,
    }
  }

  async function deliver(text: Outgoing, isNew: boolean, isCurrent: () => boolean): Promise<Attempt> {
    onTheirWay.add(text.id)
    try {
      const scheduled = text.sendAt !== null
      const media = await files.upload(text, isCurrent)
      const whole = media ? { ...text, mediaUrls: media.urls } : text
      const isEmpty = !whole.body.trim() && whole.mediaUrls.length === 0
      const latest = media?.failure ?? (isEmpty ? NOTHING_LEFT : await ask(whole, isCurrent))
      // A failed retry doesn't undo what an earlier request may have scheduled.
      const answer: ServiceAnswer =
        isNew || !scheduled || isDecision(latest) ? latest : { ...latest, outcome: 'unknown' }
      const outcome = statusAfter(answer, scheduled)
      const telnyxId = scheduled ? providerIdIn(answer) : null
      const status = (isCurrent() && store.settle(text.id, outcome, telnyxId)) || outcome
      return { answer, outcome, status, unattached: media?.refused ?? [] }
    } finally {
      onTheirWay.delete(text.id)
    }
  }

  async function ask(text: Outgoing, isCurrent: () => boolean): Promise<ServiceAnswer> {
    const { id, lineId, to, body, mediaUrls, sendAt } = text
    const path = linePath(lineId, '/sms/send')
    const call = {
      method: 'POST',
      body: {
        to,
        body,
        msg_id: messageIdOf(id),
        ...(mediaUrls.length > 0 ? { media_urls: mediaUrls } : {}),
        ...(sendAt === null ? {} : { send_at: new Date(sendAt).toISOString() }),
      },
      refusals: ['texting_paused'],
    }
    const answer = ofService(await request(path, call))
    if (answer.outcome !== 'unknown' || !isCurrent()) return answer
    // A retry reveals what became of the first request.
    const second = ofService(await request(path, call))
    return isDecision(second) ? second : answer
  }

  return { openText, deliver, isOnItsWay: (id: string) => onTheirWay.has(id) }
}

export type TextDelivery = ReturnType<typeof createTextDelivery>

/** A text without words, none of whose files the service takes. */
const NOTHING_LEFT: ServiceAnswer = {
  status: 422,
  outcome: 'refused',
  data: { error: { message: 'None of the files could be attached' } },
}

const providerIdIn = ({ data }: ServiceAnswer) => textOrNull(recordOf(data).telnyx_message_id)

/** After a proxy's refusal, the client may still have the text. */
const ofService = (answer: ServiceAnswer): ServiceAnswer =>
  answer.outcome === 'refused' && answer.status !== 401 && !isDecision(answer)
    ? { ...answer, outcome: 'unknown' }
    : answer

function statusAfter(answer: ServiceAnswer, scheduled: boolean): MessageStatus {
  if (answer.outcome === 'done') return scheduled ? 'scheduled' : 'sent'
  if (isDecision(answer)) return 'rejected'
  // It may be scheduled: its copy on the feed will tell. Nothing sends it again at the wrong time.
  if (scheduled) return answer.outcome === 'unknown' ? 'pending' : 'rejected'
  return 'failed'
}
