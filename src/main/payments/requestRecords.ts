/*
 * Turns what the service sends about payment requests into typed records. The readers pick known
 * fields one by one from an unknown value, so a malformed field becomes null, false or absent
 * instead of causing an error. A record without a valid id is dropped as a whole. The part kept
 * offline is built first, and the full row adds its remaining fields to it.
 */
import {
  PAYMENTS_METHODS,
  SEND_PLAN_REASONS,
  type CreatedPaymentRequest,
  type PaymentRequestItem,
  type PaymentRequestRow,
  type PaymentRequestState,
  type PaymentService,
  type SendPlan,
} from '#shared/practice/payments.ts'
import { HHMM } from '#shared/time/day.ts'
import { isRecordObject, listOf, matching, oneOf, RECORD_ID, recordOf, textOf, textsIn } from '#shared/values/read.ts'

import { isoOrNull, textUpTo, wholeNumber } from './paymentsReaders.ts'

const ITEMS_SHOWN = 50
const NEEDS = [1, 2, 3] as const

/**
 * An empty text also becomes null, so there is one way for a field to be missing.
 */
const filled = (value: unknown, length: number) => textUpTo(value, length) || null

/**
 * Only a real true allows a tip; a missing field or the text 'true' counts as no.
 */
function itemFrom(item: Record<string, unknown>): PaymentRequestItem {
  return {
    service_id: filled(item.service_id, 128),
    label: filled(item.label, 200),
    amount_cents: wholeNumber(item.amount_cents),
    qty: wholeNumber(item.qty),
    tip_allowed: item.tip_allowed === true,
  }
}

function stateFrom(state: Record<string, unknown>): PaymentRequestState {
  return {
    opened_at: filled(state.opened_at, 40),
    not_opened_days: wholeNumber(state.not_opened_days),
    expires_in_days: wholeNumber(state.expires_in_days),
    scheduled_for: filled(state.scheduled_for, 40),
    not_delivered: state.not_delivered === true,
    shared_by_link: state.shared_by_link === true,
    reminded_at: filled(state.reminded_at, 40),
  }
}

/** What the offline copy of a request keeps encrypted: nothing about the card, no fees and no totals. */
export function payloadOf(row: Record<string, unknown>) {
  // The comparison is strict, so 2 is found but the text '2' isn't, and the field is then left
  // out. Taking the value from NEEDS also gives it the narrow type.
  const need = NEEDS.find((word) => word === row.need)
  // Items are cut to 50 before unreadable ones are dropped: with 60 items, two of the first 50
  // unreadable, 48 remain. The last two fields are absent, not null, when the service sent nothing
  // usable.
  return {
    number: filled(row.number, 40),
    kind: filled(row.kind, 40),
    channel: filled(row.channel, 20),
    currency: filled(row.currency, 8),
    tip_cents: wholeNumber(row.tip_cents),
    paid_cents: wholeNumber(row.paid_cents),
    items: listOf(row.items).slice(0, ITEMS_SHOWN).filter(isRecordObject).map(itemFrom),
    person_id: filled(row.person_id, 128),
    person_name: filled(row.person_name, 200),
    created_by_sub: filled(row.created_by_sub, 128),
    tip_for_sub: filled(row.tip_for_sub, 128),
    line_id: filled(row.line_id, 128),
    appointment_id: filled(row.appointment_id, 128),
    recipient: filled(row.recipient, 80),
    method: oneOf(PAYMENTS_METHODS, row.method),
    expires_at: filled(row.expires_at, 40),
    paid_at: filled(row.paid_at, 40),
    version: wholeNumber(row.version),
    sub_state: isRecordObject(row.sub_state) ? stateFrom(row.sub_state) : null,
    ...(need && { need }),
    ...(typeof row.can_send_again === 'boolean' && { can_send_again: row.can_send_again }),
  }
}

/** Only known fields pass: the payment link and the processor's addresses stay out of the pages. */
export function requestFromApi(raw: unknown): PaymentRequestRow | null {
  const row = recordOf(raw)
  const id = matching(row.id, RECORD_ID)
  if (!id) return null
  const reminderDue = filled(row.reminder_due_at, 40)
  // Spreading false or null adds no key, so an optional field that is absent means the service
  // didn't tell, which differs from false.
  return {
    ...payloadOf(row),
    id,
    status: textOf(row.status),
    amount_cents: wholeNumber(row.amount_cents),
    created_at: filled(row.created_at, 40),
    updated_at: filled(row.updated_at, 40),
    method_hint: filled(row.method_hint, 60),
    ...(typeof row.has_payer === 'boolean' && { has_payer: row.has_payer }),
    ...(typeof row.paid_twice === 'boolean' && { paid_twice: row.paid_twice }),
    ...(reminderDue && { reminder_due_at: reminderDue }),
    ...(isRecordObject(row.dispute) && { dispute: { status: filled(row.dispute.status, 40) } }),
  }
}

/**
 * Unreadable rows are skipped, so the result can be shorter than the input. readPage compares the
 * two lengths to notice this.
 */
export const requestsFrom = (raw: unknown): PaymentRequestRow[] =>
  listOf(raw).flatMap((row) => requestFromApi(row) ?? [])

/**
 * Id and label are required, but a service with an unreadable amount is still kept.
 */
export function serviceFromApi(raw: unknown): PaymentService | null {
  const { id, label, amount_cents } = recordOf(raw)
  return typeof id === 'string' && typeof label === 'string'
    ? { id, label, amount_cents: wholeNumber(amount_cents) }
    : null
}

/**
 * Shared by a fresh creation and a repeated one, so that both report the same fields under the
 * same limits.
 */
const headOf = (row: Record<string, unknown>) => ({
  number: textUpTo(row.number, 40),
  status: textUpTo(row.status, 40),
  amount_cents: wholeNumber(row.amount_cents),
  expires_at: textUpTo(row.expires_at, 40),
})

export function createdFromApi(raw: unknown): CreatedPaymentRequest | null {
  const data = recordOf(raw)
  const id = matching(data.id, RECORD_ID)
  if (!id) return null
  // Warnings pass only when they look like codes: 'same_amount' stays, 'Same amount!' is dropped.
  return {
    id,
    ...headOf(data),
    warnings: textsIn(data.warnings).filter((word) => /^[a-z0-9_]{1,40}$/.test(word)),
    undo_until: isoOrNull(data.undo_until),
    scheduled_for: isoOrNull(data.scheduled_for),
  }
}

/** The same for a request that an earlier, identical attempt has created. */
export const createdBefore = (id: string, request: PaymentRequestRow | null): CreatedPaymentRequest => ({
  id,
  ...headOf({ ...request }),
  warnings: [],
})

export function sendPlanOf(raw: unknown): SendPlan | null {
  const plan = recordOf(raw)
  const default_mode = oneOf(['now', 'scheduled'], plan.default_mode)
  const reason = oneOf(SEND_PLAN_REASONS, plan.reason)
  const scheduled_for = isoOrNull(plan.scheduled_for)
  // False is a valid value for can_send_now, so its type is tested and not its truth.
  if (typeof plan.can_send_now !== 'boolean' || !default_mode || !reason) return null
  // A plan that schedules by default is of no use without a time. With 'now' the time may be null.
  if (default_mode === 'scheduled' && !scheduled_for) return null
  return {
    can_send_now: plan.can_send_now,
    scheduled_for,
    default_mode,
    client_local_time: matching(plan.client_local_time, HHMM),
    reason,
  }
}
