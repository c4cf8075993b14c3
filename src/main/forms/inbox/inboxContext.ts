import { quietly } from '#main/core/async/quietly.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { FieldUnreadableError, type FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type { SendAnswer } from '#main/forms/sent/formsSentCore.ts'
import type { InboxKeyManager } from '#main/keys/inbox/inboxKeyManagerCore.ts'
import type { ClientDetails } from '#shared/forms/formsSent.ts'

import type { InboxSyncStore } from './inboxSyncStore.ts'
import type { InboxOwner, SubmissionsStore } from './submissionsStore.ts'

export interface InboxDeps {
  /** False in the line-only build. */
  available: boolean
  /** Null while nobody is signed in to a practice. */
  owner: () => Promise<InboxOwner | null>
  epochGuard: () => () => boolean
  request: ApiRequest
  /** Never rejects. */
  practiceTimeZone: () => Promise<string | null>
  /** A plain request to the storage host. */
  download: (url: string) => Promise<{ status: number; bytes: Buffer }>
  keys: Pick<InboxKeyManager, 'ready' | 'sync' | 'status' | 'openAll' | 'openBytes' | 'sub'>
  fields: Pick<FieldEncryption, 'encryptFieldFor' | 'decryptFieldFor'>
  submissions: SubmissionsStore
  syncStore: InboxSyncStore
  /** To whom the forms went that these submissions answer, by submission. Rejects when that can't be told. */
  recipientsOf: (answers: readonly SendAnswer[]) => Promise<ReadonlyMap<string, ClientDetails>>
  changed: () => void
  /** Resolves with those that have to be told again. */
  tellClientJourneys: (submissionIds: string[], status: 'done' | 'spam') => Promise<string[]>
  meta: MetaStore
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** Work for one person in one practice. `check` throws once that session has ended: call it after every wait. */
export interface InboxRun extends InboxOwner {
  check: () => void
}

export async function startRun({ available, owner, epochGuard }: InboxDeps): Promise<InboxRun | null> {
  const isCurrent = epochGuard()
  const found = available ? await owner() : null
  const check = () => {
    if (!isCurrent()) throw new Error('SESSION_ENDED')
  }
  return found && isCurrent() ? { ...found, check } : null
}

/** Null when there is nothing, or it can't be decrypted. `damaged` is called if it never will be. */
export async function openText(
  { fields, warn }: InboxDeps,
  practiceId: string,
  sealed: Buffer | null,
  damaged?: () => void,
): Promise<string | null> {
  try {
    return sealed && (await fields.decryptFieldFor(practiceId, 'submissions', sealed)).toString()
  } catch (error) {
    warn('forms_inbox_field_unreadable', { error: String(error) })
    if (error instanceof FieldUnreadableError) damaged?.()
    return null
  }
}

export async function openJson(...given: Parameters<typeof openText>): Promise<unknown> {
  const json = await openText(...given)
  return json && quietly((): unknown => JSON.parse(json))
}
