/*
 * Reads what comes from outside into typed records: payloads of clients, opened session keys, and
 * the messages and sessions that the service lists. Bad input mostly doesn't throw: fields get a
 * fallback, and a message or session without an id becomes null. Keys are the exception and throw,
 * because a chat can't go on with half a key.
 */
import { z } from 'zod'

import { idInPath } from '#main/core/api/paths.ts'
import { quietly } from '#main/core/async/quietly.ts'
import {
  SECURE_CHAT_IMAGE_MAX_BYTES,
  SECURE_CHAT_STATUSES,
  safeImageName,
  type SecureChatSession,
  type SecureDirection,
} from '#shared/messages/secureChat.ts'
import { idOf, numberOrNull, oneOf, RECORD_ID, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { SESSION_KEY_BYTES, type EncryptedMessage } from './secureChatCrypto.ts'

export const SECURE_CHAT_IMAGE_MAX_EDGE = 20_000

export const SESSIONS_PATH = '/secure-chat/sessions'
/**
 * The rest is appended as it is, so it has to bring its own leading slash or question mark.
 */
export const sessionPath = (sessionId: string, rest: string) => `${SESSIONS_PATH}/${idInPath(sessionId)}${rest}`

/**
 * Only a literal true counts; a missing ok, 1 or 'true' doesn't.
 */
export const saysOk = (data: unknown): boolean => recordOf(data).ok === true

/**
 * The last four characters stay readable: '5550123' becomes '***0123', and '123' just '***'.
 */
export const maskPhone = (phone: string): string => (phone.length < 4 ? '***' : `***${phone.slice(-4)}`)

const edge = z.int().min(1).max(SECURE_CHAT_IMAGE_MAX_EDGE)
/**
 * Keys that aren't listed are stripped by zod, so a name in the payload can't slip into the
 * metadata unseen. Sixteen base64 characters in iv stand for 12 bytes.
 */
const receivedImage = z.object({
  blob_id: z.string().regex(RECORD_ID),
  mime: z.enum(['image/jpeg', 'image/png']),
  size: z.int().min(1).max(SECURE_CHAT_IMAGE_MAX_BYTES),
  width: edge,
  height: edge,
  iv: z.string().regex(/^[A-Za-z0-9+/]{16}={0,2}$/),
})

/** `blob_id` and `iv` are empty until an outgoing photo has been uploaded. */
export interface SecureChatImageMeta extends z.infer<typeof receivedImage> {
  name: string
}

export interface SecureChatPayload {
  body: string
  image?: SecureChatImageMeta
}

/** The client's page wrote this, so it may hold anything. */
export function decodeSecureChatPayload(json: string): SecureChatPayload {
  const payload = recordOf(quietly((): unknown => JSON.parse(json)))
  const body = textOf(payload.body)
  if (payload.type !== 'image') return { body }
  // One bad field drops the whole image but keeps the text: a photo 20001 wide is shown as its
  // caption, or as the placeholder if it has none.
  const { data } = receivedImage.safeParse(payload)
  if (!data) return { body: body || '[Photo could not be shown]' }
  return { body, image: { ...data, name: safeImageName(payload.name, data.mime) } }
}

/** The sealed and the local copy both hold the key's base64 text, not its bytes. */
export function decodeSealedSessionKey(opened: Buffer): Buffer {
  const text = opened.toString('utf8').trim()
  // Wipes the caller's buffer, which can't be read again after this call.
  opened.fill(0)
  // Buffer.from skips characters that aren't base64 instead of failing, so the text is checked
  // first.
  if (!/^[A-Za-z0-9+/]+={0,2}$/.test(text)) throw new Error('sealed_key_not_base64')
  const key = Buffer.from(text, 'base64')
  if (key.length !== SESSION_KEY_BYTES) throw new Error('sealed_key_wrong_length')
  return key
}

export interface RelayedMessage extends EncryptedMessage {
  message_id: string
  session_id: string
  direction: SecureDirection
  timestamp: number
  read_at: number | null
}

/** Whatever isn't the practice's own counts as the client's, so that it is never left out of the unread count. */
export function relayedMessageFrom(value: unknown, sessionId: string, now: number): RelayedMessage | null {
  const row = recordOf(value)
  const id = idOf(row.message_id)
  if (!id) return null
  return {
    message_id: id,
    session_id: sessionId,
    direction: row.direction === 'provider' || row.direction === 'outbound' ? 'provider' : 'patient',
    ciphertext: textOf(row.ciphertext),
    nonce: textOf(row.nonce),
    timestamp: Math.trunc(numberOrNull(row.timestamp) ?? now),
    read_at: numberOrNull(row.read_at),
  }
}

/**
 * What a row of the service's list can fill by itself; the omitted fields have to be added by
 * whoever completes the session.
 */
export type ListedSession = Omit<
  SecureChatSession,
  'patient_phone' | 'patient_phone_display' | 'unread_count' | 'missed_by_client' | 'last_unsent' | 'unanswered'
>

/**
 * The line comes from the caller, not from the row. An unknown status is read as closed, so a chat
 * isn't taken for open by mistake, and missing times become 0.
 */
export function sessionFromApi(value: unknown, lineId: string): ListedSession | null {
  const row = recordOf(value)
  const id = textOrNull(row.session_id)
  if (!id) return null
  return {
    session_id: id,
    line_id: lineId,
    patient_phone_hash: textOf(row.patient_phone_hash),
    practice_display_name: '',
    status: oneOf(SECURE_CHAT_STATUSES, row.status) ?? 'closed',
    created_at: numberOrNull(row.created_at) ?? 0,
    last_activity_at: numberOrNull(row.last_activity_at) ?? 0,
    expires_at: numberOrNull(row.expires_at) ?? 0,
  }
}
