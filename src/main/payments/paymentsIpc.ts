/*
 * Ties each payments channel to a schema for its argument and to a method of the payments service.
 * Handlers pass through limited, which checks the argument, applies the offline limit and hands
 * the loaded service to a short callback. Reading the capability and approving a step-up use
 * checked directly and so go without that limit. The service is imported on demand, so loading the
 * handlers doesn't by itself load it.
 */
import type { z } from 'zod'

import { withOfflineLimit } from '#main/core/api/offlineLimit.ts'
import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import type { payments } from '#shared/ipcChannels/payments.ts'

import {
  accountGetSchema,
  accountKeySchema,
  approveSchema,
  askOwnerSchema,
  askTextingConsentSchema,
  byId,
  createSchema,
  editSchema,
  listInput,
  listMoreInput,
  none,
  onRequest,
  paidOtherWaySchema,
  payoutGetSchema,
  payoutsListSchema,
  refundSchema,
  searchSchema,
} from './paymentsSchemas.ts'
import type { paymentsService } from './paymentsService.ts'

/**
 * Built on a type-only import, which is gone at run time. A value import at the top would load the
 * service together with the handlers.
 */
type Service = typeof paymentsService

/**
 * A module is evaluated once, so later calls get the same service as the first.
 */
const service = async (): Promise<Service> => (await import('./paymentsService.ts')).paymentsService

/**
 * The order of wrapping counts. The schema is outermost, so run gets the parsed output and not the
 * raw argument; loading the service happens inside the limited function and so falls under the
 * offline limit too.
 */
function limited<Schema extends z.ZodType, Result>(
  schema: Schema,
  run: (payments: Service, argument: z.output<Schema>) => Promise<Result>,
) {
  return checked(
    schema,
    withOfflineLimit(async (argument: z.output<Schema>) => run(await service(), argument)),
  )
}

/**
 * Names of service methods that need nothing but a request id and a draft key. Writes with further
 * input, such as edit and refund, have their own schema and entry below; listed here, they would
 * be called without that input.
 */
type PlainWrite =
  | 'undo'
  | 'sendNow'
  | 'remind'
  | 'sendAgain'
  | 'resendReceipt'
  | 'cancel'
  | 'wrongRecipient'
  | 'paidOtherWayUndo'
  | 'keep'
  | 'clientDisputed'

/**
 * The method is looked up when the handler runs: write('undo') ends in undo(requestId, draftKey)
 * on the loaded service.
 */
const write = (name: PlainWrite) => limited(onRequest, (run, { requestId, draftKey }) => run[name](requestId, draftKey))

/**
 * The type comes from the channel declarations, so an entry here has to fit its channel there.
 * PAYMENTS_SEND_PLAN shares its schema with the texting consent question, as both take a line id
 * and a phone number; a change to that schema affects both. The payouts list and the account read
 * allow for a missing argument, and a refresh happens only if the flag is exactly true.
 */
export const paymentHandlers: HandlersOf<typeof payments> = {
  PAYMENTS_CAPABILITY: checked(none, async () => (await service()).capability()),
  PAYMENTS_SERVICES: limited(none, (run) => run.services()),
  PAYMENTS_LIST: limited(listInput, (run, { query }) => run.list(query)),
  PAYMENTS_LIST_MORE: limited(listMoreInput, (run, { query, cursor }) => run.listMore(query, cursor)),
  PAYMENTS_SEARCH: limited(searchSchema, (run, { text, query }) => run.search(text, query)),
  PAYMENTS_GET: limited(byId, (run, { requestId }) => run.get(requestId)),
  PAYMENTS_CREATE: limited(createSchema, (run, input) => run.create(input)),
  PAYMENTS_SEND_PLAN: limited(askTextingConsentSchema, (run, { lineId, phone }) => run.sendPlan(lineId, phone)),
  PAYMENTS_UNDO: write('undo'),
  PAYMENTS_SEND_NOW: write('sendNow'),
  PAYMENTS_REMIND: write('remind'),
  PAYMENTS_SEND_AGAIN: write('sendAgain'),
  PAYMENTS_RESEND_RECEIPT: write('resendReceipt'),
  PAYMENTS_EDIT: limited(editSchema, (run, { requestId, draftKey, change }) => run.edit(requestId, draftKey, change)),
  PAYMENTS_CANCEL: write('cancel'),
  PAYMENTS_WRONG_RECIPIENT: write('wrongRecipient'),
  PAYMENTS_PAID_OTHER_WAY: limited(paidOtherWaySchema, (run, { requestId, draftKey, paid }) =>
    run.paidOtherWay(requestId, draftKey, paid),
  ),
  PAYMENTS_PAID_OTHER_WAY_UNDO: write('paidOtherWayUndo'),
  PAYMENTS_REFUND: limited(refundSchema, (run, { requestId, draftKey, refund }) =>
    run.refund(requestId, draftKey, refund),
  ),
  PAYMENTS_KEEP: write('keep'),
  PAYMENTS_CLIENT_DISPUTED: write('clientDisputed'),
  PAYMENTS_ASK_OWNER: limited(askOwnerSchema, (run, { draftKey, ask }) => run.askOwner(draftKey, ask)),
  PAYMENTS_COPY_LINK: limited(byId, (run, { requestId }) => run.copyLink(requestId)),
  PAYMENTS_RECEIPT_PDF: limited(byId, (run, { requestId }) => run.receiptPdf(requestId)),
  PAYMENTS_EVIDENCE_PDF: limited(byId, (run, { requestId }) => run.evidencePdf(requestId)),
  PAYMENTS_OPEN_IN_STRIPE: limited(byId, (run, { requestId }) => run.openInStripe(requestId)),
  PAYMENTS_CONSENT_SCRIPT: limited(none, (run) => run.consentScript()),
  PAYMENTS_ASK_TEXTING_CONSENT: limited(askTextingConsentSchema, (run, { lineId, phone }) =>
    run.askTextingConsent(lineId, phone),
  ),
  PAYMENTS_PAYOUTS_LIST: limited(payoutsListSchema, (run, argument) => run.payoutsList(argument?.cursor)),
  PAYMENTS_PAYOUTS_GET: limited(payoutGetSchema, (run, { payoutId }) => run.payoutGet(payoutId)),
  PAYMENTS_ACCOUNT_STATUS: limited(none, (run) => run.accountStatus()),
  PAYMENTS_ACCOUNT_GET: limited(accountGetSchema, (run, argument) => run.accountGet(argument?.refresh === true)),
  PAYMENTS_ACCOUNT_CREATE: limited(accountKeySchema, (run, { draftKey }) => run.accountCreate(draftKey)),
  PAYMENTS_ACCOUNT_ONBOARD: limited(accountKeySchema, (run, { draftKey }) => run.accountOnboard(draftKey)),
  PAYMENTS_ACCOUNT_REMIND: limited(none, (run) => run.accountRemind()),
  PAYMENTS_APPROVE_STEP_UP: checked(
    approveSchema,
    async ({ requestRef, retry }) =>
      (await service()).approveStepUp(requestRef, { afterSignIn: retry === 'after_sign_in' }),
    () => ({ status: 'expired' }) as const,
  ),
}
