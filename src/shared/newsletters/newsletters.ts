import type { EmailBlockSpec } from '#shared/email/email.ts'
import type { EmailPreview } from '#shared/email/emailTemplates.ts'

export const NEWSLETTER_STATUSES = ['draft', 'scheduled', 'sending', 'held', 'sent', 'canceled'] as const
export type NewsletterStatus = (typeof NEWSLETTER_STATUSES)[number]

/** Why the practice can't send newsletters now. */
export const AVAILABILITY_REASONS = [
  'email_not_set_up',
  'trust_level',
  'practice_held',
  'own_domain_required',
  'postal_address_required',
  'part2_consent_required',
] as const
export type AvailabilityReason = (typeof AVAILABILITY_REASONS)[number]

/** For which kind of practice the ready-made designs are worded. */
export const WORD_SETS = ['therapy', 'home_care', 'general'] as const
export type WordSet = (typeof WORD_SETS)[number]

export const TEMPLATE_ORIGINS = ['my_template', 'kivo_design', 'imported'] as const

export interface NewsletterState {
  enabled: boolean
}

export interface NewsletterSummary {
  id: string
  name: string
  subject: string
  status: NewsletterStatus
  held_reason: string | null
  list_count: number
  send_at: string | null
  sent_at: string | null
  updated_at: string | null
  version: number
  results: { sent: number; delivered: number; didnt_arrive: number; unsubscribed: number; replies: number }
}

export interface NewsletterAvailability {
  available: boolean
  reasons: AvailabilityReason[]
}

export type NewsletterList =
  | { enabled: false }
  | {
      enabled: true
      newsletters: NewsletterSummary[]
      availability: NewsletterAvailability
      /** The IANA name of the zone in which times are shown. */
      timeZone: string
    }

/** A ready-made design. */
export interface NewsletterDesign {
  design_id: string
  name: string
  offer: boolean
  word_set: WordSet
  thumbnail_html: string
  spec?: EmailBlockSpec
}

export interface NewsletterTemplate {
  id: string
  name: string
  origin: (typeof TEMPLATE_ORIGINS)[number]
  spec: unknown
  version: number
  updated_at: string | null
}

export interface NewsletterDraft {
  id: string
  name: string
  subject: string
  status: string
  version: number
  /** Null while it has no words, or when they come from an imported design. */
  spec: EmailBlockSpec | null
  imported: boolean
  importedContent: { templateId: string; values: Record<string, string> } | null
  /** The ready-made design that it was started from. */
  designId: string | null
}

/** The footer that the service adds to every newsletter. */
export interface FooterView {
  practiceName: string
  postalAddress: string | null
  reasonLine: string
  links: string[]
}

export interface NewsletterPreview extends EmailPreview {
  footer: FooterView | null
}

/** In the order in which they are shown. */
export const NOTE_IDS = ['marketing_v1', 'inducement_v1'] as const
export type NoteId = (typeof NOTE_IDS)[number]

export interface NewsletterNote {
  id: NoteId
  title: string
  text: string
  /** It concerns this practice. */
  applies: boolean
  /** It should be shown now. */
  due: boolean
}

export const NOTE_WORDING: Record<NoteId, { title: string; text: string }> = {
  marketing_v1: {
    title: 'Newsletters and marketing',
    text: 'Newsletters about your own services are fine. If another company pays you to mention its product or service, you need each client’s written permission first.',
  },
  inducement_v1: {
    title: 'Medicare and Medicaid clients',
    text: 'If you see clients on Medicare or Medicaid: free services, discounts and gifts can break federal rules. Keep gifts under $15 each and $75 a year per person, never cash or gift cards, and don’t advertise discounts to people whose care those programs pay for.',
  },
}

export const NOTE_SEEN_FAILED = 'That didn’t save. The note will show again next time.'

/** A code of the service, or "UNKNOWN" when the request may have been carried out. */
export interface NewsletterRefusal {
  ok: false
  error: string
  code?: string
}

export type DesignsAnswer = { ok: true; word_set: WordSet; designs: NewsletterDesign[] } | { ok: false; error: string }
export type TemplatesAnswer = { ok: true; templates: NewsletterTemplate[] } | { ok: false; error: string }
export type TemplateSaved = { ok: true; template: NewsletterTemplate } | NewsletterRefusal
export type NotesAnswer = { ok: true; notes: NewsletterNote[] } | { ok: false }
export type NewsletterCanceled = { ok: true; newsletter: NewsletterSummary | null } | NewsletterRefusal
export type NewsletterCreated = { ok: true; newsletterId: string; name: string } | NewsletterRefusal
export type NewsletterOpened = { ok: true; newsletter: NewsletterDraft } | (NewsletterRefusal & { status: number })
export type NewsletterSaved = { ok: true; version: number } | (NewsletterRefusal & { status: number })

export type DraftSource =
  | { type: 'blank' }
  | { type: 'kivo_design'; id: string; word_set?: WordSet }
  | { type: 'my_template'; id: string }
  | { type: 'imported'; id: string }

export interface DraftInput {
  name: string
  source: DraftSource
  listIds?: string[]
}

/** Whose words a template takes. */
export type TemplateSource = { newsletterId: string } | { spec: EmailBlockSpec }

export const NEWSLETTER_NAME_MAX = 200
export const MAX_LISTS = 20
