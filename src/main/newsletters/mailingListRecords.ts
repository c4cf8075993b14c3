/*
 * Translates between the service's loosely typed JSON and the app's list and member records. On
 * the way in, a missing or odd field gets a default or null, and a row without its id is dropped,
 * so one bad row doesn't cost the user the rest. On the way out, it builds the paths and bodies of
 * requests, leaving out what the caller didn't give. Refusals are turned into sentences here too,
 * by code first and by status after that. The functions keep no state between calls.
 */
import { failureSentence } from '#main/core/api/failureSentence.ts'
import { idInPath } from '#main/core/api/paths.ts'
import {
  DEFAULT_CONFIRM_BODY,
  DEFAULT_CONFIRM_SUBJECT,
  DEFAULT_CONFIRMED_MESSAGE,
  LIST_NOTIFY,
  LIST_WARNINGS,
  MEMBER_STATUSES,
  type ListFields,
  type ListRefusal,
  type ListWarning,
  type MailingList,
  type MailingListMember,
  type MembersPage,
  type MembersQuery,
} from '#shared/email/mailingLists.ts'
import { countOf, isRecordObject, listOf, nonBlankOrNull, oneOf, recordOf } from '#shared/values/read.ts'

export function toList(value: unknown): MailingList | null {
  const { list } = recordOf(value)
  // The row may be wrapped as `{ list: {…} }` or stand bare. The bare form matters beyond the
  // service's own answers: mailingListsCore.ts feeds a finished MailingList back through here
  // after a lost answer, so a record must survive a second pass unchanged.
  const row = isRecordObject(list) ? list : recordOf(value)
  const list_id = nonBlankOrNull(row.list_id)
  if (!list_id) return null
  const { subscribed, pending, unsubscribed } = recordOf(row.counts)
  return {
    list_id,
    name: nonBlankOrNull(row.name) ?? 'Untitled list',
    description: nonBlankOrNull(row.description),
    confirm_required: row.confirm_required === true,
    confirm_subject: nonBlankOrNull(row.confirm_subject) ?? DEFAULT_CONFIRM_SUBJECT,
    confirm_body: nonBlankOrNull(row.confirm_body) ?? DEFAULT_CONFIRM_BODY,
    confirmed_message: nonBlankOrNull(row.confirmed_message) ?? DEFAULT_CONFIRMED_MESSAGE,
    notify: oneOf(LIST_NOTIFY, row.notify) ?? 'off',
    counts: { subscribed: countOf(subscribed), pending: countOf(pending), unsubscribed: countOf(unsubscribed) },
    new_count: countOf(row.new_count),
    created_at: nonBlankOrNull(row.created_at),
    updated_at: nonBlankOrNull(row.updated_at),
  }
}

export function toLists(value: unknown): MailingList[] {
  // Both a bare array and `{ lists: […] }` are accepted. An empty array from flatMap's callback
  // adds nothing, which is how a null row disappears.
  return listOf(Array.isArray(value) ? value : recordOf(value).lists).flatMap((row) => toList(row) ?? [])
}

function toMember(value: unknown): MailingListMember | null {
  const row = recordOf(value)
  const member_id = nonBlankOrNull(row.member_id)
  const email = nonBlankOrNull(row.email)
  const phone = nonBlankOrNull(row.phone)
  // A member needs an id to be acted on and at least one of email and phone.
  if (!member_id || (!email && !phone)) return null
  // The channel has to point at an address that exists. A row that claims 'phone' but holds just
  // an email becomes 'email', and one with just a phone becomes 'phone' whatever it claims. With
  // both present, it is 'email' unless the row says 'phone'.
  return {
    member_id,
    channel: phone && (row.channel === 'phone' || !email) ? 'phone' : 'email',
    email,
    phone,
    first_name: nonBlankOrNull(row.first_name),
    status: oneOf(MEMBER_STATUSES, row.status),
    joined_at: nonBlankOrNull(row.joined_at),
    confirmed_at: nonBlankOrNull(row.confirmed_at),
    unsubscribed_at: nonBlankOrNull(row.unsubscribed_at),
    source_form_id: nonBlankOrNull(row.source_form_id),
    source_form_name: nonBlankOrNull(row.source_form_name),
    is_new: row.is_new === true,
  }
}

export function toMembersPage(value: unknown): MembersPage {
  const { members, next_cursor } = recordOf(value)
  // Without a members array the cursor is dropped as well, so paging ends here.
  if (!Array.isArray(members)) return { members: [], next_cursor: null }
  return { members: members.flatMap((row) => toMember(row) ?? []), next_cursor: nonBlankOrNull(next_cursor) }
}

export function listWarningsFrom(answer: unknown): ListWarning[] {
  const codes = listOf(recordOf(answer).warnings).flatMap((row) => oneOf(LIST_WARNINGS, recordOf(row).code) ?? [])
  // A code that the service repeats is reported once, at its first place.
  return [...new Set(codes)]
}

export const listPath = (listId: string): string => `/mailing-lists/${idInPath(listId)}`

export function membersPath(listId: string, { status, q, cursor }: MembersQuery): string {
  // Spreading a falsy value adds no key, so null, empty and blank filters stay out of the URL: `q:
  // ' ann '` with a null status gives `?q=ann`.
  const query = new URLSearchParams({
    ...(status && { status }),
    ...(q?.trim() && { q: q.trim() }),
    ...(cursor && { cursor }),
  })
  return `${listPath(listId)}/members${query.size > 0 ? `?${query.toString()}` : ''}`
}

/**
 * Keeps "not given" apart from "emptied", which a PATCH depends on: an undefined field is left out
 * and so stays untouched, while a description of spaces is sent as null to clear it.
 * `confirm_required` is compared with undefined because false is a real value that must be sent.
 */
export function listBody(fields: Partial<ListFields>): Partial<ListFields> {
  const { description, confirm_required, notify } = fields
  const texts = (['name', 'confirm_subject', 'confirm_body', 'confirmed_message'] as const).flatMap((field) =>
    fields[field] === undefined ? [] : [[field, fields[field].trim()]],
  )
  return {
    ...Object.fromEntries(texts),
    ...(description !== undefined && { description: description?.trim() || null }),
    ...(confirm_required !== undefined && { confirm_required }),
    ...(notify && { notify }),
  }
}

const DELETED = 'This list was deleted.'
const NAME_TAKEN = { error: 'You already have a list with this name.', field: 'name' } as const
const NOT_ALLOWED = 'Only owners and admins can change lists.'

/**
 * Null is allowed as a key type so that a refusal without a code can be looked up directly; it
 * finds nothing and falls through to the status.
 */
const BY_CODE = new Map<string | null, Pick<ListRefusal, 'error' | 'field'>>([
  ['LIST_HAS_MEMBERS', { error: 'This list has subscribers. Type its name to delete it.' }],
  ['CONFIRM_NAME_MISMATCH', { error: 'The name doesn’t match. Type the list’s name exactly.' }],
  ['LIST_NAME_TAKEN', NAME_TAKEN],
  ['NAME_TAKEN', NAME_TAKEN],
  ['SUBJECT_PLACEHOLDER_NOT_ALLOWED', { error: 'Only {practice} is filled in the subject.', field: 'confirm_subject' }],
  ['LIST_NOT_FOUND', { error: DELETED }],
  ['NOT_FOUND', { error: DELETED }],
  ['MEMBER_NOT_FOUND', { error: 'This subscriber was already removed.' }],
  ['FORBIDDEN', { error: NOT_ALLOWED }],
])

export function listErrorFrom(
  status: number,
  code: string | null,
  message: string | null = null,
): Pick<ListRefusal, 'error' | 'field'> {
  const known = BY_CODE.get(code)
  if (known) return known
  // The service's own message is passed on for codes outside the table, except with NO_SESSION,
  // where the sentence is chosen without it.
  return { error: status === 403 ? NOT_ALLOWED : failureSentence(status, code === 'NO_SESSION' ? null : message) }
}
