/** A visitor's conversation with the assistant on the practice's website. Times are ISO-8601. */
export interface WebChatSession {
  session_id: string
  visitor_name: string | null
  /** "active" while the visitor is chatting; anything else has ended. */
  status: string
  message_count: number
  contact_id: string | null
  created_at: string
  last_activity_at: string
}

export interface WebChatMessage {
  id: string
  role: 'visitor' | 'assistant'
  body: string
  created_at: string
  suggestion?: { kind: string; title: string; url: string }
}

/** What a visitor left so that the practice can reach them. */
export interface WebChatContact {
  id: string
  session_id: string | null
  visitor_name: string | null
  phone: string | null
  email: string | null
  message: string | null
  created_at: string
}

/** The service requires an e-mail address, and stores this one for a visitor who left none. */
export const PLACEHOLDER_EMAILS: ReadonlySet<string> = new Set(['no-email@visitor.invalid'])

export function cleanEmail(email: string | null | undefined): string | null {
  const trimmed = email?.trim()
  return trimmed && !PLACEHOLDER_EMAILS.has(trimmed.toLowerCase()) ? trimmed : null
}
