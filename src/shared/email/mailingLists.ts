export const LIST_NOTIFY = ['off', 'each', 'daily'] as const
export type ListNotify = (typeof LIST_NOTIFY)[number]

export const MEMBER_STATUSES = ['subscribed', 'pending', 'unsubscribed'] as const
export type MemberStatus = (typeof MEMBER_STATUSES)[number]

/** The name sounds as if the list held people in care. */
export const LIST_WARNINGS = ['LIST_NAME_CARE_WORD'] as const
export type ListWarning = (typeof LIST_WARNINGS)[number]

export const LIST_LIMITS = {
  name: 120,
  description: 240,
  confirm_subject: 200,
  confirm_body: 4000,
  confirmed_message: 500,
  search: 254,
} as const

export const LIST_NAME_MISSING = 'Give the list a name.'

export const DEFAULT_CONFIRM_SUBJECT = '{practice} — Please confirm your subscription'
export const DEFAULT_CONFIRM_BODY = 'Hi {first_name},\n\nPlease confirm you want {list} emails from {practice}.'
export const DEFAULT_CONFIRMED_MESSAGE = 'You’re subscribed to {list} from {practice}.'

/** What the practice sets. */
export interface ListFields {
  name: string
  /** Shown to people when they confirm. */
  description: string | null
  /** Double opt-in. */
  confirm_required: boolean
  confirm_subject: string
  confirm_body: string
  confirmed_message: string
  notify: ListNotify
}

/** The people who asked for a practice's e-mails or texts. */
export interface MailingList extends ListFields {
  list_id: string
  counts: Record<MemberStatus, number>
  /** Members who joined since this person last opened the list. */
  new_count: number
  created_at: string | null
  updated_at: string | null
}

export type MailingListsAnswer = { available: false } | { available: true; lists: MailingList[] }

export interface ListRefusal {
  ok: false
  error: string
  code?: string
  field?: 'name' | 'confirm_subject'
}

export type ListSaved = { ok: true; list: MailingList; warnings: ListWarning[] } | ListRefusal

export type ListChanged = { ok: true } | ListRefusal

/** `saved` is false when the person closed the save dialog. */
export type ListExported = { ok: true; saved: boolean } | ListRefusal

export interface MailingListMember {
  member_id: string
  channel: 'email' | 'phone'
  email: string | null
  phone: string | null
  first_name: string | null
  /** Null when the service names a status that we don't know. */
  status: MemberStatus | null
  joined_at: string | null
  confirmed_at: string | null
  unsubscribed_at: string | null
  source_form_id: string | null
  source_form_name: string | null
  /** Joined since this person last opened the list. */
  is_new: boolean
}

export interface MembersPage {
  members: MailingListMember[]
  next_cursor: string | null
}

export interface MembersQuery {
  status?: MemberStatus | null
  q?: string | null
  cursor?: string | null
}
