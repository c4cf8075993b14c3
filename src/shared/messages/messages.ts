// Clients' texts, as this computer keeps them and as the screens read them. Times are in ms since 1970.
import { senderKey } from '#shared/clients/phone.ts'

/** A conversation is that of one line with one sender. */
export const conversationId = (lineId: string, sender: string): string => `${lineId}::${senderKey(sender)}`

export const isConversationId = (text: string): boolean => text.includes('::')

/** The service refused files of a text that went out by itself, after its sender had moved on. */
export interface FilesLeftOut {
  to: string
  files: string[]
}

export type TextDirection = 'inbound' | 'outbound'

export type MessageStatus =
  /** A client's text, not read yet. */
  | 'new'
  | 'read'
  /** On its way from this computer: the service hasn't answered. */
  | 'pending'
  | 'sent'
  | 'delivered'
  /** Not accepted, and free to be sent again. */
  | 'failed'
  /** Refused, and never sent again on its own. */
  | 'rejected'
  | 'scheduled'
  | 'cancelled'

/** The client has these, or wrote them. Whatever tells what was said leaves out all others. */
export const SAID: readonly MessageStatus[] = ['new', 'read', 'sent', 'delivered']

export const AUTOMATIC_KINDS = ['missed_call_text', 'appointment_reminder'] as const
export type AutomaticKind = (typeof AUTOMATIC_KINDS)[number]

export interface ConversationRecord {
  id: string
  line_id: string
  contact_phone: string
  /** The number without its separators. */
  contact_phone_norm: string
  last_message_at: number | null
  unread_count: number
  channel: string
  contact_hash: string | null
}

/** What the service says of a client's reply that opted out of texts. */
export interface OptOutHint {
  keyword: string
  /** The client has an appointment that the word may have been about. */
  appointment_hint: boolean
  appointment_id: string | null
  starts_at: number | null
  appointment_status: string | null
}

export interface OpenOptOut extends OptOutHint {
  message_id: string
  conversation_id: string
  line_id: string
  contact_phone: string
  created_at: number
  /** Until somebody has talked with the client. Their visit may still have to be cancelled. */
  waits: boolean
}

export interface MediaItem {
  mime: string
  size: number
  data_b64: string
  filename?: string
}

/** The same for a page. */
export type AttachedFile = Omit<MediaItem, 'data_b64'> & { file: Blob }

/** Stands for a text that can't be opened. */
export const UNREADABLE_TEXT = '[Message cannot be decrypted]'

export interface DecryptedMessage {
  id: string
  conversation_id: string
  direction: TextDirection
  body: string
  attachments?: MediaItem[]
  /** How many files `attachments` of the bridge area `messages` gives for it. */
  attachments_count: number
  /** Sent from this computer with files that haven't come back with its copy on the feed. */
  files_pending: boolean
  sender_id: string | null
  sender_verified: number
  status: MessageStatus
  created_at: number
  send_at: number | null
  automatic: AutomaticKind | null
  opt_out: OptOutHint | null
}

export interface SentMessage {
  id: string
  conversation_id: string
  direction: 'outbound'
  body: string
  sender_id: null
  sender_verified: 0
  status: MessageStatus
  created_at: number
  send_at: number | null
  /** The names of files that it went out without. */
  unattached: string[]
  /** Why it didn't go out. */
  error_message: string | null
  /** The service's code; "UNKNOWN" when nobody can tell whether the text went out. */
  error_code: string | null
}

export interface ConversationPreview {
  body: string
  direction: TextDirection
  status: MessageStatus
  automatic: AutomaticKind | null
}

export interface UnreadText {
  body: string
  at: number
}

/** A conversation with its newest text, if it has one. */
export interface ListedConversation extends ConversationRecord {
  preview: ConversationPreview | null
  /** The client's newest unread texts, the newest last. */
  unread_texts: readonly UnreadText[]
  /** When the oldest unread text came. */
  unread_since: number | null
  /** When the newest text came or went out. */
  said_at: number | null
}

/**
 * A text never arrived at these people, as at landlines, or a group text cancelled their visits and wasn't sent to them. Nobody
 * has told them since.
 */
export interface UnreachedByText {
  /** Of the texts that never arrived, or of the group text. */
  ids: string[]
  line_id: string
  /** The words that one of them was sent. */
  body: string
  created_at: number
  phones: string[]
}

/** A client's text that somebody has read, and nobody answered. A photo may come without words. */
export interface OpenedText {
  id: string
  line_id: string
  phone: string
  body: string
  at: number
}

/** Where a reader of `ConversationChanges` left off. */
export interface ConversationCursor {
  scope: string
  revision: number
}

export interface ConversationChanges {
  /** The reader drops what it held: the whole list follows. */
  reset: boolean
  changed: ListedConversation[]
  removed: string[]
  /** Ask again with the cursor for the rest. */
  more: boolean
  cursor: ConversationCursor
}

/** After the code "UNKNOWN" the text may have been cancelled. */
export type CancelAnswer = { ok: true } | { ok: false; error: string; code?: string }

export interface CancelledTexts {
  cancelled: number
  alreadySent: number
  failed: number
}

export type SavedAttachment = { saved: true; path: string } | { saved: false }
