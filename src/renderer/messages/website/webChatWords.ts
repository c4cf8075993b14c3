/*
 * Turns website chat sessions and contact records into the values and words that the chat screens
 * show. `detailsBySession` joins both kinds of record, and the wording functions then take a
 * session or a name with the joined details; undefined details mean that no record was found for
 * the chat. Where only one way to reach the visitor is named, the phone goes before the e-mail.
 */
import { formatPhone } from '#shared/clients/phone.ts'
import { cleanEmail, type WebChatContact, type WebChatMessage, type WebChatSession } from '#shared/messages/webChat.ts'

export const UNKNOWN_VISITOR = 'Website visitor'

export interface VisitorDetails {
  contactId: string
  /**
   * Empty when none was given, so a fallback needs `||` rather than `??`.
   */
  name: string
  phone: string | null
  email: string | null
  message: string
  /**
   * In milliseconds, or 0 if the date can't be read.
   */
  at: number
  isNew: boolean
  /** What else they left in the same chat. */
  more: VisitorDetails[]
}

type Details = VisitorDetails | undefined

/**
 * Counts digits only, but returns the text as typed, trimmed: "555-0142" has seven and is kept
 * with its hyphen, while "555-01" gives null.
 */
function cleanPhone(phone: string | null): string | null {
  return phone && phone.replace(/\D/g, '').length >= 7 ? phone.trim() : null
}

function detailsOf(contact: WebChatContact): VisitorDetails {
  return {
    contactId: contact.id,
    name: contact.visitor_name?.trim() ?? '',
    phone: cleanPhone(contact.phone),
    email: cleanEmail(contact.email),
    message: contact.message?.trim() ?? '',
    at: Date.parse(contact.created_at) || 0,
    isNew: contact.is_new,
    more: [],
  }
}

/** The contact that a session names wins over a contact that names the session. */
export function detailsBySession(
  sessions: WebChatSession[],
  contacts: WebChatContact[],
): Record<string, VisitorDetails> {
  const byId = new Map(contacts.map((contact) => [contact.id, contact]))
  const details = new Map<string, VisitorDetails>()
  // The first contact added for a session heads its details, and later ones go into its `more`.
  // The head may come up again in the second loop and is skipped there by its id.
  const add = (sessionId: string | null, contact: WebChatContact | undefined) => {
    if (!sessionId || !contact) return
    const first = details.get(sessionId)
    if (!first) details.set(sessionId, detailsOf(contact))
    else if (first.contactId !== contact.id) first.more.push(detailsOf(contact))
  }
  // Has to run before the loop over the contacts. If session s1 names c2, and c1 and c2 both name
  // s1, the result is c2 with `more` [c1]; the other way round, c1 would be the head.
  for (const session of sessions) add(session.session_id, byId.get(session.contact_id ?? ''))
  for (const contact of contacts) add(contact.session_id, contact)
  return Object.fromEntries(details)
}

export function visitorName(session: WebChatSession, details: Details): string {
  return session.visitor_name?.trim() || details?.name || UNKNOWN_VISITOR
}

/**
 * Without the first check, the placeholder would be cut to "Website" in labels such as "Call
 * them".
 */
export function shortName(name: string): string {
  return name === UNKNOWN_VISITOR ? 'them' : (name.split(/\s+/)[0] ?? name)
}

/**
 * Null rather than an empty text, so that callers can put their own words in with `??`.
 */
export function reachLine(details: Details): string | null {
  return [formatPhone(details?.phone), details?.email].filter(Boolean).join(' · ') || null
}

export function leftSummary(session: WebChatSession, details: Details): string {
  const left = formatPhone(details?.phone) || details?.email
  if (left) return `left ${left}`
  return session.status === 'active' ? 'chatting now' : 'no contact details left'
}

export function listPreview({ message_count, status }: WebChatSession, details: Details): string {
  return [
    message_count === 1 ? '1 message' : `${message_count} messages`,
    status === 'active' && 'chatting now',
    details?.phone ? 'left a number' : details?.email && 'left an email',
  ]
    .filter(Boolean)
    .join(' · ')
}

export function footerNote(name: string, details: Details): string {
  const lead = 'You can’t reply in website chat.'
  if (details?.phone) return `${lead} Call or text ${shortName(name)} instead.`
  if (details?.email) return `${lead} Email ${shortName(name)} at ${details.email} instead.`
  return `${lead} This visitor left no phone number or email.`
}

/** The assistant's newest message, while the visitor is still chatting. */
export function aiWorkingOn(session: WebChatSession, messages: WebChatMessage[]): string | null {
  // Newest by position, so `messages` must run from old to new.
  return session.status === 'active' ? (messages.findLast(({ role }) => role === 'assistant')?.id ?? null) : null
}

export function suggestedVideo({ role, suggestion }: WebChatMessage): { title: string; url: string } | null {
  if (role !== 'assistant' || suggestion?.kind !== 'video') return null
  const { url } = suggestion
  const title = suggestion.title.trim()
  // `canParse` has to come first, since `new URL` throws on a malformed address. An http address
  // gives null as well.
  return title && URL.canParse(url) && new URL(url).protocol === 'https:' ? { title, url } : null
}
