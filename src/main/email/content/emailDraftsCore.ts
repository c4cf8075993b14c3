import type { JsonFile } from '#main/core/jsonFile.ts'
import { FieldUnreadableError, type FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { EmailDraft } from '#shared/email/emailTemplates.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { numberOrNull, recordOf, textOf } from '#shared/values/read.ts'

export const DRAFT_MAX_BYTES = 128 * 1024

interface DraftEntry {
  practice_id: string
  /** The encrypted e-mail, as base64. */
  spec_enc: string
  saved_at: string
  version?: number
}

export interface EmailDraftsDeps {
  file: Pick<JsonFile, 'readOrThrow' | 'write'>
  /** Rejects when nobody is signed in. */
  practiceId: () => Promise<string>
  encryptField: FieldEncryption['encryptField']
  decryptField: FieldEncryption['decryptField']
  epochGuard: () => () => boolean
  now: () => number
}

/** The unsaved e-mails of this computer. They never reach the service, and no file holds them in the clear. */
export function createEmailDrafts({ file, practiceId, encryptField, decryptField, epochGuard, now }: EmailDraftsDeps) {
  const inTurn = createInTurn()

  /** Throws when the file is there but can't be read: writing it then would lose the other drafts. */
  function read(): Record<string, DraftEntry> {
    const { v, drafts } = recordOf(file.readOrThrow())
    return v === 1 ? (recordOf(drafts) as Record<string, DraftEntry>) : {}
  }

  /** Between reading and writing nothing else may change the file. A null leaves it as it is. */
  function change(isCurrent: () => boolean, next: (drafts: Record<string, DraftEntry>) => object | null) {
    return inTurn('file', async () => {
      if (!isCurrent()) throw new Error('SESSION_ENDED')
      const drafts = next(read())
      if (drafts) await file.write({ v: 1, drafts })
    })
  }

  const without = (slot: string) => (drafts: Record<string, DraftEntry>) => {
    const { [slot]: dropped, ...others } = drafts
    return dropped ? others : null
  }

  async function save(key: string, spec: unknown, version: number): Promise<void> {
    const isCurrent = epochGuard()
    const practice = await practiceId()
    const text = JSON.stringify(spec ?? null)
    if (Buffer.byteLength(text) > DRAFT_MAX_BYTES) throw new Error('email_draft_too_large')
    const encrypted = await encryptField(practice, text)
    await change(isCurrent, (drafts) => ({
      ...drafts,
      [`${practice}:${key}`]: {
        practice_id: practice,
        spec_enc: encrypted.toString('base64'),
        saved_at: new Date(now()).toISOString(),
        version,
      },
    }))
  }

  async function load(key: string): Promise<EmailDraft | null> {
    const isCurrent = epochGuard()
    const practice = await practiceId()
    const slot = `${practice}:${key}`
    const { practice_id, spec_enc, saved_at, version } = recordOf(await inTurn('file', async () => read()[slot]))
    if (practice_id !== practice || typeof spec_enc !== 'string') return null
    try {
      const text = await decryptField(practice, Buffer.from(spec_enc, 'base64'))
      return { spec: JSON.parse(text.toString()), savedAt: textOf(saved_at), version: numberOrNull(version) }
    } catch (error) {
      // A keychain that doesn't answer now may answer later; only what the key refuses is lost.
      if (!(error instanceof FieldUnreadableError) && !(error instanceof SyntaxError)) throw error
      await change(isCurrent, (drafts) => (drafts[slot]?.spec_enc === spec_enc ? without(slot)(drafts) : null))
      return null
    }
  }

  async function clear(key: string): Promise<void> {
    const isCurrent = epochGuard()
    const practice = await practiceId()
    await change(isCurrent, without(`${practice}:${key}`))
  }

  /** Of all practices, since a sign-out deletes the file. */
  const count = () => Object.keys(read()).length

  return { save, load, clear, count }
}
