import type { ClientName } from '#shared/clients/phoneOwners.ts'

export interface OpenSlot {
  start: string
  end: string
  /** Written by the service, on the calendar's own clock. */
  time: string
  available: boolean
}

export interface OpenTimes {
  closed: boolean
  slots: OpenSlot[]
}

export interface BookingDetails {
  slot_start: string
  client_number: string
  text_confirmation?: boolean
  client_email?: string
  modality?: 'virtual' | 'in_person'
  video_link?: string
}

/** What a client booked on one of the practice's booking pages. */
export interface FormsBooking {
  hold_id: string
  slot_start: string | null
  slot_end: string | null
  status: string
  client_name: ClientName
  client_phone: string | null
  client_email: string | null
  form_name: string | null
  /** Set when the page books into a line's calendar, whose appointment then shows the visit. */
  line_id: string | null
  held_at: string | null
}

export interface CalendarEvent {
  uid: string
  start: string
  end: string
  summary?: string
  description?: string
  location?: string
}

export const WAITLIST_SOURCES = ['booking_page', 'ai_receptionist', 'hold_expired'] as const

export interface WaitlistEntry {
  id: string
  form_id: string
  form_name: string | null
  page_form_id: string | null
  /** Null for someone who waits on a booking page. */
  line_id: string | null
  line_name: string | null
  date: string | null
  slot_start: string | null
  source: (typeof WAITLIST_SOURCES)[number]
  status: 'waiting' | 'offered'
  created_at: string | null
  offered_at: string | null
  offer_texted: boolean
  submission_id: string | null
  client_name: ClientName
  client_email: string | null
  client_phone: string | null
  /** The submission is in this computer's forms inbox. */
  form_here: boolean
  /** The line to call or text the client from. */
  action_line_id: string | null
  can_text: boolean
}

export const OFFER_WHO = ['first', 'first_3', 'everyone'] as const

/** Names a line's calendar or a booking page. */
export interface OfferOpeningRequest {
  line_id?: string
  form_id?: string
  mode: 'slot' | 'week'
  slot_start?: string
  who: (typeof OFFER_WHO)[number]
  channels: { sms: boolean; email: boolean }
  /** Reports whom the offer would reach, and sends nothing. */
  dry_run?: true
}

export interface ChannelResult {
  /** "not_requested", "ready", "sent", "queued", "needs_device_offer", "skipped" or "failed". */
  status: string
  reason: string | null
  message: string | null
  send_at: string | null
}

export interface OfferedPerson {
  /** Of the waitlist entry. */
  id: string
  position: number
  sms: ChannelResult
  email: ChannelResult
}

export interface OfferOpeningResult {
  offer_id: string | null
  dry_run: boolean
  waiting: number
  offered: number
  quiet_hours: boolean
  texts_wait_until: string | null
  preview: { sms_text: string; email_subject: string; email_text: string }
  results: OfferedPerson[]
}
