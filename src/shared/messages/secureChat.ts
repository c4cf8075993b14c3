import type { ImageKind } from '#shared/files/imageKinds.ts'
import { receivedFileName } from '#shared/files/receivedFileName.ts'

export const SECURE_CHAT_IMAGE_MAX_BYTES = 10 * 1024 * 1024
const NAME_MAX = 100

/** In the order in which a chat passes through them: invited, joined, ended. */
export const SECURE_CHAT_STATUSES = ['pending', 'active', 'closed'] as const
export type SecureChatStatus = (typeof SECURE_CHAT_STATUSES)[number]

/** An end-to-end encrypted chat with one client. Times are epoch milliseconds. */
export interface SecureChatSession {
  session_id: string
  line_id: string
  patient_phone_hash: string
  /** Null if this computer neither sent the invite nor knows the client's texts. */
  patient_phone: string | null
  /** "***" and the last four digits; only "***" where `patient_phone` isn't known. */
  patient_phone_display: string
  practice_display_name: string
  status: SecureChatStatus
  created_at: number
  last_activity_at: number
  expires_at: number
  unread_count: number
  /**
   * The chat ended before the client read the practice's newest message, or before either side had written, and nobody here
   * has seen that yet.
   */
  missed_by_client: boolean
  /** The practice's newest message isn't known to have reached the client, who can still read it. */
  last_unsent: boolean
  /**
   * The client's newest message, if somebody has read it here, and nobody has answered it in the chat; or the practice's, if the
   * chat ended before the client read it.
   */
  unanswered: { id: string; at: number; readAt: number; answerUnread: boolean } | null
}

export type SecureDirection = 'patient' | 'provider'

/** "unconfirmed": the response to the send was lost, and the chat's history couldn't be read to find out. */
export type SecureMessageStatus = 'sending' | 'sent' | 'delivered' | 'read' | 'failed' | 'unconfirmed'

export const isSent = (status: SecureMessageStatus) => status === 'sent' || status === 'delivered' || status === 'read'

/** A photo in one of these states is never downloaded again. */
export type FinalImageState = 'blocked' | 'expired' | 'missing' | 'invalid'
export type SecureImageState = 'pending' | 'ready' | FinalImageState

export interface SecureChatImageInfo {
  name: string
  mime: ImageKind
  size: number
  width: number
  height: number
  state: SecureImageState
}

export interface SecureChatMessage {
  message_id: string
  session_id: string
  direction: SecureDirection
  /** For a photo, its caption. */
  body: string
  timestamp: number
  read_at: number | null
  status: SecureMessageStatus
  image?: SecureChatImageInfo
}

export interface SecureChatPage {
  /** Oldest first. */
  messages: SecureChatMessage[]
  next_cursor: string | null
  /** Why messages may be missing from the page. */
  gap: HistoryGap | null
}

export type HistoryGap = 'unreachable' | 'no_key'

export interface SecureTextSent {
  message_id: string
  timestamp: number
  status: SecureMessageStatus
}

/** A picked photo after the page has re-encoded it. */
export interface PreparedImage {
  file: Blob
  mime: ImageKind
  width: number
  height: number
  name: string
}

export type SecureImageAnswer = { ok: true; photo: Blob } | { ok: false; state: 'pending' | FinalImageState }

export type PhotoSendAnswer = { ok: true } | { ok: false; reason: string }

/** `unknown` is set when the response was lost, so the request may have been carried out. */
export interface SecureChatAnswer {
  ok: boolean
  unknown?: true
}

/** The sender chooses the name, and it ends up in a save dialog: no folders, no reserved characters, our extension. */
export function safeImageName(name: unknown, mime: ImageKind): string {
  const extension = mime === 'image/png' ? '.png' : '.jpg'
  const lastPart = (typeof name === 'string' ? name : '').split(/[\\/]/).at(-1) ?? ''
  const stem = receivedFileName(lastPart.replace(/["<>:|?*]/g, ''))
    .replace(/\.[^.]*$/, '')
    .replace(/^\.+/, '')
    .trim()
    .slice(0, NAME_MAX - extension.length)
  return (stem || 'photo') + extension
}
