// Team chat: practice-wide channels, direct messages between two people, and one thread for each line.
import { staffLabel } from './roles.ts'

export type ThreadKind = 'channel' | 'dm' | 'line'

export interface TeamChatFile {
  blob_id: string
  name: string
  /** Of the plain file, in bytes. */
  size: number
  type: string
  /** Whoever can open the message can open the file. */
  key: string
  iv: string
  width?: number
  height?: number
}

export interface TeamChatCard {
  type: 'contact'
  person_id: string
  name: string
  /** The contact's first phone number, else its first e-mail address, else empty. */
  line: string
  phone: string | null
}

export interface TeamChatMessage {
  id: string
  thread: string
  sender_id: string
  /** Null for a message sent from this computer. */
  sender_name: string | null
  body: string
  mentions: string[]
  files: TeamChatFile[]
  cards: TeamChatCard[]
  mentions_me: boolean
  created_at: number
}

export interface TeamChatState {
  /** False in the line-only build. */
  available: boolean
  /** This computer holds the practice key, so team chat can be read. */
  ready: boolean
  me: string | null
}

export interface TeamChannel {
  id: string
  name: string
  visibility: 'general' | 'private'
  line_id: string | null
  created_by: string | null
  created_at: string | null
}

export interface TeamChatPerson {
  id: string
  name: string
  role: string | null
}

export interface TeamChatThreadSummary {
  thread: string
  kind: ThreadKind
  name: string
  /** Only channels have it. */
  private?: boolean
  unread: number
  mentions: number
  last_at: number | null
}

export interface TeamChatOverview {
  threads: TeamChatThreadSummary[]
  people: TeamChatPerson[]
  channels: TeamChannel[]
}

export interface PickedFile {
  token: string
  name: string
  type: string
  size: number
  image: boolean
}

export interface TeamChatCounts {
  /** Unread direct messages, and unread messages elsewhere that mention the person. */
  forYou: number
  /** Other channels and line teams with unread messages. */
  channels: number
}

export const channelThread = (channelId: string): string => `channel:${channelId}`
export const lineThread = (lineId: string): string => `line:${lineId}`
export const dmThread = (one: string, other: string): string => `dm:${[one, other].toSorted().join('|')}`

export function threadKind(thread: string): ThreadKind | null {
  const [kind] = thread.split(':', 1)
  return thread.includes(':') && (kind === 'channel' || kind === 'dm' || kind === 'line') ? kind : null
}

/** What follows the kind: a channel's or a line's id. */
export const threadTarget = (thread: string): string => thread.slice(thread.indexOf(':') + 1)

/** The other person of a direct message. A user id may contain "|", so one's own id is cut off at either end. */
export function dmPeer(thread: string, me: string): string | null {
  if (threadKind(thread) !== 'dm') return null
  const pair = threadTarget(thread)
  if (pair.startsWith(`${me}|`)) return pair.slice(me.length + 1)
  if (pair.endsWith(`|${me}`)) return pair.slice(0, -me.length - 1)
  return pair.split('|')[0] ?? null
}

export const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']
export const MAX_FILE_BYTES = 25 * 1024 * 1024
export const MAX_FILES = 10
export const MAX_CARDS = 5
export const MAX_BODY = 5000
export const MAX_CHANNEL_NAME = 50

export function noNameLabel(role: string | null): string {
  const label = staffLabel(role)
  return label ? `${label}, no name yet` : 'No name yet'
}

export function teamChatLink(thread: string, messageId?: string): string {
  const message = messageId ? `&message=${encodeURIComponent(messageId)}` : ''
  return `/team-chat?thread=${encodeURIComponent(thread)}${message}`
}
