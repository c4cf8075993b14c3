import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { FieldUnreadableError, type FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { TeamChannel, TeamChatMessage } from '#shared/team/teamChat.ts'
import { recordOf } from '#shared/values/read.ts'

import { channelFromApi } from './teamChatRecords.ts'
import { headOf, type MessageRow, type TeamChatStore } from './teamChatStore.ts'
import type { TeamFiles } from './teamFiles.ts'

/** The person and practice for which an operation started. */
export interface Member {
  practiceId: string
  sub: string
  /** Names the person in messages from the line-only build. */
  email: string
  /** False after a sign-out or a practice switch. Ask it after every wait, before writing. */
  isCurrent: () => boolean
}

export interface TeamChatDeps {
  request: ApiRequest
  /** Null while nobody is signed in to a practice. */
  member: () => Promise<Member | null>
  keys: {
    /** The newest version that is held; null without any. */
    newestHeld: () => number | null
    hasVersion: (version: number) => boolean
    openPractice: (ciphertextB64: string, version: number) => unknown
    /** Looks for the key if this computer has only older ones. */
    hasLineKey: (lineId: string, version: number) => Promise<boolean>
    openLine: (lineId: string, ciphertextB64: string, version: number | null) => unknown
  }
  fields: Pick<FieldEncryption, 'encryptFieldFor' | 'decryptFieldFor'>
  /** Those that the person is on. */
  lines: (practiceId: string) => Pick<LineRecord, 'id' | 'display_name'>[]
  meta: {
    get: (key: string) => string | null
    set: (key: string, value: string) => void
    delete: (key: string) => void
  }
  store: TeamChatStore
  files: TeamFiles
  notify: (request: NotifyRequest) => unknown
  changed: () => void
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** The person's channels; the stored ones where the service doesn't answer. */
export async function listChannels(
  { request, store }: Pick<TeamChatDeps, 'request' | 'store'>,
  { practiceId, isCurrent }: Member,
): Promise<TeamChannel[]> {
  const { channels } = recordOf(dataOf(await request('/team/channels')))
  if (!Array.isArray(channels) || !isCurrent()) return store.channels(practiceId)
  const listed = channels.flatMap((channel) => channelFromApi(channel) ?? [])
  store.saveChannels(practiceId, listed)
  return listed
}

/** Encrypts everything but the columns that are searched and counted. */
export async function rowOf(
  { fields }: Pick<TeamChatDeps, 'fields'>,
  practiceId: string,
  message: TeamChatMessage,
): Promise<MessageRow> {
  const { sender_name, body, mentions, files, cards } = message
  const json = JSON.stringify({ sender_name, body, mentions, files, cards })
  return { ...headOf(message, practiceId), payload_enc: await fields.encryptFieldFor(practiceId, 'messages', json) }
}

/** Null for a row that doesn't open. `damaged` is called if it never will. */
export async function messageOf(
  { fields }: Pick<TeamChatDeps, 'fields'>,
  row: MessageRow,
  damaged?: () => void,
): Promise<TeamChatMessage | null> {
  const { payload_enc, practice_id, mentions_me, ...head } = row
  try {
    const json = (await fields.decryptFieldFor(practice_id, 'messages', payload_enc)).toString()
    // Written by `rowOf`, and authenticated by the decryption.
    return { ...(JSON.parse(json) as TeamChatMessage), ...head, mentions_me: mentions_me === 1 }
  } catch (error) {
    if (error instanceof FieldUnreadableError) damaged?.()
    return null
  }
}
