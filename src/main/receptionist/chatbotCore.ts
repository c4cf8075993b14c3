/*
 * Loads and saves the settings of the website chat and lists its sessions, messages and contacts.
 * The lists share readList, which turns loose rows into typed ones through a shape function.
 * Contacts need more: the marks kept on this computer and the standings of calls together decide
 * whether a visitor still waits and is new. Marking a contact changes those local marks and sends
 * nothing to the service.
 */
import type { Standings } from '#main/calls/waiting/standingsCore.ts'
import { idInPath } from '#main/core/api/paths.ts'
import type { ApiRequest, ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { ChatWidgetConfig, WebChatContact, WebChatMessage, WebChatSession } from '#shared/messages/webChat.ts'
import {
  errorCodeIn,
  errorIn,
  errorMessageIn,
  idOf,
  isRecordObject,
  listOf,
  numberOrNull,
  oneOf,
  recordOf,
  textOf,
  textOrNull,
  textsIn,
} from '#shared/values/read.ts'

type Row = Record<string, unknown>

/**
 * Settings that have to be a text or null; toConfig drops them if they are anything else.
 */
const CONFIG_TEXTS: readonly (keyof ChatWidgetConfig)[] = [
  'created_at',
  'widget_id',
  'avatar_id',
  'custom_avatar_url',
  'bot_name',
  'bot_role',
  'bot_personality',
  'greeting',
  'consent_text',
  'logo_url',
  'theme_color',
  'position',
  'bubble_size',
  'teaser_text',
  'after_hours',
  'after_hours_message',
  'scheduling_form_id',
  'scheduling_url',
]

/** The settings, without texts that are something else. */
function toConfig(value: unknown): ChatWidgetConfig | null {
  if (!isRecordObject(value)) return null
  // With theme_color: 5 and greeting: null, the color is removed and the null stays. Fields that
  // aren't in CONFIG_TEXTS pass through unchecked.
  const odd = CONFIG_TEXTS.filter((name) => value[name] !== null && typeof value[name] !== 'string')
  return Object.fromEntries(Object.entries(value).filter(([name]) => !odd.some((one) => one === name)))
}

function toSession(row: Row): WebChatSession | null {
  const session_id = idOf(row.session_id)
  // readList leaves out a row for which its shape gives null; without an id, the messages of a
  // session couldn't be asked for.
  if (!session_id) return null
  return {
    session_id,
    visitor_name: textOrNull(row.visitor_name),
    status: textOf(row.status),
    message_count: numberOrNull(row.message_count) ?? 0,
    contact_id: idOf(row.contact_id),
    created_at: textOf(row.created_at),
    last_activity_at: textOf(row.last_activity_at),
  }
}

function toMessage(row: Row, index: number): WebChatMessage {
  // A suggestion is carried over only if its kind is a text; otherwise the message has no such
  // field at all.
  const { kind, title, url } = recordOf(row.suggestion)
  // A message without an id is kept under its position: the third row becomes "#2".
  return {
    id: idOf(row.id) ?? `#${index}`,
    role: oneOf(['visitor', 'assistant'], row.role) ?? 'other',
    body: textOf(row.body),
    created_at: textOf(row.created_at),
    ...(typeof kind === 'string' && { suggestion: { kind, title: textOf(title), url: textOf(url) } }),
  }
}

/**
 * Leaves out is_new and is_open, which can't be told from the row alone; getContacts adds them.
 */
function toContact(row: Row, index: number): Omit<WebChatContact, 'is_new' | 'is_open'> {
  return {
    id: idOf(row.id) ?? `#${index}`,
    session_id: idOf(row.session_id),
    visitor_name: textOrNull(row.visitor_name),
    phone: textOrNull(row.phone),
    email: textOrNull(row.email),
    message: textOrNull(row.message),
    created_at: textOf(row.created_at),
  }
}

/** The server's message, with the field that it is about. */
function chatbotErrorText({ status, data }: ServiceAnswer, fallback: string): string {
  if (errorCodeIn(data) === 'NO_SESSION') return 'not_authenticated'
  // Status 0 means that there is no HTTP status to show, so the fallback stands alone.
  if (status === 0) return fallback
  const message = errorMessageIn(data)?.trim()
  if (!message) return `${fallback} (HTTP ${status})`
  // Only the first detail is named. With the message "Too long" and the path ["greeting"], the
  // text is "Too long (greeting)".
  const field = textsIn(recordOf(listOf(errorIn(data).details)[0]).path).join('.')
  return field ? `${message} (${field})` : message
}

type VisitorMark = 'item' | 'looked'

export interface ChatbotDeps {
  request: ApiRequest
  /** What somebody did on this computer: "item" once a visitor is done, "looked" once they were looked at. */
  settledAmong: (ids: string[], mark: VisitorMark) => Set<string>
  settle: (id: string, mark: VisitorMark) => void
  unsettle: (id: string) => void
  standings: () => Promise<Pick<Standings, 'ofCallback'>>
}

/** The chat on the practice's website: its settings, and what visitors wrote. Only marks are stored here. */
export function createChatbotCore({ request, settledAmong, settle, unsettle, standings }: ChatbotDeps) {
  async function readList<T>(
    path: string,
    fallback: string,
    shape: (row: Row, index: number) => T | null,
  ): Promise<T[]> {
    const answer = await request(path)
    if (answer.outcome !== 'done') throw new Error(chatbotErrorText(answer, fallback))
    // The empty array makes flatMap skip a row that has no shape. The index counts skipped rows
    // too.
    return listOf(recordOf(answer.data).data).flatMap((row, index) => shape(recordOf(row), index) ?? [])
  }

  async function getConfig(): Promise<ChatWidgetConfig | null> {
    const answer = await request('/practice/chat-config')
    if (answer.outcome !== 'done') throw new Error(chatbotErrorText(answer, 'Couldn’t load website chat'))
    return toConfig(recordOf(answer.data).data)
  }

  async function updateConfig(config: ChatWidgetConfig): Promise<ChatWidgetConfig> {
    const answer = await request('/practice/chat-config', { method: 'PATCH', body: config, repeatable: true })
    if (answer.outcome === 'done') return toConfig(recordOf(answer.data).data) ?? config
    // NOT_SENT tells the caller that nothing was stored, the prefix UNKNOWN that it may have been.
    // Any other failure is the plain text.
    if (answer.outcome === 'notSent') throw new Error('NOT_SENT')
    const text = chatbotErrorText(answer, 'Couldn’t save')
    throw new Error(answer.outcome === 'unknown' ? `UNKNOWN: ${text}` : text)
  }

  async function getContacts(): Promise<WebChatContact[]> {
    const contacts = await readList('/practice/chat-contacts', 'Couldn’t load website chat messages', toContact)
    const ids = contacts.map(({ id }) => id)
    // Both marks are looked up for the whole list at once, not for each contact.
    const [done, looked] = [settledAmong(ids, 'item'), settledAmong(ids, 'looked')]
    const { ofCallback } = await standings()
    return contacts.map((contact) => {
      const { id, phone: callerPhone, created_at } = contact
      const createdAt = Date.parse(created_at)
      // The lookup says that a contact is done but not when, so the time of writing is used as the
      // time it was settled.
      const doneAt = done.has(id) ? createdAt : null
      const { waits } = ofCallback({ lineId: '', callerPhone, createdAt, doneAt })
      // Looking at a contact only ends is_new; is_open lasts while the standings say that the
      // visitor waits. One who no longer waits is never new, even if nobody looked.
      return { ...contact, is_new: waits && !looked.has(id), is_open: waits }
    })
  }

  return {
    getConfig,
    updateConfig,
    getSessions: () => readList('/practice/chat-sessions', 'Couldn’t load website chats', toSession),
    getSessionMessages: (sessionId: string) =>
      readList(`/practice/chat-sessions/${idInPath(sessionId)}/messages`, 'Couldn’t load this chat', toMessage),
    getContacts,
    markContactsSeen: (ids: string[]) => ids.forEach((id) => settle(id, 'looked')),
    // Undoing removes by id alone, as unsettle takes no mark.
    markContactDone: (id: string, done: boolean) => (done ? settle(id, 'item') : unsettle(id)),
  }
}
