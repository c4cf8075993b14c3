import type { ConsentScript, PaymentsCapability, PaymentsResult } from '#shared/payments.ts'

import { asGiven, call, payloadOnly, push } from './define.ts'

export const payments = {
  approveStepUp: call('PAYMENTS_APPROVE_STEP_UP', (requestRef: string, options?: { afterSignIn?: boolean }) => ({
    requestRef,
    ...(options?.afterSignIn && { retry: 'after_sign_in' as const }),
  })),
  capability: call('PAYMENTS_CAPABILITY').gives<PaymentsResult<{ payments: PaymentsCapability }>>(
    'whether payments show at all; no names, no amounts',
  ),
  services: call('PAYMENTS_SERVICES'),
  list: call('PAYMENTS_LIST', (query: object = {}) => ({ query })),
  listMore: call('PAYMENTS_LIST_MORE', (query: unknown, cursor: string) => ({ query, cursor })),
  search: call('PAYMENTS_SEARCH', (text: string, query: object = {}) => ({ text, query })),
  get: call('PAYMENTS_GET', (requestId: string) => ({ requestId })),
  create: call('PAYMENTS_CREATE', asGiven<unknown>),
  sendPlan: call('PAYMENTS_SEND_PLAN', (lineId: string, phone: string) => ({ lineId, phone })),
  undo: call('PAYMENTS_UNDO', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  sendNow: call('PAYMENTS_SEND_NOW', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  remind: call('PAYMENTS_REMIND', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  sendAgain: call('PAYMENTS_SEND_AGAIN', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  resendReceipt: call('PAYMENTS_RESEND_RECEIPT', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  edit: call('PAYMENTS_EDIT', (requestId: string, draftKey: string, change: unknown) => ({
    requestId,
    draftKey,
    change,
  })),
  cancel: call('PAYMENTS_CANCEL', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  wrongRecipient: call('PAYMENTS_WRONG_RECIPIENT', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  paidOtherWay: call('PAYMENTS_PAID_OTHER_WAY', (requestId: string, draftKey: string, paid: unknown) => ({
    requestId,
    draftKey,
    paid,
  })),
  paidOtherWayUndo: call('PAYMENTS_PAID_OTHER_WAY_UNDO', (requestId: string, draftKey: string) => ({
    requestId,
    draftKey,
  })),
  refund: call('PAYMENTS_REFUND', (requestId: string, draftKey: string, refund: unknown) => ({
    requestId,
    draftKey,
    refund,
  })),
  keep: call('PAYMENTS_KEEP', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  clientDisputed: call('PAYMENTS_CLIENT_DISPUTED', (requestId: string, draftKey: string) => ({ requestId, draftKey })),
  askOwner: call('PAYMENTS_ASK_OWNER', (draftKey: string, ask: unknown) => ({ draftKey, ask })),
  copyLink: call('PAYMENTS_COPY_LINK', (requestId: string) => ({ requestId })),
  receiptPdf: call('PAYMENTS_RECEIPT_PDF', (requestId: string) => ({ requestId })),
  evidencePdf: call('PAYMENTS_EVIDENCE_PDF', (requestId: string) => ({ requestId })),
  openInStripe: call('PAYMENTS_OPEN_IN_STRIPE', (requestId: string) => ({ requestId })),
  consentScript: call('PAYMENTS_CONSENT_SCRIPT').gives<PaymentsResult<{ script: ConsentScript }>>(),
  askTextingConsent: call('PAYMENTS_ASK_TEXTING_CONSENT', (lineId: string, phone: string) => ({ lineId, phone })).gives<
    PaymentsResult<{ expires_at: string | null }>
  >(),
  onChanged: push('PAYMENTS_CHANGED', payloadOnly<{ requestId: string; status: string | null }>),
  accountStatus: call('PAYMENTS_ACCOUNT_STATUS'),
  payouts: {
    list: call('PAYMENTS_PAYOUTS_LIST', (cursor?: string) => (cursor ? { cursor } : {})),
    get: call('PAYMENTS_PAYOUTS_GET', (payoutId: string) => ({ payoutId })),
  },
  account: {
    get: call('PAYMENTS_ACCOUNT_GET', (options?: { refresh?: boolean }) => (options?.refresh ? { refresh: true } : {})),
    create: call('PAYMENTS_ACCOUNT_CREATE', (draftKey: string) => ({ draftKey })),
    onboard: call('PAYMENTS_ACCOUNT_ONBOARD', (draftKey: string) => ({ draftKey })),
    remind: call('PAYMENTS_ACCOUNT_REMIND'),
  },
}
