/** The messages that the service sends by itself, in the order of every list. */
export const BUILTIN_KEYS = ['client_journey', 'welcome_packet', 'appointment_emails', 'forms_reminder'] as const
export type BuiltinKey = (typeof BUILTIN_KEYS)[number]

export const SEND_STATUSES = [
  'queued',
  'sent',
  'delivered',
  'delayed',
  'didnt_arrive',
  'emails_off_spam',
  'not_sent',
] as const

export interface RecentSend {
  message_id: string
  event: string
  channel: 'email' | 'sms'
  status: (typeof SEND_STATUSES)[number]
  at: string | null
}

interface Channels {
  email: boolean
  sms: boolean
}

export interface BuiltinAutomation {
  key: BuiltinKey
  on: boolean
  /** In effect now; `settings` holds what the practice chose. */
  channels: Channels
  timing: {
    kind: string
    hours_before?: number[] | undefined
    confirmations?: boolean | undefined
    first_after_hours?: number | undefined
    /** "HH:MM" */
    then_daily_at?: string | undefined
    waiting_after_business_hours?: number | undefined
  }
  stops_when: string[]
  sent_this_week: number
  didnt_arrive_this_week: number
  /** The counts are lower bounds. */
  counts_capped: boolean
  needs_email_setup: boolean
  recent_sends: RecentSend[]
  settings: {
    enabled?: boolean | undefined
    bundle_id?: string | null | undefined
    channels?: Partial<Channels> | undefined
    hours_before?: number[] | undefined
    sms_text?: string | undefined
    email_subject?: string | undefined
    email_body?: string | undefined
    confirmations?: boolean | undefined
  }
  template: { id: string; name: string } | null
}

/** A change of one message: only what is named changes. */
export type BuiltinChange =
  | { key: 'client_journey'; enabled: boolean }
  | { key: 'welcome_packet'; enabled?: boolean; bundle_id?: string | null; channels?: Partial<Channels> }
  | {
      key: 'appointment_emails'
      enabled?: boolean
      hours_before?: number[]
      channels?: Partial<Channels>
      sms_text?: string
      email_subject?: string
      email_body?: string
      confirmations?: boolean
    }
  | { key: 'forms_reminder'; enabled?: boolean; channels?: { email?: boolean } }

export type BuiltinsAnswer =
  | { state: 'ok'; builtins: BuiltinAutomation[] }
  /** The copy kept from the last good answer of the same practice, if there is one. */
  | { state: 'offline'; builtins: BuiltinAutomation[] | null; fetchedAt: string | null }
  | { state: 'forbidden' | 'not_set_up' | 'error' }

export type BuiltinSaved =
  | { ok: true; builtin: BuiltinAutomation }
  | { ok: false; problem: 'forbidden' | 'not_set_up' | 'invalid' | 'offline' | 'unknown' | 'failed'; message: string }

export type BuiltinTested = { ok: true } | { ok: false; message: string }
