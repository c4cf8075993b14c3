/*
 * Sends the photos of a secure chat in two steps. Queueing checks a photo, encrypts it and its
 * details for the local database, and stores a row with the status `sending`. Sending reads that
 * copy back, encrypts the bytes with the session key, uploads them and then posts a message that
 * points to the upload. The message id given at queueing ties the steps together, so a retry needs
 * nothing from the page again. Queueing throws when something is wrong, while a failed send is
 * reported as an answer with a reason.
 */
import type { putToStorage } from '#main/core/api/fileStorage.ts'
import { encryptBytes } from '#main/core/crypto/aesGcm.ts'
import { shortError } from '#main/core/logEvent.ts'
import { dataOf } from '#main/core/signedInRequest.ts'
import { requirePractice, type Practice, type SecureChatContext } from '#main/messages/secure/secureChatContext.ts'
import { saysOk, SECURE_CHAT_IMAGE_MAX_EDGE, sessionPath } from '#main/messages/secure/secureChatRecords.ts'
import type { MessageRow } from '#main/messages/secure/secureChatStore.ts'
import { failureOf, type SecureDelivery } from '#main/messages/secure/secureDeliveryCore.ts'
import type { SessionKeys } from '#main/messages/secure/sessionKeysCore.ts'
import { imageKindOf } from '#shared/files/imageKinds.ts'
import {
  isSent,
  safeImageName,
  SECURE_CHAT_IMAGE_MAX_BYTES,
  type PhotoSendAnswer,
  type PreparedImage,
} from '#shared/messages/secureChat.ts'
import { isRecordObject, recordOf, textOrNull } from '#shared/values/read.ts'

/** The photo that a page has prepared, read from its file. */
export type PhotoToSend = Omit<PreparedImage, 'file'> & { bytes: Uint8Array }

export interface SendPhotosDeps extends SecureChatContext {
  putToStorage: typeof putToStorage
}

/**
 * Accepts whole numbers from 1 up to the limit. A string, a fraction, NaN or 0 makes the photo
 * `bad_dimensions`.
 */
const isEdge = (pixels: unknown) =>
  typeof pixels === 'number' && Number.isInteger(pixels) && pixels >= 1 && pixels <= SECURE_CHAT_IMAGE_MAX_EDGE

/** Why a photo can't be sent, or null. */
function checkOutgoingImage(image: unknown): string | null {
  const { bytes, mime, width, height } = recordOf(image)
  if (!(bytes instanceof Uint8Array) || bytes.length === 0) return 'empty'
  if (bytes.length > SECURE_CHAT_IMAGE_MAX_BYTES) return 'too_large'
  if (mime !== 'image/jpeg' && mime !== 'image/png') return 'unsupported_type'
  // The type found in the bytes has to match the claimed one, so JPEG bytes sent as `image/png`
  // end here.
  if (imageKindOf(bytes) !== mime) return 'not_that_type'
  return isEdge(width) && isEdge(height) ? null : 'bad_dimensions'
}

const failed = (reason: string) => ({ ok: false, reason }) as const

export function createSendPhotos(deps: SendPhotosDeps, keys: SessionKeys, delivery: SecureDelivery) {
  const { request, store, now, newId, info, warn } = deps

  /** Keeps the photo, so that the thread shows it while it uploads. */
  async function queueImage(session_id: string, image: PhotoToSend, caption: string) {
    const practice = await requirePractice(deps)
    const problem = checkOutgoingImage(image)
    if (problem) throw new Error(`image_${problem}`)
    const { bytes, mime, width, height } = image
    // `blob_id` and `iv` stay empty until the message is sent. `sendSecureChatImage` then replaces
    // this whole record.
    const meta = { blob_id: '', iv: '', mime, size: bytes.length, width, height, name: safeImageName(image.name, mime) }
    const row = await practice.messageRow(
      { message_id: newId(), session_id, direction: 'provider', timestamp: now(), read_at: null, status: 'sending' },
      { body: caption.trim(), image: meta },
    )
    const imageEnc = await practice.encryptImage(bytes)
    // Encrypting takes time, and a sign-out or practice switch may come meanwhile. This throws
    // before anything is written for a practice that is no longer current.
    practice.assertCurrent()
    store.queueImage(row, imageEnc)
    return { message_id: row.message_id }
  }

  async function upload(sessionId: string, encrypted: Buffer) {
    const body = { kind: 'image', size_bytes: encrypted.length }
    const answer = await request(sessionPath(sessionId, '/attachments/upload-url'), { method: 'POST', body })
    const ticket = recordOf(dataOf(answer))
    const blob_id = textOrNull(ticket.blob_id)
    // Every part of the ticket is needed later: the id goes into the message, the address and
    // headers into the upload.
    if (!saysOk(ticket) || !blob_id || !textOrNull(ticket.upload_url) || !isRecordObject(ticket.upload_headers))
      return failed(`upload_url_${failureOf(answer)}`)
    const isStored = await deps.putToStorage(ticket, encrypted)
    return isStored ? ({ ok: true, blob_id } as const) : failed('upload_refused')
  }

  /** Uploads the photo, and returns the payload of the message that points to it. */
  async function prepareMessage(practice: Practice, row: MessageRow) {
    const stored = store.image(row.message_id)
    const [local, bytes] = [await practice.readMeta(row), stored && (await practice.readImage(stored.image_enc))]
    const caption = await practice.readText(row.body_enc)
    // An empty caption is valid, so only null, which means that the stored text didn't open,
    // counts as a failure.
    if (!local || !bytes || caption === null) return failed('local_copy_missing')
    const problem = checkOutgoingImage({ ...local, bytes })
    if (problem) return failed(problem)
    const key = await keys.recoverSessionKey(practice, row.session_id)
    if (!key) return failed('no_session_key')

    // Each attempt encrypts and uploads anew. The `iv` and the `blob_id` of one attempt belong
    // together, and mixing them across attempts would make the photo impossible to decrypt.
    const { iv, encrypted } = encryptBytes(key, bytes)
    const uploaded = await upload(row.session_id, encrypted)
    if (!uploaded.ok) return uploaded
    const meta = { ...local, blob_id: uploaded.blob_id, iv: iv.toString('base64') }
    // Spreading an empty caption adds nothing, so a photo without a caption is sent without
    // `body`.
    return { ok: true, key, meta, payload: { type: 'image', ...meta, ...(caption && { body: caption }) } } as const
  }

  async function sendSecureChatImage(practice: Practice, row: MessageRow): Promise<PhotoSendAnswer> {
    store.setSendStatus(row.message_id, 'sending')
    const message = await prepareMessage(practice, row)
    if (!message.ok) {
      delivery.markFailed(practice, row)
      return message
    }
    // Encrypted before the post: if this fails, no message has gone out yet, and after the answer
    // the new details can be stored without another wait.
    const metaEnc = await practice.encryptMeta(message.meta)
    const { answer, status } = await delivery.post(practice, message.key, row, message.payload)
    // `markFailed` isn't called here, because the status comes from `delivery.post`, and a message
    // whose answer was lost may still have arrived.
    if (!isSent(status)) return failed(`send_${failureOf(answer)}`)
    store.setImageMeta(row.message_id, metaEnc)
    info('secure_chat_image_sent', { message_id: row.message_id, bytes: message.meta.size })
    return { ok: true }
  }

  async function runImageSend(sessionId: string, message_id: string): Promise<PhotoSendAnswer> {
    const practice = await deps.practice()
    if (!practice) return failed('not_authenticated')
    const row = store.message(sessionId, message_id)
    if (row?.direction !== 'provider' || row.kind !== 'image') return failed('not_found')
    // A retry that comes after a success ends here, without a second upload or message.
    if (isSent(row.status)) return { ok: true }
    try {
      const sent = await sendSecureChatImage(practice, row)
      if (!sent.ok) warn('secure_chat_image_send_failed', { message_id, reason: sent.reason })
      return sent
    } catch (error) {
      // Without this, an error in the middle of an upload would leave the row at `sending`.
      delivery.markFailed(practice, row)
      warn('secure_chat_image_send_failed', { message_id, reason: 'error', error: shortError(error) })
      return failed('error')
    }
  }

  /** Also the retry of a photo that failed. */
  const sendQueuedImage = (sessionId: string, messageId: string) =>
    delivery.once(messageId, () => runImageSend(sessionId, messageId))

  return { queueImage, sendQueuedImage }
}
