/*
 * Sends changes to payment requests, from creating and editing to refunds and one-step actions.
 * Writes pass through once, which gets the operation, target, content and draft key and hands back
 * the idempotency key to send. An answer saying that the same attempt was already done counts as
 * success. Writes on an existing request end in settle, which finds the request's new state, while
 * create reads its own answer. A refund can stop for an approval, and approveStepUp then continues
 * the same intent. The one state kept here is the map of outbox ids, filled by create and used by
 * undo.
 */
import type { ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { GuardedCall } from '#main/signIn/stepUp/guardedCall.ts'
import type { ApproveResult } from '#main/signIn/stepUp/stepUpProofCore.ts'
import type {
  ApproveAnswer,
  CreatedPaymentRequest,
  OwnerAsk,
  PaidOtherWay,
  PaymentRefund,
  PaymentRequestChange,
  PaymentRequestInput,
  PaymentsFailure,
  PaymentsResult,
  PaymentWriteResult,
  StepUpRequest,
} from '#shared/practice/payments.ts'
import { errorCodeIn, errorIn, matching, RECORD_ID, recordOf, textOf } from '#shared/values/read.ts'

import type { PaymentsCall, PaymentsCallDeps } from './paymentsCall.ts'
import { failure } from './paymentsFailures.ts'
import { consentBody, itemsBody, memoSealedOf, normaliseEmail, normalisePhone } from './requestBodies.ts'
import { requestPath, type RequestReads } from './requestReadsCore.ts'
import { createdBefore, createdFromApi, requestFromApi } from './requestRecords.ts'

const OUTBOX_IDS_MAX = 50
/**
 * In cents, so 100,000 whole units of a currency with hundredths. Exactly this amount still
 * passes.
 */
const REFUND_MAX_CENTS = 10_000_000
const REFUND_ACTION = 'payments_refund_over_threshold'

/** With `stepUp`, the call waits for an approval. */
type HeldAnswer = ServiceAnswer & { stepUp?: StepUpRequest }

interface Sealed {
  ciphertext_b64: string
  key_version: number
}

export interface RequestWritesDeps extends PaymentsCallDeps {
  stepUp: {
    send: (call: GuardedCall) => Promise<HeldAnswer>
    approve: (requestRef: string, how: { afterSignIn: boolean }) => Promise<ApproveResult>
    pendingCall: (requestRef: string) => GuardedCall | null
  }
  /** The client's consent to payment texts at a number. */
  consentFor: (personId: string, phone: string) => Promise<({ number: string } & object) | null>
  /** Encrypts for the practice. */
  seal: (text: string) => Promise<Sealed>
  /**
   * Create reports only whether a link is ready, from these two answers, and doesn't return the
   * link itself.
   */
  links: {
    remember: (requestId: string, link: unknown) => boolean
    has: (requestId: string) => boolean
  }
}

/** What was typed can't be sent. */
class InputError extends Error {}

/**
 * Only an InputError becomes a refusal; anything else is thrown again so that it isn't mistaken
 * for bad input. The refusal is passed as a function because it should be made only when it is
 * needed.
 */
function orRefuse(refusal: () => PaymentsFailure) {
  return (error: unknown): PaymentsFailure => {
    if (error instanceof InputError) return refusal()
    throw error
  }
}

/** The request that an earlier, identical attempt has changed already. Undefined when there was none; null without an id. */
function alreadyDoneId({ status, data }: ServiceAnswer): string | null | undefined {
  if (status !== 409 || errorCodeIn(data) !== 'ALREADY_DONE') return undefined
  const { result_ids } = recordOf(errorIn(data).details)
  return matching(recordOf(result_ids).payment_request_id, RECORD_ID)
}

/**
 * Compared with undefined on purpose: null also means a repeated attempt, just without a usable
 * id.
 */
export const isReplay = (answer: ServiceAnswer): boolean => alreadyDoneId(answer) !== undefined

/** Where to reach someone, as the service takes it. */
function reachOf({ phone, email }: { phone?: string | undefined; email?: string | undefined }) {
  const [number, address] = [phone && normalisePhone(phone), email && normaliseEmail(email)]
  // A value that was given but can't be normalised stops the write. Dropping it silently would,
  // with a good phone number and a bad email address, send to the phone alone.
  if ((phone && !number) || (email && !address)) throw new InputError()
  return { ...(number && { phone: number }), ...(address && { email: address }) }
}

export function createRequestWrites(deps: RequestWritesDeps, payments: PaymentsCall, reads: RequestReads) {
  const { info, links, stepUp, epochGuard } = deps
  const { once, post, refuse, refuseHere } = payments
  // Request id to outbox id, in order of insertion, which rememberOutbox relies on to find the
  // oldest. It lives in memory only.
  const outboxIds = new Map<string, string>()

  async function settle(
    op: string,
    requestId: string,
    path: string,
    answer: ServiceAnswer,
    isCurrent: () => boolean,
  ): Promise<PaymentWriteResult> {
    const replayed = isReplay(answer)
    if (answer.outcome !== 'done' && !replayed) return refuse(op, answer, path, { requestId, isWrite: true })
    // A repeated attempt is answered with an error body that holds no request, so nothing is read
    // from it.
    const row = replayed ? null : requestFromApi(recordOf(answer.data).request)
    // Reads the request again after a repeated attempt, and also when a successful answer had no
    // readable request in it.
    const again = row ? null : await reads.read(requestId, op)
    // The change has gone through by now, so if the request can't be read, or the session has
    // changed, the result is still ok with a null request. Reporting a failure would invite a
    // second try.
    const request = row ? await reads.noted(row, requestId, isCurrent) : again && 'ok' in again ? again.request : null
    info(`payments_${op}`, { request_id: requestId, ...(!row && { replayed }) })
    return { ok: true, request, replayed }
  }

  // The content tells once which attempt this is, and build makes the body that is sent. They are
  // the same unless build is given, as edit does, where the note has to be encrypted first.
  async function write(
    op: string,
    requestId: string,
    suffix: string,
    draftKey: string,
    { content = {}, build = () => content }: { content?: object; build?: () => object | Promise<object> } = {},
    method = 'POST',
  ): Promise<PaymentWriteResult> {
    const isCurrent = epochGuard()
    const path = requestPath(requestId) + suffix
    const answer = await once({ op, target: requestId, content, draftKey }, build, post(path, method))
    return settle(op, requestId, path, answer, isCurrent)
  }

  const plainWrite = (op: string, suffix: string) => (requestId: string, draftKey: string) =>
    write(op, requestId, suffix, draftKey)

  // A failed encryption and an unusable result both stop the write, so a note is never sent in
  // plain text or silently left out.
  async function sealNote(note: string): Promise<string> {
    const sealed = await deps.seal(note).catch(() => null)
    const memo = sealed && memoSealedOf(sealed)
    if (!memo) throw new InputError()
    return memo
  }

  async function consentBasis(personId: string | undefined, number: string | undefined) {
    if (!personId || !number) return null
    const record = await deps.consentFor(personId, number).catch(() => null)
    // The record has to be for exactly this number. A failed lookup or another number gives null,
    // and the request then goes out without a consent basis.
    return record?.number === number ? consentBody(record) : null
  }

  async function createBody(input: PaymentRequestInput): Promise<Record<string, unknown>> {
    const { channel, payer, personId, teamNote } = input
    const recipient = reachOf(input)
    const reach = payer && reachOf(payer)
    // With a payer, the consent must be for the payer's number. A payer without a phone gives an
    // empty reach, which still wins over the recipient, so no basis is sent rather than one for
    // the wrong person.
    const basis = channel === 'text' ? await consentBasis(personId, (reach ?? recipient).phone) : null
    const body = {
      items: itemsBody(input.items),
      channel,
      recipient: Object.keys(recipient).length > 0 ? recipient : undefined,
      payer: payer && { name: payer.name, relation: payer.relation, ...reach },
      person_id: personId,
      appointment_id: input.appointmentId,
      tip_for_sub: input.tipForSub,
      line_id: input.lineId,
      expires_in_days: input.expiresInDays,
      confirm_duplicate: input.confirmDuplicate || undefined,
      send_mode: channel === 'text' ? input.sendMode : undefined,
      memo_sealed: teamNote === undefined ? undefined : await sealNote(teamNote),
      consent_basis: basis ?? undefined,
    }
    // Only undefined is removed; null, false and 0 would stay. That is why confirmDuplicate turns
    // false into undefined above.
    return Object.fromEntries(Object.entries(body).filter(([, value]) => value !== undefined))
  }

  function rememberOutbox(requestId: string, outboxId: unknown): void {
    const id = matching(outboxId, RECORD_ID)
    if (!id) return
    // Setting an existing key in a Map keeps its old place, so it is deleted first to count as the
    // newest.
    outboxIds.delete(requestId)
    outboxIds.set(requestId, id)
    const [oldest] = outboxIds.keys()
    // One id is added at a time, so removing one is enough: the 51st pushes out the first.
    if (outboxIds.size > OUTBOX_IDS_MAX && oldest) outboxIds.delete(oldest)
  }

  async function create(
    input: PaymentRequestInput,
  ): Promise<PaymentsResult<{ request: CreatedPaymentRequest | null; link_ready: boolean; replayed: boolean }>> {
    const isCurrent = epochGuard()
    // The draft key names the attempt and isn't part of what is compared as content.
    const { draftKey, ...content } = input
    const path = '/payments/requests'
    const usable = (data: unknown) => createdFromApi(data) !== null
    const answer = await once(
      { op: 'create', target: input.personId ?? '', content, draftKey },
      () => createBody(input),
      (body, key) => payments.call(path, { method: 'POST', body, headers: { 'X-Idempotency-Key': key }, usable }),
    ).catch(orRefuse(() => refuseHere('create')))
    // Input that can't be sent comes back as a refusal from the catch above; a service answer has
    // no error field of its own.
    if ('error' in answer) return answer

    const doneId = alreadyDoneId(answer)
    // The request exists already, so it is read to fill in its details. If that fails, the id is
    // still returned with the other fields null, and the link is ready only if it was remembered
    // earlier.
    if (doneId) {
      const again = await reads.read(doneId, 'create')
      info('payments_create', { request_id: doneId, replayed: true })
      const request = createdBefore(doneId, 'ok' in again ? again.request : null)
      return { ok: true, request, link_ready: links.has(doneId), replayed: true }
    }
    // Done before, but the answer names no usable id. This is still success, because a failure
    // would lead to the request being created twice.
    if (doneId === null) {
      info('payments_create', { request_id: null, replayed: true })
      return { ok: true, request: null, link_ready: false, replayed: true }
    }
    const request = answer.outcome === 'done' ? createdFromApi(answer.data) : null
    if (!request) return refuse('create', answer, path, { isWrite: true })
    const { pay_url, outbox_id } = recordOf(answer.data)
    // The guard is asked first, so a payment link isn't kept for a session that has ended.
    const link_ready = isCurrent() && links.remember(request.id, pay_url)
    rememberOutbox(request.id, outbox_id)
    info('payments_create', { request_id: request.id, channel: input.channel, link: link_ready })
    return { ok: true, request, link_ready, replayed: false }
  }

  async function edit(requestId: string, draftKey: string, change: PaymentRequestChange): Promise<PaymentWriteResult> {
    const { version, items, expiresInDays, teamNote } = change
    // The note has three cases: undefined leaves the field out, null is sent as null, and text is
    // encrypted. An empty items list is still sent, but 0 days is left out.
    const build = async () => ({
      version,
      ...(items && { items: itemsBody(items) }),
      ...(expiresInDays && { expires_in_days: expiresInDays }),
      ...(teamNote !== undefined && { memo_sealed: teamNote === null ? null : await sealNote(teamNote) }),
    })
    return write('edit', requestId, '', draftKey, { content: change, build }, 'PATCH').catch(
      orRefuse(() => refuseHere('edit', 'FAILED', { request_id: requestId })),
    )
  }

  function undo(requestId: string, draftKey: string): Promise<PaymentWriteResult> {
    // There is none when the request wasn't created through this object or has been pushed out by
    // 50 newer ones; the undo then goes without it.
    const outboxId = outboxIds.get(requestId)
    return write('undo', requestId, '/undo', draftKey, { content: outboxId ? { outbox_id: outboxId } : {} })
  }

  const paidOtherWay = (requestId: string, draftKey: string, { method, amountCents }: PaidOtherWay) =>
    write('paid_other_way', requestId, '/paid-other-way', draftKey, {
      content: { method, amount_cents: amountCents },
    })

  /** The same whether a refund is sent, retried or approved, so that all three use the first idempotency key. */
  const refundIntent = (requestId: string, body: unknown, draftKey: string) => ({
    op: 'refund',
    target: requestId,
    content: body,
    draftKey,
  })

  async function refund(
    requestId: string,
    draftKey: string,
    { amountCents, reason }: PaymentRefund,
  ): Promise<PaymentWriteResult> {
    // Checked before any call, so a refund this large uses up no idempotency key.
    if (amountCents > REFUND_MAX_CENTS) return refuseHere('refund', 'FAILED', { request_id: requestId })
    if (!(await deps.signedIn())) return failure('NOT_ALLOWED')
    const isCurrent = epochGuard()
    const body = { amount_cents: amountCents, ...(reason && { reason }) }
    const answer: HeldAnswer = await once(
      refundIntent(requestId, body, draftKey),
      () => body,
      (_body, key) =>
        stepUp.send({
          action: REFUND_ACTION,
          method: 'POST',
          route: '/payments/requests/:id/refunds',
          pathParams: { id: requestId },
          body,
          idempotencyKey: key,
          boundAmountCents: amountCents,
        }),
    )
    // The refund hasn't been settled yet. The caller gets the reference and the allowed methods,
    // and passes the reference to approveStepUp.
    if (answer.stepUp) {
      const { requestRef, methods, amountCents: bound } = answer.stepUp
      info('payments_call_refused', { op: 'refund', code: 'STEP_UP_REQUIRED', request_id: requestId })
      return failure('STEP_UP_REQUIRED', { step_up: { requestRef, methods, amountCents: bound } })
    }
    return settle('refund', requestId, `${requestPath(requestId)}/refunds`, answer, isCurrent)
  }

  async function approveStepUp(requestRef: string, { afterSignIn }: { afterSignIn: boolean }): Promise<ApproveAnswer> {
    const call = stepUp.pendingCall(requestRef)
    const requestId = textOf(call?.pathParams?.id)
    // Without the held call and its key there is nothing left to approve.
    if (!call?.idempotencyKey) return { status: 'expired' }
    const isCurrent = epochGuard()
    // Stays 'failed' if once returns without running the callback.
    let result: ApproveResult = { status: 'failed' }
    // The key of the held call serves as the draft key here, and the callback checks that once
    // hands back that same key.
    const answer = await once(
      refundIntent(requestId, call.body, call.idempotencyKey),
      () => call.body,
      async (_body, key) => {
        // The same refund was sent under another key, and may have been paid out: this one must not follow it.
        result = key === call.idempotencyKey ? await stepUp.approve(requestRef, { afterSignIn }) : { status: 'expired' }
        // An approval without a response is passed to once as a call that was not sent.
        return result.response ?? { status: 0, outcome: 'notSent', data: null }
      },
    )
    const { status } = result
    if (status !== 'done') return { status }
    const data = await settle('refund', requestId, `${requestPath(requestId)}/refunds`, answer, isCurrent)
    // The approval itself is done in both cases, so a refund that failed afterwards shows in the
    // response and not in the status. Success is always given as 200, even when the service
    // answered 409 for a repeated attempt.
    return 'error' in data
      ? { status, response: { status: answer.status, data } }
      : { status, response: { status: 200, data: { request: data.request } } }
  }

  async function askOwner(draftKey: string, ask: OwnerAsk): Promise<PaymentsResult<{ sent: true }>> {
    const { action, toSub, amountCents, personId, requestId } = ask
    const body = {
      action,
      to_sub: toSub,
      amount_cents: amountCents,
      ...(personId && { person_id: personId }),
      ...(requestId && { request_id: requestId }),
    }
    const path = '/payments/ask-owner'
    // The person asked is the target, so asking two people counts as two attempts, while a repeat
    // to the same person is one.
    const answer = await once({ op: 'ask_owner', target: toSub, content: body, draftKey }, () => body, post(path))
    if (answer.outcome !== 'done' && !isReplay(answer)) return refuse('ask_owner', answer, path, { isWrite: true })
    info('payments_ask_owner', { action })
    return { ok: true, sent: true }
  }

  return {
    create,
    undo,
    sendNow: plainWrite('send_now', '/send-now'),
    remind: plainWrite('remind', '/remind'),
    sendAgain: plainWrite('send_again', '/send-again'),
    resendReceipt: plainWrite('resend_receipt', '/resend-receipt'),
    edit,
    cancel: plainWrite('cancel', '/cancel'),
    wrongRecipient: plainWrite('wrong_recipient', '/wrong-recipient'),
    paidOtherWay,
    paidOtherWayUndo: plainWrite('paid_other_way_undo', '/paid-other-way/undo'),
    refund,
    approveStepUp,
    keep: plainWrite('keep', '/keep'),
    clientDisputed: plainWrite('client_disputed', '/client-disputed'),
    askOwner,
  }
}
