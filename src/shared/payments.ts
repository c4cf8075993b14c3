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

export interface PaymentsFailure {
  error: { code: string }
}

export type PaymentsResult<Body> = ({ ok: true } & Body) | PaymentsFailure
