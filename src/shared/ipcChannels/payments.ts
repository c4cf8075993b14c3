/*
 * Declares the channels for payment requests, payouts and the payout account. Most answers are
 * wrapped in `PaymentsResult` or, for changes to a request, `PaymentWriteResult`, so a caller
 * handles the outcome before it reads the content. Changes to an existing request carry a
 * `draftKey` beside the request's id, whereas reading it, copying its link or saving a PDF needs
 * the id alone. `onChanged` is the one push among them and brings a `PaymentsChange`. Lists go
 * page by page: `list` starts, and `listMore` takes a query again together with a cursor.
 */
import type {
  ApproveAnswer,
  ConsentScript,
  CreatedPaymentRequest,
  OwnerAsk,
  PaidOtherWay,
  PaymentRefund,
  PaymentRequestChange,
  PaymentRequestInput,
  PaymentRequestPage,
  PaymentRequestRow,
  PaymentsCapability,
  PaymentsChange,
  PaymentService,
  PaymentsListQuery,
  PaymentsResult,
  PaymentsSearchAnswer,
  PaymentsSearchQuery,
  PaymentWriteResult,
  PayoutAccountStatus,
  PayoutAccountView,
  PayoutList,
  PayoutRecord,
  SendPlan,
} from '#shared/practice/payments.ts'

import { asGiven, call, payloadOnly, push } from './define.ts'

/**
 * Packs the changes that need nothing beyond the request and its key. `edit`, `paidOtherWay` and
 * `refund` build the same two fields themselves because they add a third. Both arguments are
 * strings, so their order isn't checked by the compiler.
 */
const onRequest = (requestId: string, draftKey: string) => ({ requestId, draftKey })
/**
 * For calls that take no `draftKey`; a change that needs one has to use `onRequest`.
 */
const byId = (requestId: string) => ({ requestId })

/**
 * `approveStepUp('r1', { afterSignIn: true })` sends `{ requestRef: 'r1', retry: 'after_sign_in'
 * }`; with false or no options the `retry` key is missing, and `as const` keeps its type to that
 * one word. `create` can succeed with `request` null or `link_ready` false, so check both before
 * offering a link. The reason given for `capability` holds only while its answer has no names and
 * no amounts. `payouts.list` drops an empty cursor, and `account.get` sends `{}` for `refresh:
 * false` just as for no options.
 */
export const payments = {
  approveStepUp: call('PAYMENTS_APPROVE_STEP_UP', (requestRef: string, options?: { afterSignIn?: boolean }) => ({
    requestRef,
    ...(options?.afterSignIn && { retry: 'after_sign_in' as const }),
  })).gives<ApproveAnswer>(),
  capability: call('PAYMENTS_CAPABILITY').gives<PaymentsResult<{ payments: PaymentsCapability }>>(
    'whether payments show at all; no names, no amounts',
  ),
  services: call('PAYMENTS_SERVICES').gives<PaymentsResult<{ services: PaymentService[] }>>(),
  list: call('PAYMENTS_LIST', (query: PaymentsListQuery = {}) => ({ query })).gives<
    PaymentsResult<PaymentRequestPage>
  >(),
  listMore: call('PAYMENTS_LIST_MORE', (query: PaymentsListQuery, cursor: string) => ({ query, cursor })).gives<
    PaymentsResult<PaymentRequestPage>
  >(),
  search: call('PAYMENTS_SEARCH', (text: string, query: PaymentsSearchQuery = {}) => ({ text, query })).gives<
    PaymentsResult<PaymentsSearchAnswer>
  >(),
  get: call('PAYMENTS_GET', byId).gives<
    PaymentsResult<{ request: PaymentRequestRow; timeline: Record<string, unknown>[] }>
  >(),
  create: call('PAYMENTS_CREATE', asGiven<PaymentRequestInput>).gives<
    PaymentsResult<{ request: CreatedPaymentRequest | null; link_ready: boolean; replayed: boolean }>
  >(),
  sendPlan: call('PAYMENTS_SEND_PLAN', (lineId: string, phone: string) => ({ lineId, phone })).gives<
    PaymentsResult<{ plan: SendPlan }>
  >(),
  undo: call('PAYMENTS_UNDO', onRequest).gives<PaymentWriteResult>(),
  sendNow: call('PAYMENTS_SEND_NOW', onRequest).gives<PaymentWriteResult>(),
  remind: call('PAYMENTS_REMIND', onRequest).gives<PaymentWriteResult>(),
  sendAgain: call('PAYMENTS_SEND_AGAIN', onRequest).gives<PaymentWriteResult>(),
  resendReceipt: call('PAYMENTS_RESEND_RECEIPT', onRequest).gives<PaymentWriteResult>(),
  edit: call('PAYMENTS_EDIT', (requestId: string, draftKey: string, change: PaymentRequestChange) => ({
    requestId,
    draftKey,
    change,
  })).gives<PaymentWriteResult>(),
  cancel: call('PAYMENTS_CANCEL', onRequest).gives<PaymentWriteResult>(),
  wrongRecipient: call('PAYMENTS_WRONG_RECIPIENT', onRequest).gives<PaymentWriteResult>(),
  paidOtherWay: call('PAYMENTS_PAID_OTHER_WAY', (requestId: string, draftKey: string, paid: PaidOtherWay) => ({
    requestId,
    draftKey,
    paid,
  })).gives<PaymentWriteResult>(),
  paidOtherWayUndo: call('PAYMENTS_PAID_OTHER_WAY_UNDO', onRequest).gives<PaymentWriteResult>(),
  refund: call('PAYMENTS_REFUND', (requestId: string, draftKey: string, refund: PaymentRefund) => ({
    requestId,
    draftKey,
    refund,
  })).gives<PaymentWriteResult>(),
  keep: call('PAYMENTS_KEEP', onRequest).gives<PaymentWriteResult>(),
  clientDisputed: call('PAYMENTS_CLIENT_DISPUTED', onRequest).gives<PaymentWriteResult>(),
  askOwner: call('PAYMENTS_ASK_OWNER', (draftKey: string, ask: OwnerAsk) => ({ draftKey, ask })).gives<
    PaymentsResult<{ sent: true }>
  >(),
  copyLink: call('PAYMENTS_COPY_LINK', byId).gives<PaymentsResult<{ copied: boolean }>>(),
  receiptPdf: call('PAYMENTS_RECEIPT_PDF', byId).gives<PaymentsResult<{ saved: boolean }>>(),
  evidencePdf: call('PAYMENTS_EVIDENCE_PDF', byId).gives<PaymentsResult<{ saved: boolean }>>(),
  openInStripe: call('PAYMENTS_OPEN_IN_STRIPE', byId).gives<PaymentsResult<{ opened: boolean }>>(),
  consentScript: call('PAYMENTS_CONSENT_SCRIPT').gives<PaymentsResult<{ script: ConsentScript }>>(),
  askTextingConsent: call('PAYMENTS_ASK_TEXTING_CONSENT', (lineId: string, phone: string) => ({ lineId, phone })).gives<
    PaymentsResult<{ expires_at: string | null }>
  >(),
  onChanged: push('PAYMENTS_CHANGED', payloadOnly<PaymentsChange>),
  accountStatus: call('PAYMENTS_ACCOUNT_STATUS').gives<PaymentsResult<{ account: PayoutAccountStatus }>>(),
  payouts: {
    list: call('PAYMENTS_PAYOUTS_LIST', (cursor?: string) => (cursor ? { cursor } : {})).gives<
      PaymentsResult<PayoutList>
    >(),
    get: call('PAYMENTS_PAYOUTS_GET', (payoutId: string) => ({ payoutId })).gives<
      PaymentsResult<{ payout: PayoutRecord }>
    >(),
  },
  account: {
    get: call('PAYMENTS_ACCOUNT_GET', (options?: { refresh?: boolean }) =>
      options?.refresh ? { refresh: true } : {},
    ).gives<PaymentsResult<{ account: PayoutAccountView }>>(),
    create: call('PAYMENTS_ACCOUNT_CREATE', (draftKey: string) => ({ draftKey })).gives<
      PaymentsResult<Pick<PayoutAccountView, 'status'>>
    >(),
    onboard: call('PAYMENTS_ACCOUNT_ONBOARD', (draftKey: string) => ({ draftKey })).gives<
      PaymentsResult<{ opened: true }>
    >(),
    remind: call('PAYMENTS_ACCOUNT_REMIND').gives<PaymentsResult<{ sent: true }>>(),
  },
}
