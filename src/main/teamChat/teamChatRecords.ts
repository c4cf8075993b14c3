/*
 * Reads untyped values, from the service or from opened messages, into the types the chat works
 * with. A record without the fields it can't do without becomes null, which callers drop or test
 * for, while other gaps get a default. sealedMessageFromApi handles a message before it is opened
 * and parseTeamPayload the content that comes out, joined with what was known from outside.
 */
import { receivedFileName } from '#shared/files/receivedFileName.ts'
import {
  noNameLabel,
  type TeamChannel,
  type TeamChatCard,
  type TeamChatFile,
  type TeamChatMessage,
  type TeamChatPerson,
} from '#shared/team/teamChat.ts'
import { apiErrorText } from '#shared/values/apiErrorText.ts'
import {
  isRecordObject,
  listOf,
  numberOrNull,
  recordOf,
  textOf,
  textOr,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'

/** The screens show its words as they are. */
export const failed = (message: string): Error => new Error(apiErrorText('team_chat', 400, { error: { message } }))

/** A message as the service delivers it: sealed to the practice key or a line's key. */
export interface SealedTeamMessage {
  message_id: string
  /** Missing on a line's own feed. */
  thread: string | null
  sender_id: string
  mentions_me: boolean
  /** As the service sent it; a cursor can be built from it. */
  created_at: string
  key_version: number | null
  ciphertext_b64: string
  /** On a line's feed, where the line-only build sends what is for a channel or for one person alone. */
  channel_id: string | null
  recipient_id: string | null
}

/**
 * Only a missing message_id refuses the item, since the store saves, finds and removes messages by
 * their id.
 */
export function sealedMessageFromApi(value: unknown): SealedTeamMessage | null {
  const item = recordOf(value)
  const message_id = textOrNull(item.message_id)
  if (!message_id) return null
  return {
    message_id,
    thread: textOrNull(item.thread),
    sender_id: textOf(item.sender_id),
    mentions_me: Boolean(item.mentions_me),
    created_at: textOf(item.created_at),
    key_version: numberOrNull(item.key_version),
    ciphertext_b64: textOf(item.ciphertext_b64),
    channel_id: textOrNull(item.channel_id),
    recipient_id: textOrNull(item.recipient_id),
  }
}

function fileFromPayload(value: unknown): TeamChatFile | null {
  const { blob_id, key, iv, name, size, type, width, height } = recordOf(value)
  // Without these three the file couldn't be fetched and decrypted, so it isn't listed at all. A
  // missing name, size or type doesn't stop it.
  if (typeof blob_id !== 'string' || typeof key !== 'string' || typeof iv !== 'string') return null
  // Both measures are given or neither: a width of 800 without a height leaves out the two fields.
  const [wide, high] = [numberOrNull(width), numberOrNull(height)]
  return {
    blob_id,
    key,
    iv,
    name: receivedFileName(textOf(name)),
    size: numberOrNull(size) ?? 0,
    type: textOf(type),
    ...(wide !== null && high !== null ? { width: wide, height: high } : {}),
  }
}

function cardFromPayload(value: unknown): TeamChatCard | null {
  const { type, person_id, name, line, phone } = recordOf(value)
  // Contact is the one kind of card known here; another kind is dropped and the message stays.
  if (type !== 'contact' || typeof person_id !== 'string') return null
  return { type, person_id, name: textOf(name), line: textOf(line), phone: textOrNull(phone) }
}

/** Null for what is no team message. */
export function parseTeamPayload(
  raw: unknown,
  meta: Pick<TeamChatMessage, 'id' | 'thread' | 'sender_id' | 'mentions_me' | 'created_at'>,
): TeamChatMessage | null {
  if (!isRecordObject(raw) || raw.type !== 'team_message') return null
  const { files, cards } = recordOf(raw.extras)
  // The id, thread, mentions_me and created_at come from meta alone, whatever the payload says
  // about them. Files and cards are read one by one, so a broken one is left out without losing
  // the rest of the message.
  return {
    ...meta,
    sender_id: textOr(raw.sender_id, meta.sender_id),
    sender_name: textOr(raw.sender_name, null),
    body: textOf(raw.body),
    mentions: textsIn(raw.mentions),
    files: listOf(files).flatMap((file) => fileFromPayload(file) ?? []),
    cards: listOf(cards).flatMap((card) => cardFromPayload(card) ?? []),
  }
}

/**
 * A channel needs an id. Any visibility other than "private", a missing one too, is read as
 * "general".
 */
export function channelFromApi(value: unknown): TeamChannel | null {
  const { id, name, visibility, line_id, created_by, created_at } = recordOf(value)
  const channelId = textOrNull(id)
  if (!channelId) return null
  return {
    id: channelId,
    name: textOf(name),
    visibility: visibility === 'private' ? 'private' : 'general',
    line_id: textOrNull(line_id),
    created_by: textOrNull(created_by),
    created_at: textOrNull(created_at),
  }
}

/**
 * A name of nothing but spaces counts as missing and is replaced by a label made from the role.
 * Without a user_id there is no person.
 */
export function personFromApi(value: unknown): TeamChatPerson | null {
  const { user_id, name, role } = recordOf(value)
  const id = textOrNull(user_id)
  const itsRole = textOr(role, null)
  return id ? { id, role: itsRole, name: textOf(name).trim() || noNameLabel(itsRole) } : null
}
