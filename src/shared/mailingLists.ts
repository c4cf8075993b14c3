export const LIST_NOTIFY = ['off', 'each', 'daily'] as const

export const DEFAULT_CONFIRM_SUBJECT = '{practice} — Please confirm your subscription'
export const DEFAULT_CONFIRM_BODY = 'Hi {first_name},\n\nPlease confirm you want {list} emails from {practice}.'
export const DEFAULT_CONFIRMED_MESSAGE = 'You’re subscribed to {list} from {practice}.'

/** The people who asked for a practice's e-mails or texts. */
export interface MailingList {
  list_id: string
  name: string
  description: string | null
  /** Double opt-in. */
  confirm_required: boolean
  confirm_subject: string
  confirm_body: string
  confirmed_message: string
  notify: (typeof LIST_NOTIFY)[number]
  counts: { subscribed: number; pending: number; unsubscribed: number }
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
