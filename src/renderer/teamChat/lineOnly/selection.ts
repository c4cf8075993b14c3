/*
 * Turns the picked conversation into the key of its unsent draft and into the fields that address
 * a message.
 */
import { draftKey } from '#renderer/data/saving/drafts.ts'

export type TeamSelection =
  /** An empty channel id stands for the conversation of a whole line. */
  | { kind: 'channel'; lineId: string; channelId: string; name: string; visibility: string }
  | { kind: 'dm'; lineId: string; userId: string; name: string }

/**
 * On line "main", an empty channelId gives the channel key for "main", and a colleague "ola" gives
 * the dm key for "main:ola".
 */
export const draftKeyOf = (selection: TeamSelection): string =>
  selection.kind === 'channel'
    ? draftKey('channel', selection.channelId || selection.lineId)
    : draftKey('dm', `${selection.lineId}:${selection.userId}`)

export const recipientOf = (selection: TeamSelection) =>
  selection.kind === 'dm'
    ? { recipientId: selection.userId }
    : selection.channelId
      ? { channelId: selection.channelId }
      : {}
