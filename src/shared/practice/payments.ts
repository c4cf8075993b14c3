export const PAYMENTS_STATES = [
  'unavailable',
  'available',
  'onboarding',
  'on',
  'paused',
  'read_only',
  'blocked',
] as const
export const PAYMENTS_ACTIONS = [
  'setup',
  'send',
  'edit_own',
  'cancel_own',
  'refund',
  'view_totals',
  'export',
  'settings',
] as const

/** What Payments is for this practice, and what the signed-in person may do there. */
export interface PaymentsCapability {
  state: (typeof PAYMENTS_STATES)[number]
  actions: Record<(typeof PAYMENTS_ACTIONS)[number], boolean>
  read_only_until: string | null
  evidence_pdf?: true
}

/** What a team member reads to a client before recording a verbal texting consent. */
export interface ConsentScript {
  version: string
  text: string
  covers_payments: boolean
}

export const PAYMENTS_LIMITS = {
  minCents: 100,
  maxCents: 99_999_999,
  labelChars: 40,
  teamNoteChars: 500,
  minQuantity: 1,
  maxQuantity: 99,
  maxItems: 10,
  phoneChars: 16,
  emailChars: 254,
}
export const PAYMENTS_SEARCH_MAX_CHARS = 80

/** How a request reaches the client. */
export const PAYMENTS_CHANNELS = ['text', 'email', 'qr', 'link'] as const
export const PAYMENTS_METHODS = ['card', 'apple_pay', 'google_pay', 'cash', 'check', 'other'] as const
export const PAYMENTS_OTHER_WAY_METHODS = ['cash', 'check', 'other'] as const
export const PAYMENTS_REFUND_REASONS = ['requested_by_customer', 'duplicate', 'fraudulent'] as const
export const PAYMENTS_EXPIRY_DAYS = [3, 7, 14, 30] as const
export const PAYMENTS_TABS = ['waiting', 'paid', 'all'] as const

export type PaymentsChannel = (typeof PAYMENTS_CHANNELS)[number]
export type PaymentsMethod = (typeof PAYMENTS_METHODS)[number]
export type PaymentsTab = (typeof PAYMENTS_TABS)[number]

/** The statuses of the "waiting" tab, which also shows what expired lately. */
export const OPEN_STATUSES = ['sending', 'waiting', 'scheduled', 'sent', 'opened', 'paying', 'not_sent'] as const
export const PAID_STATUSES = [
  'paid',
  'paid_other_way',
  'refund_pending',
  'refund_failed',
  'partly_refunded',
  'refunded',
  'inquiry',
  'disputed',
  'dispute_lost',
] as const

export interface PaymentRequestItem {
  service_id: string | null
  label: string | null
  amount_cents: number | null
  qty: number | null
  tip_allowed: boolean
}

export interface PaymentRequestState {
  opened_at: string | null
  not_opened_days: number | null
  expires_in_days: number | null
  scheduled_for: string | null
  not_delivered: boolean
  shared_by_link: boolean
  reminded_at: string | null
}

/** A payment request. Amounts are whole cents. Its payment link never leaves the main process. */
export interface PaymentRequestRow {
  id: string
  /** One of `OPEN_STATUSES`, `PAID_STATUSES`, "expired", "canceled", or a word that this build doesn't know. */
  status: string
  amount_cents: number | null
  created_at: string | null
  updated_at: string | null
  number: string | null
  /** "missed_visit_fee" for such a fee. */
  kind: string | null
  channel: string | null
  currency: string | null
  tip_cents: number | null
  paid_cents: number | null
  items: PaymentRequestItem[]
  person_id: string | null
  /** The name that the contact has on this computer; left out while its contacts can't be read. */
  person_name?: string | null
  created_by_sub: string | null
  tip_for_sub: string | null
  line_id: string | null
  appointment_id: string | null
  recipient: string | null
  method: PaymentsMethod | null
  /** Brand and last digits of the card; never in the offline copy. */
  method_hint: string | null
  expires_at: string | null
  paid_at: string | null
  version: number | null
  sub_state: PaymentRequestState | null
  /** How urgently the request needs someone. */
  need?: 1 | 2 | 3
  can_send_again?: boolean
  has_payer?: boolean
  paid_twice?: boolean
  /** Only in the answer to a reminder that the service holds back until then. */
  reminder_due_at?: string
  /** Present while the client's bank questions or disputes the payment. */
  dispute?: { status: string | null }
}

export interface PaymentRequestPage {
  tab: PaymentsTab
  order: 'date' | 'need'
  rows: PaymentRequestRow[]
  next_cursor: string | null
  /** Requests that expired in the last 30 days; only on the "waiting" tab. */
  expired_recent?: PaymentRequestRow[]
  /** Local time of the offline copy; absent when the service answered. */
  cached_at?: number
}

/** A filter that isn't set is absent. */
export interface PaymentsFilters {
  /** "YYYY-MM-DD" */
  from?: string
  to?: string
  sender?: string
  serviceId?: string
  method?: PaymentsMethod
  tipsOnly?: boolean
}

export interface PaymentsListQuery extends PaymentsFilters {
  tab?: PaymentsTab
  status?: string
  personId?: string
  appointmentId?: string
  limit?: number
}

export type PaymentsSearchQuery = Omit<PaymentsListQuery, 'personId' | 'limit'>

export interface PaymentsSearchAnswer {
  rows: PaymentRequestRow[]
  matched_people: number
  /** More clients match than were searched. */
  capped: boolean
}

/** One of the practice's services, as a filter or an item of a request. */
export interface PaymentService {
  id: string
  label: string
  amount_cents: number | null
}

export type PaymentItemInput =
  | { serviceId: string; quantity: number; amountCents?: number }
  | { label: string; amountCents: number; quantity: number }

export interface PaymentRequestInput {
  /** A UUID that the page makes once for each request. */
  draftKey: string
  items: PaymentItemInput[]
  channel: PaymentsChannel
  personId?: string
  phone?: string
  email?: string
  payer?: { name: string; relation: string; phone?: string; email?: string }
  appointmentId?: string
  tipForSub?: string
  teamNote?: string
  lineId?: string
  expiresInDays?: (typeof PAYMENTS_EXPIRY_DAYS)[number]
  confirmDuplicate?: boolean
  sendMode?: 'now' | 'scheduled'
}

export interface PaymentRequestChange {
  items?: PaymentItemInput[]
  expiresInDays?: (typeof PAYMENTS_EXPIRY_DAYS)[number]
  /** Null removes the note. */
  teamNote?: string | null
  version: number
}

export interface PaidOtherWay {
  method: (typeof PAYMENTS_OTHER_WAY_METHODS)[number]
  amountCents: number
}

export interface PaymentRefund {
  amountCents: number
  reason?: (typeof PAYMENTS_REFUND_REASONS)[number]
}

export interface OwnerAsk {
  action: 'send' | 'refund'
  toSub: string
  amountCents: number
  personId?: string
  requestId?: string
}

export interface CreatedPaymentRequest {
  id: string
  number: string | null
  status: string | null
  amount_cents: number | null
  expires_at: string | null
  warnings: string[]
  undo_until?: string | null
  scheduled_for?: string | null
}

export const SEND_PLAN_REASONS = [
  'immediate',
  'inside_hours',
  'recent_reply',
  'after_practice_hours',
  'outside_client_hours',
] as const

/** When a text to this client would go out. */
export interface SendPlan {
  can_send_now: boolean
  scheduled_for: string | null
  default_mode: 'now' | 'scheduled'
  /** "HH:MM" */
  client_local_time: string | null
  reason: (typeof SEND_PLAN_REASONS)[number]
}

export const PAYMENTS_ACCOUNT_STATUSES = [
  'not_started',
  'onboarding',
  'review',
  'active',
  'needs_info',
  'restricted',
  'disabled',
  'rejected',
  'disconnected',
] as const
export type PayoutAccountWord = (typeof PAYMENTS_ACCOUNT_STATUSES)[number]

interface PayoutAccountFlags {
  ready: boolean
  charges_enabled: boolean
  payouts_enabled: boolean
}

/** The payout account as the payment settings show it. */
export interface PayoutAccountView extends PayoutAccountFlags {
  status: PayoutAccountWord | 'unknown'
  requirements_due: { count: number; earliest_deadline: string | null; past_due_count: number | null }
  disabled_reason: string | null
  set_up_by_name: string | null
  representative_state: 'current' | 'former_owner' | 'left' | null
  representative_notice: string | null
  payout_method_hint: string | null
}

/** The payout account as the banners above the payouts need it. */
export interface PayoutAccountStatus extends PayoutAccountFlags {
  /** Usually one of `PAYMENTS_ACCOUNT_STATUSES`. */
  status: string
  requirements_due: { count: number; earliest_deadline: string | null }
  disabled_reason: string | null
  set_up_by_sub: string | null
}

export const PAYMENTS_PAYOUT_STATUSES = ['paid', 'pending', 'in_transit', 'canceled', 'failed', 'unknown'] as const
export const PAYMENTS_PAYOUT_ITEM_KINDS = [
  'payment',
  'refund',
  'dispute',
  'kivo_fee_returned',
  'stripe_fee',
  'other',
] as const

/** What the processor sends to the practice's bank. */
export interface PayoutSummary {
  id: string
  amount_cents: number
  /** "YYYY-MM-DD" */
  arrival_date: string | null
  status: (typeof PAYMENTS_PAYOUT_STATUSES)[number]
  automatic: boolean
  bank_last4: string | null
  failure_code: string | null
}

export interface PayoutList {
  balance: { available_cents: number; pending_cents: number }
  negative_balance_cents: number | null
  next_payout: { id: string; amount_cents: number; arrival_date: string | null } | null
  rows: PayoutSummary[]
  next_cursor: string | null
}

export interface PayoutItem {
  kind: (typeof PAYMENTS_PAYOUT_ITEM_KINDS)[number]
  request_id: string | null
  request_number: string | null
  amount_cents: number
  net_cents: number
  stripe_fee_cents: number
  kivo_fee_cents: number
}

export const LINE_KEYS = [
  'payments_cents',
  'refunds_cents',
  'stripe_fees_cents',
  'kivo_fees_cents',
  'disputes_cents',
  'other_stripe_payments_cents',
] as const
export type PayoutLines = Record<(typeof LINE_KEYS)[number], number>

export interface PayoutRecord extends PayoutSummary {
  /** Sent by hand from the processor's dashboard: its parts aren't known. */
  manual: boolean
  exportable: boolean
  lines: PayoutLines | null
  items: (PayoutItem & { person_name?: string | null })[]
  /** False when something couldn't be read, so that the parts may not add up. */
  complete: boolean
}

/** A request changed at the service. */
export interface PaymentsChange {
  requestId: string
  status: string | null
}

/** How a held-back call can be approved. */
export interface StepUpRequest {
  requestRef: string
  action: string
  methods: ('device_proof' | 'fresh_sign_in')[]
  amountCents: number | null
}

/**
 * "failed" and "cancelled" leave the call waiting: approve the same reference again, never with a new refund.
 * "expired" may follow an approval whose answer was lost, so read the request before refunding anew. An equal refund that
 * was asked for since takes the place of the one waiting.
 */
export type ApproveAnswer =
  | { status: 'expired' | 'failed' | 'fresh_sign_in' | 'cancelled' }
  | { status: 'done'; response: { status: number; data: { request: PaymentRequestRow | null } | PaymentsFailure } }

export interface PaymentsFailureDetails {
  reason?: string
  previous_request_id?: string
  created_by_sub?: string
  minutes_ago?: number
  allowed_channels?: PaymentsChannel[]
  channel_reason?: string
  lifts_at?: string | null
  cap_cents?: number
  scheduled_for?: string | null
  client_local_time?: string
  owner_first_name?: string
  representative_name?: string
  step_up?: Omit<StepUpRequest, 'action'>
}

/**
 * "OFFLINE": nothing was sent. "UNKNOWN": it may have taken effect; the same action again within ten minutes goes out
 * under the first one's key, so it can't happen twice.
 */
export interface PaymentsFailure {
  error: { code: string; details?: PaymentsFailureDetails }
}

export type PaymentsResult<Body> = ({ ok: true } & Body) | PaymentsFailure

/** The request is null when it couldn't be read again afterwards. */
export type PaymentWriteResult = PaymentsResult<{ request: PaymentRequestRow | null; replayed: boolean }>
