// What the page that clients fill in (tools/clientPage) and the stand-in send each other.

export interface ClientForm {
  form_id: string
  practice_name: string
  title: string
  description: string | null
  form_spec: unknown
  theme_spec: unknown
  /** The current inbox key of everyone who receives the form. */
  recipients: { recipient_key_id: string; key_version: number; public_key_b64: string }[]
  hosted_header_text?: string | null
  show_hosted_header?: boolean
  show_practice_branding?: boolean
  show_hipaa_badge?: boolean
  /** On a practice's own web site the form has the classic look and no page around it. */
  embedded?: boolean
  /** The practice has automations that write to whoever sends this form. */
  follows_up?: boolean
  /** Where the sealed answers go. A preview has none. */
  submit_path?: string
}

/** The calendar can't open the answers, so a booking step's choice travels beside them. */
export interface BookingRequest {
  element_id: string
  choice: Record<string, unknown>
  client: { name: string; phone: string }
}

export interface SealedSubmission {
  /** The same for every attempt at one submission, whatever was changed in between. */
  request_id: string
  attempt: number
  envelopes: { recipient_key_id: string; key_version: number; ciphertext_b64: string }[]
  /** Only for a form that is followed up: automations never see the answers. */
  contact?: { name: string; email: string; phone: string }
  bookings: BookingRequest[]
  /** Where the client asked to be put on a mailing list, and the address or number for it. */
  signups: { element_id: string; address: string; first_name: string }[]
  honeypot: string
}

export interface SubmissionReceipt {
  /** The attempt that was accepted: an earlier one, when only its response was lost. */
  attempt?: number
  /** A path on this site, such as a packet's next form. */
  continueAction?: { label: string; href: string }
  pendingConfirmation?: boolean
}
