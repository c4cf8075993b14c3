/*
 * Reads a send in whatever shape the service gave it into the typed records for the list and the
 * detail view. Each value passes through a reader with a fallback, so a missing field becomes an
 * empty text, null or a default. The detail is the row plus contact data and the sorted items.
 */
import { serviceTime } from '#main/core/api/serviceTime.ts'
import { SENT_STATUSES, type SentDetail, type SentItem, type SentRow } from '#shared/forms/formsSent.ts'
import { listOf, numberOrNull, oneOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

/** A bare number could be seconds or milliseconds, so it counts as no time. */
export const timeOf = (value: unknown): string => (typeof value === 'number' ? '' : (serviceTime(value) ?? ''))

/**
 * The service's totals come first; the items are counted only where a total is no number. Three
 * items with one submitted then give 3 and 1.
 */
export function toSentRow(assignment: unknown): SentRow {
  const row = recordOf(assignment)
  const items = listOf(row.items).map(recordOf)
  return {
    id: textOf(row.assignment_id),
    packet_id: textOf(row.bundle_id),
    packet_name: textOf(row.bundle_name),
    recipient_name: textOf(row.recipient_name),
    status: oneOf(SENT_STATUSES, row.status) ?? 'sent',
    items_total: numberOrNull(row.items_total) ?? items.length,
    items_completed: numberOrNull(row.items_completed) ?? items.filter(({ status }) => status === 'submitted').length,
    deadline_at: timeOf(row.deadline_at),
    sent_at: timeOf(row.sent_at),
    completed_at: timeOf(row.completed_at) || null,
    reminders: listOf(row.reminders_sent)
      .map(recordOf)
      .map((reminder) => ({
        sent_at: timeOf(reminder.sent_at),
        type: textOrNull(reminder.type) ?? 'auto',
        days_before_deadline: numberOrNull(reminder.days_before_deadline),
      })),
  }
}

const toSentItem = (item: Record<string, unknown>): SentItem => ({
  form_id: textOf(item.form_id),
  form_name: textOrNull(item.form_name) ?? 'Form',
  required: item.required !== false,
  status: item.status === 'submitted' ? 'submitted' : 'pending',
  submission_id: textOrNull(item.submission_id),
  submitted_at: timeOf(item.submitted_at) || null,
})

/**
 * An item without a number ranks as 0; equal ranks keep the order they arrived in, as the sort is
 * stable.
 */
const placeOf = (item: Record<string, unknown>) => numberOrNull(item.order_index) ?? 0

export function toSentDetail(assignment: unknown): SentDetail {
  const row = recordOf(assignment)
  return {
    ...toSentRow(row),
    recipient_email: textOf(row.recipient_email),
    recipient_phone: textOrNull(row.recipient_phone),
    items: listOf(row.items)
      .map(recordOf)
      .sort((one, other) => placeOf(one) - placeOf(other))
      .map(toSentItem),
  }
}
