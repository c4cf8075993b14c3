import { failureSentence } from '#main/core/api/failureSentence.ts'
import {
  DEFAULT_CONFIRM_BODY,
  DEFAULT_CONFIRM_SUBJECT,
  DEFAULT_CONFIRMED_MESSAGE,
  LIST_NOTIFY,
  type MailingList,
} from '#shared/mailingLists.ts'
import { isRecordObject, listOf, numberOrNull, oneOf, recordOf, textOf } from '#shared/read.ts'

const nonBlank = (value: unknown): string | null => (textOf(value).trim() ? textOf(value) : null)
const count = (value: unknown): number => Math.max(0, Math.floor(numberOrNull(value) ?? 0))

function toList(value: unknown): MailingList | null {
  const { list } = recordOf(value)
  const row = isRecordObject(list) ? list : recordOf(value)
  const list_id = nonBlank(row.list_id)
  if (!list_id) return null
  const { subscribed, pending, unsubscribed } = recordOf(row.counts)
  return {
    list_id,
    name: nonBlank(row.name) ?? 'Untitled list',
    description: nonBlank(row.description),
    confirm_required: row.confirm_required === true,
    confirm_subject: nonBlank(row.confirm_subject) ?? DEFAULT_CONFIRM_SUBJECT,
    confirm_body: nonBlank(row.confirm_body) ?? DEFAULT_CONFIRM_BODY,
    confirmed_message: nonBlank(row.confirmed_message) ?? DEFAULT_CONFIRMED_MESSAGE,
    notify: oneOf(LIST_NOTIFY, row.notify) ?? 'off',
    counts: { subscribed: count(subscribed), pending: count(pending), unsubscribed: count(unsubscribed) },
    new_count: count(row.new_count),
    created_at: nonBlank(row.created_at),
    updated_at: nonBlank(row.updated_at),
  }
}

export function toLists(value: unknown): MailingList[] {
  return listOf(Array.isArray(value) ? value : recordOf(value).lists).flatMap((row) => toList(row) ?? [])
}

export function listErrorFrom(status: number, code: string | null, message: string | null = null): string {
  if (code === 'LIST_NOT_FOUND' || code === 'NOT_FOUND') return 'This list was deleted.'
  if (code === 'FORBIDDEN' || status === 403) return 'Only owners and admins can change lists.'
  return failureSentence(status, code === 'NO_SESSION' ? null : message)
}
