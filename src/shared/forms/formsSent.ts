export const SENT_STATUSES = ['sent', 'in_progress', 'completed', 'expired', 'revoked'] as const
export type SentStatus = (typeof SENT_STATUSES)[number]

/** The service lists the newest sends only, and gives no way to those before. */
export const MOST_SENDS = 100

export interface SentReminder {
  sent_at: string
  /** "auto", or "manual" when someone sent it by hand. */
  type: string
  days_before_deadline: number | null
}

/** A packet or a single form that was emailed to one client. Times are ISO 8601, or empty. */
export interface SentRow {
  id: string
  packet_id: string
  packet_name: string
  recipient_name: string
  status: SentStatus
  items_total: number
  items_completed: number
  deadline_at: string
  sent_at: string
  completed_at: string | null
  reminders: SentReminder[]
}

export interface SentItem {
  form_id: string
  form_name: string
  required: boolean
  status: 'submitted' | 'pending'
  submission_id: string | null
  submitted_at: string | null
}

export interface SentDetail extends SentRow {
  recipient_email: string
  recipient_phone: string | null
  items: SentItem[]
}

export interface ClientDetails {
  name: string
  email: string
  /** As typed, or empty. It is never texted. */
  phone: string
}

export interface WhatToSend {
  kind: 'packet' | 'form'
  id: string
}

export interface SendFormsInput extends ClientDetails {
  what: WhatToSend
  /** A day of the practice's calendar, such as "2026-03-04". */
  dueDate: string
  /** The start of the visit that the forms are for. */
  visitAt?: number | undefined
}

export type SendField = Exclude<keyof SendFormsInput, 'visitAt'>

export interface SentFailure {
  ok: false
  error: string
  field?: SendField
  /** The request may have been carried out. */
  code?: 'UNKNOWN'
}

export type SentActionResult<Done = object> = ({ ok: true } & Done) | SentFailure

export interface EditNotice {
  notice: string
  warning?: true
}
