// The practice's e-mail templates, and what previews and tests of them answer.
import { z } from 'zod'

import { BLOCK_FIELDS, BLOCK_SPEC_LIMITS, ONE_LINE, type ClientDetailField, type EmailBlockSpec } from './email.ts'

export const TEMPLATE_LIMITS = { nameChars: 80, subjectChars: 150, pageTitleChars: 120, secureBodyChars: 5000 } as const

export const SecureContentSchema = z.strictObject({
  page_title: z.string().min(1).max(TEMPLATE_LIMITS.pageTitleChars).regex(ONE_LINE),
  body: z
    .array(
      z.discriminatedUnion('t', [
        z.strictObject({ t: z.literal('text'), value: z.string().min(1).max(TEMPLATE_LIMITS.secureBodyChars) }),
        z.strictObject({
          t: z.literal('field'),
          name: z.enum(BLOCK_FIELDS),
          fallback: z.string().max(BLOCK_SPEC_LIMITS.fallbackChars),
        }),
      ]),
    )
    .min(1)
    .max(BLOCK_SPEC_LIMITS.maxRunsPerBlock),
})

/** What the client reads on the practice's secure page, after a code. */
export type SecureContent = z.output<typeof SecureContentSchema>

export type SendsAs = 'regular' | 'secure'

export interface EmailTemplate {
  id: string
  name: string
  sends_as: SendsAs
  secure_only: boolean
  subject: string | null
  /** As the service sent it: possibly malformed, or newer than this computer knows. */
  spec: object | null
  /** Likewise. */
  secure: object | null
  /** "practice", or "starter:" and the automatic e-mail that the template was made for. */
  origin: string
  /** The automations that use it. */
  used_in: string[]
  /** A starter that the practice has changed. */
  edited: boolean
  /** Sent back with every change. */
  version: number
  archived: boolean
  updated_at: string | null
}

export interface TemplateFields {
  regular: string[]
  secure: string[]
}

export type TemplateList =
  | { state: 'ok'; templates: EmailTemplate[]; fields: TemplateFields }
  /** The list from earlier, if there is one. */
  | { state: 'offline'; templates: EmailTemplate[] | null; fields: TemplateFields | null; fetchedAt: string | null }
  | { state: 'not_set_up' }

export interface TemplateInput {
  /** Both for a template that exists, neither for a new one. */
  id?: string
  version?: number
  name: string
  sends_as: SendsAs
  subject?: string | null
  spec?: EmailBlockSpec | null
  secure?: SecureContent | null
}

export type TemplateProblem =
  | 'template_changed'
  | 'template_in_use'
  | 'template_secure_only'
  | 'template_invalid'
  | 'not_allowed'
  | 'not_found'
  | 'offline'
  | 'unknown'
  | 'failed'

export type TemplateWriteResult =
  | { ok: true; template: EmailTemplate }
  | { ok: false; problem: TemplateProblem; message: string; usedIn?: number }

export type EmailTestResult = { ok: true } | { ok: false; message: string }

export interface EmailPreview {
  /** A whole document made by the service. */
  html: string
  text: string
  /** The client details that had no value. */
  missingFields: string[]
}

export interface EmailPreviewRequest {
  spec: EmailBlockSpec
  subject?: string | null
  /** Rendered as if the sample client had no value for them. */
  emptyFields?: ClientDetailField[]
}

export interface SecurePreviewRequest {
  secure: SecureContent
  emptyFields?: ClientDetailField[]
}

export const PREVIEW_OFFLINE = 'email_preview_offline'
export const PREVIEW_UNAVAILABLE = 'email_preview_unavailable'

export const MEMBER_NOTE = 'Owners and admins can change templates.'
export const PRIVACY_NOTE = 'Keep this about your practice. Don’t put a client’s details in a template.'
export const CONFLICT_TEXT = 'Someone else changed this template. Reload to see their changes.'

/** The key of an unsaved e-mail on this computer. */
export const DRAFT_KEY_PATTERN = /^[A-Za-z0-9_-]{1,128}$/

export interface EmailDraft {
  spec: unknown
  savedAt: string
  /** Of the saved e-mail that the words began from; null for a draft of an earlier Kivo. */
  version: number | null
}
