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
  role: 'visitor' | 'assistant' | 'other'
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
  /** Nobody has looked at it on this computer. False once it is older than five weeks. */
  is_new: boolean
  /**
   * Nobody has marked it done on this computer or, since it was looked at, the client as contacted. False once it is older
   * than five weeks.
   */
  is_open: boolean
}

/** The service requires an e-mail address, and stores this one for a visitor who left none. */
export const PLACEHOLDER_EMAILS: ReadonlySet<string> = new Set(['no-email@visitor.invalid'])

export function cleanEmail(email: string | null | undefined): string | null {
  const trimmed = email?.trim()
  return trimmed && !PLACEHOLDER_EMAILS.has(trimmed.toLowerCase()) ? trimmed : null
}

export interface ChatDayHours {
  /** "HH:MM" */
  open?: string
  close?: string
  closed?: boolean
}

/**
 * The practice's chat on its website. The service keeps it and answers a patch with the whole record; any field may be
 * missing.
 */
export interface ChatWidgetConfig {
  enabled?: boolean
  /** Set once the practice has set up its chat. */
  created_at?: string
  /** Names the chat in the code for the practice's website. */
  widget_id?: string
  /** A stock picture's id, or "custom" for the practice's own. */
  avatar_id?: string
  /** Set by an upload, never by a patch. */
  custom_avatar_url?: string | null
  /** Empty for the practice's name. */
  bot_name?: string
  bot_role?: string
  bot_personality?: string
  /** The chat's first message. */
  greeting?: string
  /** Shown before chatting. */
  consent_text?: string
  require_name?: boolean
  logo_url?: string | null
  /** "#RRGGBB" */
  theme_color?: string
  position?: string
  bubble_size?: string
  teaser_text?: string | null
  bubble_pulse?: boolean
  /** Counts while the practice has no setting of its own for the website chat. */
  show_powered_by?: boolean
  contact_form_enabled?: boolean
  /** "close" for a chat that closes with the practice. */
  after_hours?: string
  after_hours_message?: string
  /** The chat's own hours by day. Without them, the practice's apply. */
  business_hours?: Record<string, ChatDayHours> | null
  scheduling_enabled?: boolean
  /** A booking form's id, or "auto" for the practice's main one. */
  scheduling_form_id?: string | null
  scheduling_url?: string | null
  /** Where the chat works besides the practice's own website. */
  allowed_domains?: string[]
  /** Questions to tap, in place of those marked among the practice's answers. */
  faq_chips?: { question: string }[]
}
