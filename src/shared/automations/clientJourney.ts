export const MAX_REPLY_SUBJECT = 200
export const MAX_REPLY_BODY = 4000

export interface JourneyDraft {
  enabled: boolean
  /** The form that the reply's "Book a time" button opens. */
  booking_form_id: string | null
  reply_subject: string
  reply_body: string
  /** Who gets the inquiries that need a person; null is the owner. */
  assignee_sub: string | null
}

export interface JourneySettings extends JourneyDraft {
  /** Business hours without a booking before an inquiry waits for a person. */
  waiting_after_business_hours: number
  updated_at: string | null
}

/** The reply to test, saved or not. */
export interface JourneyTest {
  reply_subject?: string | undefined
  reply_body?: string | undefined
  booking_form_id?: string | undefined
}

export const WAITING_REASONS = ['not_booked', 'no_email', 'reply_failed'] as const

/** An inquiry that waits for this person. */
export interface JourneyWaitingItem {
  journey_id: string
  submission_id: string
  form_id: string
  reason: (typeof WAITING_REASONS)[number]
  since: string
  assignee_sub: string | null
}

export interface JourneyWaiting {
  /** False: the service has no journeys. */
  available: boolean
  items: JourneyWaitingItem[]
}

export type JourneyRefusal = { ok: false; error: string; code?: string | undefined }
export type JourneySaved = { ok: true; settings: JourneySettings } | (JourneyRefusal & { field?: 'booking_form_id' })
export type JourneyTested = { ok: true; to: string | null } | JourneyRefusal

/** The fields that can be changed. */
export const draftOf = ({
  enabled,
  booking_form_id,
  reply_subject,
  reply_body,
  assignee_sub,
}: JourneyDraft): JourneyDraft => ({ enabled, booking_form_id, reply_subject, reply_body, assignee_sub })
