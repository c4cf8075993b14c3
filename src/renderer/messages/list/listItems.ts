import { LAST_UNSENT, secureStatusText } from '#renderer/messages/secure/secureChatWords.ts'
import { placeholderWords } from '#renderer/messages/thread/threadWords.ts'
import { listPreview, visitorName, type VisitorDetails } from '#renderer/messages/website/webChatWords.ts'
import { senderLabel } from '#shared/clients/phone.ts'
import { pastOwnerAt, type PastOwner } from '#shared/clients/phoneOwners.ts'
import type { ConversationPreview, ListedConversation } from '#shared/messages/messages.ts'
import type { SecureChatSession } from '#shared/messages/secureChat.ts'
import type { WebChatSession } from '#shared/messages/webChat.ts'
import { dayOffset, formatDate, shortDate } from '#shared/time/day.ts'
import { firstName, searchFor } from '#shared/values/words.ts'

const LONGEST_PREVIEW = 200
const KEY_PREFIX = { text: 't', secure: 's', website: 'w', group: 'g' }

export type MessagesTab = 'all' | 'texts' | 'secure' | 'website' | 'group'

export interface MessageListItem {
  kind: 'text' | 'secure' | 'website'
  /** Of the conversation or session. */
  id: string
  key: string
  /** Null for a website chat, which belongs to no line. */
  lineId: string | null
  /** Masked for a secure chat, empty for a website chat. */
  phone: string
  /** Null for a text, which is named by its contact. */
  title: string | null
  at: number
  unread: number
  preview: string
  /** What a text's preview is, when it isn't the client's own words. */
  mark: 'draft' | 'failed' | 'rejected' | 'scheduled' | 'kivo' | 'you' | null
}

export interface ListSources {
  /** Null for every line. */
  lineId: string | null
  conversations: Iterable<ListedConversation>
  /** By conversation id. */
  drafts: Record<string, string>
  secure: readonly SecureChatSession[]
  /** By session id. Whoever only counts needs none. */
  secureTitles?: ReadonlyMap<string, string>
  website: readonly WebChatSession[]
  webDetails: Record<string, VisitorDetails>
}

export const itemKey = (kind: keyof typeof KEY_PREFIX, id: string): string => `${KEY_PREFIX[kind]}:${id}`

/** Texts, secure chats and website chats in one list, newest first. */
export const buildListItems = (sources: ListSources, now = Date.now()): MessageListItem[] =>
  listItems(sources, now).sort((one, other) => other.at - one.at)

export function listItems(sources: ListSources, now = Date.now()): MessageListItem[] {
  const { lineId, conversations, drafts, secure, secureTitles, website, webDetails } = sources
  const isOnLine = ({ line_id }: { line_id: string }) => lineId === null || line_id === lineId
  return [
    ...[...conversations]
      .filter((one) => isOnLine(one) && (!one.channel || one.channel === 'sms'))
      .map((one) => textItem(one, drafts[one.id]?.trim())),
    ...secure.filter(isOnLine).map((session) => secureItem(session, secureTitles?.get(session.session_id), now)),
    ...website.filter((one) => one.message_count !== 0).map((one) => websiteItem(one, webDetails[one.session_id])),
  ]
}

const RECEIVED = { direction: 'inbound', status: 'new', automatic: null } as const

// An unchanged conversation gives the same item, so a new text redraws one row and costs one item.
const textItems = new WeakMap<ListedConversation, MessageListItem>()

function textItem(conversation: ListedConversation, draft: string | undefined): MessageListItem {
  const { id, line_id, contact_phone, last_message_at, unread_count, unread_texts } = conversation
  // An automatic text must not hide what the client has just written.
  const unread = unread_texts.at(-1)
  const preview = conversation.preview?.automatic && unread ? { ...RECEIVED, body: unread.body } : conversation.preview
  let item = textItems.get(conversation)
  if (!item) {
    item = {
      kind: 'text',
      id,
      key: itemKey('text', id),
      lineId: line_id,
      phone: contact_phone,
      title: null,
      at: last_message_at ?? 0,
      unread: unread_count,
      preview: preview ? clip(placeholderWords(preview.body) ?? (preview.body || 'Attachment')) : '',
      mark: markOf(preview),
    }
    textItems.set(conversation, item)
  }
  return draft ? { ...item, preview: clip(draft), mark: 'draft' } : item
}

function markOf(newest: ConversationPreview | null): MessageListItem['mark'] {
  if (newest?.direction !== 'outbound') return null
  if (newest.status === 'failed' || newest.status === 'rejected' || newest.status === 'scheduled') return newest.status
  return newest.automatic ? 'kivo' : 'you'
}

const clip = (text: string) => (text.length > LONGEST_PREVIEW ? `${text.slice(0, LONGEST_PREVIEW - 1)}…` : text)

const secureItem = (session: SecureChatSession, title = 'Secure chat', now: number): MessageListItem => ({
  kind: 'secure',
  id: session.session_id,
  key: itemKey('secure', session.session_id),
  lineId: session.line_id,
  phone: session.patient_phone_display,
  title,
  at: session.last_activity_at,
  unread: session.unread_count,
  preview: session.last_unsent ? LAST_UNSENT : secureStatusText(session, now),
  mark: null,
})

const websiteItem = (session: WebChatSession, details: VisitorDetails | undefined): MessageListItem => ({
  kind: 'website',
  id: session.session_id,
  key: itemKey('website', session.session_id),
  lineId: null,
  phone: '',
  title: visitorName(session, details),
  at: Date.parse(session.last_activity_at) || Date.parse(session.created_at) || 0,
  unread: details && [details, ...details.more].some(({ isNew }) => isNew) ? 1 : 0,
  preview: listPreview(session, details),
  mark: null,
})

export function itemsOfTab(items: MessageListItem[], tab: MessagesTab): MessageListItem[] {
  return tab === 'all' ? items : items.filter(({ kind }) => kind === (tab === 'texts' ? 'text' : tab))
}

/** Counts conversations, not texts, and none whose client waits for somebody else. */
export const unreadCount = (items: MessageListItem[], linesOfOthers: ReadonlySet<string>): number =>
  items.filter(({ unread, lineId }) => unread > 0 && !linesOfOthers.has(lineId ?? '')).length

export const shownName = ({ title, phone }: MessageListItem, names: Record<string, string>): string =>
  title ?? names[phone] ?? senderLabel(phone)

/** Whose the last text was, if the number has passed to somebody else since. */
export function earlierOwner(
  { kind, phone, at, mark }: MessageListItem,
  owners: readonly PastOwner[],
): string | undefined {
  const owner = kind === 'text' && mark !== 'draft' ? pastOwnerAt(owners, phone, at) : undefined
  return owner && (firstName(owner.name) ?? 'Someone else')
}

export function searchItems(items: MessageListItem[], query: string, names: Record<string, string>): MessageListItem[] {
  if (!query.trim()) return items
  const matchesSearch = searchFor(query)
  return items.filter((item) => matchesSearch([shownName(item, names), item.preview], [item.phone]))
}

/** "2:05", "Yesterday", "Mon", "Mar 4", "Mar 4, 2025" */
export function listTime(at: number, now: number): string {
  if (!at) return ''
  const offset = dayOffset(at, now)
  if (offset >= 0) return formatDate(at, 'clock').replace(/ [AP]M$/, '')
  if (offset === -1) return 'Yesterday'
  return offset >= -6 ? formatDate(at, 'shortWeekday') : shortDate(at, now)
}
