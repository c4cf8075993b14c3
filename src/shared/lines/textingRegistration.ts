import { oneOf } from '#shared/values/read.ts'

// Registering a number's texts with the phone carriers: a campaign for a local number, a verification for a toll-free one.
import type { LineRecord } from './lines.ts'

const FAILED_CAMPAIGN_STATUSES = [
  'FAILED',
  'REJECTED',
  'SUSPENDED',
  'DORMANT',
  'TELNYX_FAILED',
  'MNO_REJECTED',
  'MNO_FAILED',
]
const REVIEW_CAMPAIGN_STATUSES = ['PENDING', 'REGISTRATION_PENDING', 'TELNYX_REVIEW', 'MNO_REVIEW']

/** The carriers refused the campaign, which may be submitted again. */
export const isCampaignRetry = (status: string | null | undefined): boolean =>
  FAILED_CAMPAIGN_STATUSES.includes(status?.toUpperCase() ?? '')

export const isCampaignUnderReview = (status: string | null | undefined): boolean =>
  REVIEW_CAMPAIGN_STATUSES.includes(status?.toUpperCase() ?? '')

/** The service may store the word "null" for a number that was never submitted. */
export const wasCampaignSubmitted = (status: string | null | undefined): boolean => !!status && status !== 'null'

export function noChargeText(status: string | null | undefined): string {
  if (isCampaignUnderReview(status)) return 'Already submitted for review; nothing more to pay.'
  if (isCampaignRetry(status)) return 'Resubmission already paid; no charge.'
  return 'Your texting setup fee is already paid.'
}

export type CampaignStage = 'active' | 'failed' | 'review' | 'submitted' | 'new'

/** The letter case of the stored status counts. */
export function campaignStage({
  campaign_status: status,
  sms_enabled,
}: Pick<LineRecord, 'campaign_status' | 'sms_enabled'>): CampaignStage {
  if (FAILED_CAMPAIGN_STATUSES.includes(status ?? '')) return 'failed'
  if (sms_enabled) return 'active'
  if (REVIEW_CAMPAIGN_STATUSES.includes(status ?? '')) return 'review'
  return wasCampaignSubmitted(status) ? 'submitted' : 'new'
}

export const TOLL_FREE_TEXTING_HINT =
  'Toll-free numbers can text after a one-time carrier verification, usually decided within 1–2 weeks. Calls and voicemail work meanwhile.'

export const TOLL_FREE_STAGES = ['new', 'in_review', 'needs_info', 'rejected', 'verified'] as const
export type TollFreeStage = (typeof TOLL_FREE_STAGES)[number]

export const TOLL_FREE_STAGE_LABEL: Readonly<Record<TollFreeStage, string>> = {
  new: 'Not set up',
  in_review: 'Under review',
  needs_info: 'Details needed',
  rejected: 'Not approved',
  verified: 'Verified',
}

/** What the carriers' own word for a verification means. */
export function tollFreeStage(status: string | null | undefined): TollFreeStage {
  const word = (status ?? '').trim().toLowerCase()
  if (word === 'waiting for customer') return 'needs_info'
  return oneOf(['verified', 'rejected'], word) ?? (word ? 'in_review' : 'new')
}

export const OPT_IN_METHODS = ['intake_form', 'online_form', 'text_first'] as const
export type OptInMethod = (typeof OPT_IN_METHODS)[number]

export const TOLL_FREE_TEXTS = [
  'use_case',
  'message_volume',
  'description',
  'message_flow',
  'sample1',
  'sample2',
  'help_message',
  'optin_message',
  'privacy_policy_url',
  'contact_first_name',
  'contact_last_name',
  'contact_email',
  'contact_phone',
] as const

/** What the carriers are told about the texts of a toll-free number, as it is edited. */
export interface TollFreeForm extends Record<(typeof TOLL_FREE_TEXTS)[number], string> {
  /** In the order in which they were ticked. */
  opt_in_methods: OptInMethod[]
  /** Links to pages that show how clients agree. */
  opt_in_image_urls: string[]
}

type OptionalText = 'help_message' | 'optin_message' | 'privacy_policy_url'

/** The form as it is checked and submitted. */
export type TollFreeContent = Omit<TollFreeForm, OptionalText> & Record<OptionalText, string | null>

export interface TollFreeVerificationRecord {
  /** The carriers' own word. */
  status: string | null
  stage: TollFreeStage
  /** Why they refused, or what they ask. */
  reason: string | null
  submitted_at: string | null
  /** A refused or returned verification may be sent again. */
  can_submit: boolean
  message: string | null
  /** Null until the service knows it. */
  fee_cents: number | null
  blockers: { code: string; message: string }[]
  business: { registered: boolean }
  options: { use_cases: string[]; volumes: string[]; use_case_default: string; volume_default: string }
  /** What was saved last, else what the service prepared, over the contact person that it suggests. */
  contact_defaults: Partial<TollFreeForm>
  content: Partial<TollFreeForm> | null
  defaults: Partial<TollFreeForm> | null
  consent_text: string
  opt_in_page_url: string
  consent_form: { bytes: number; content_type: string } | null
}

export interface TollFreeCheck {
  id: string
  status: 'pass' | 'warn' | 'fail'
  title: string
  detail: string
}

export interface ConsentFormFile {
  content_type: string
  data_b64: string
}

export interface CampaignState {
  ok: boolean
  campaign_status: string | null
  campaign_status_reason: string | null
  campaign_status_reason_raw: string | null
  sms_enabled: boolean
  message?: string
}

/** The wording under which clients agree to texts, as the service would register it. */
export type OptInPreview =
  | { kind: 'unsupported' }
  | {
      kind: 'server'
      messageFlow: string
      optinMessage: string
      method: string
      pageUrl: string
      sample3?: string
    }

export interface TextingFee {
  fee_cents: number
  texting_available?: boolean
}
