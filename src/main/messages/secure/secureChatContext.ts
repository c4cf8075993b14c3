import type { LogEvent } from '#main/core/logEvent.ts'
import { FieldUnreadableError, type createFieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'

import type { SecureChatImageMeta, SecureChatPayload } from './secureChatRecords.ts'
import type { MessageRow, SecureChatStore } from './secureChatStore.ts'

type Fields = Pick<ReturnType<typeof createFieldEncryption>, 'encryptFieldFor' | 'decryptFieldFor'>

/** What every part of the secure chat service is given. */
export interface SecureChatContext {
  request: ApiRequest
  store: SecureChatStore
  /** Null while nobody is signed in to a practice. */
  practice: () => Promise<Practice | null>
  openedHere: (ids: string[]) => Set<string>
  now: () => number
  newId: () => string
  info: LogEvent
  warn: LogEvent
  error: LogEvent
}

export type Practice = ReturnType<typeof createPractice>

/** The practice for which an operation started, with the encryption of its database fields. */
export function createPractice(practiceId: string, isCurrent: () => boolean, fields: Fields) {
  const encrypt = (text: string) => fields.encryptFieldFor(practiceId, 'messages', text)
  const decrypt = (stored: Buffer) => fields.decryptFieldFor(practiceId, 'messages', stored)
  const encryptMeta = (meta: SecureChatImageMeta) => encrypt(JSON.stringify(meta))

  /** Null when the stored copy doesn't open. `damaged` is called if it never will. */
  const readText = (stored: Buffer, damaged?: () => void) =>
    decrypt(stored).then(String, (error: unknown) => {
      if (error instanceof FieldUnreadableError) damaged?.()
      return null
    })

  async function readMeta({ meta_enc }: MessageRow): Promise<SecureChatImageMeta | null> {
    const json = meta_enc && (await readText(meta_enc))
    // Written by `encryptMeta`, and authenticated by the decryption.
    return json ? (JSON.parse(json) as SecureChatImageMeta) : null
  }

  async function messageRow(
    head: Pick<MessageRow, 'message_id' | 'session_id' | 'direction' | 'timestamp' | 'read_at' | 'status'>,
    { body, image }: SecureChatPayload,
  ): Promise<MessageRow> {
    const meta_enc = image ? await encryptMeta(image) : null
    return { ...head, body_enc: await encrypt(body), kind: image ? 'image' : 'text', meta_enc, image_state: null }
  }

  return {
    /** False after a sign-out or a practice switch. Ask it after every wait, before writing. */
    isCurrent,
    assertCurrent: () => {
      if (!isCurrent()) throw new Error('Not authenticated')
    },
    encrypt,
    decrypt,
    encryptMeta,
    readText,
    readMeta,
    messageRow,
    encryptImage: (bytes: Uint8Array) => fields.encryptFieldFor(practiceId, 'attachments', bytes),
    readImage: (stored: Buffer) => fields.decryptFieldFor(practiceId, 'attachments', stored).catch(() => null),
  }
}

export async function requirePractice(context: Pick<SecureChatContext, 'practice'>): Promise<Practice> {
  const practice = await context.practice()
  if (!practice) throw new Error('Not authenticated')
  return practice
}
