/*
 * Turns the flat rows of stored submissions into the lines of the inbox, and derives what is shown
 * of them. groupInbox gathers rows of one packet session into a single item and leaves other rows
 * on their own. Tab counts and filters then work on those items, while the form and tag choices
 * are read from the raw rows. Everything here is computed from its arguments, with no state kept
 * between calls.
 */
import type { Sender } from '#renderer/data/clients/whoWrote.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import {
  displayNameFor,
  type FormsInboxRow,
  type SubmissionContact,
  type SubmissionStatus,
} from '#shared/forms/formsInbox.ts'
import { cleanTags } from '#shared/forms/formsSubmissionStatus.ts'
import { dayLabel, timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

/** One line of the inbox: a submission, or the submissions of one client's run through a packet. */
export interface InboxItem extends Omit<SubmissionContact, 'name'> {
  /**
   * The submission id for a single form, or "packet:" and the session id for a run. It stays the
   * same when another form of that run arrives.
   */
  key: string
  kind: 'single' | 'packet'
  /** In packet order. */
  rows: FormsInboxRow[]
  name: string
  title: string
  receivedAt: number
  status: SubmissionStatus
  tags: string[]
}

export interface InboxFilter {
  tab: SubmissionStatus
  form: string | null
  tag: string | null
}

/**
 * Untitled forms share the name "Form". The filter compares these names too, so choosing "Form"
 * finds them together.
 */
export const formName = ({ form_title }: FormsInboxRow): string => form_title ?? 'Form'
export const submissionIdsOf = ({ rows }: InboxItem): string[] => rows.map(({ submission_id }) => submission_id)

/**
 * The name is taken from the rows and may be null. item.name is no substitute, since
 * displayNameFor has already turned the contact into display text.
 */
export const senderOf = (item: InboxItem): Sender => ({
  name: item.rows.find(({ name }) => name)?.name ?? null,
  phone: item.phone,
  email: item.email,
  at: item.receivedAt,
  submissionIds: submissionIdsOf(item),
})

function packetStatus(rows: FormsInboxRow[]): SubmissionStatus {
  // One new form keeps the whole packet under New. After that, spam needs every form to be spam:
  // done and spam together give done.
  if (rows.some(({ status }) => status === 'new')) return 'new'
  return rows.every(({ status }) => status === 'spam') ? 'spam' : 'done'
}

/** A couple may share a packet, each with a form of their own. A number must not stand beside the other’s name. */
function contactOf(rows: FormsInboxRow[]): SubmissionContact {
  const name = rows.find((row) => row.name)?.name ?? null
  // The first name found decides whose contact this is. Email and phone are then looked up
  // separately, each from the first matching row that has one, so they may come from different
  // forms.
  const theirs = rows.filter((row) => mayBeSamePerson(row.name, name))
  const first = (way: 'email' | 'phone') => theirs.find((row) => row[way])?.[way] ?? null
  return { name, email: first('email'), phone: first('phone') }
}

function itemOf(key: string, rows: FormsInboxRow[]): InboxItem {
  const contact = contactOf(rows)
  const { packet, form_title } = rows[0] ?? {}
  return {
    ...contact,
    key,
    kind: packet ? 'packet' : 'single',
    rows,
    name: displayNameFor(contact),
    title: packet?.title ?? form_title ?? (packet ? 'Packet' : 'Form'),
    receivedAt: Math.max(...rows.map((row) => row.received_at)),
    status: packetStatus(rows),
    tags: cleanTags(rows.flatMap((row) => row.tags)),
  }
}

/** Newest first. */
export function groupInbox(rows: readonly FormsInboxRow[]): InboxItem[] {
  const items: InboxItem[] = []
  const runs = new Map<string, FormsInboxRow[]>()
  for (const row of rows) {
    // A new array is built for each run, so the sort below reorders that copy and leaves the
    // caller's rows alone.
    if (row.packet) runs.set(row.packet.sessionId, [...(runs.get(row.packet.sessionId) ?? []), row])
    else items.push(itemOf(row.submission_id, [row]))
  }
  for (const [sessionId, run] of runs) {
    // Packet position decides first. Two copies of the same form tie there and fall back to
    // arrival time, the older one first.
    run.sort(
      (one, other) => (one.packet?.index ?? 0) - (other.packet?.index ?? 0) || one.received_at - other.received_at,
    )
    items.push(itemOf(`packet:${sessionId}`, run))
  }
  return items.sort((one, other) => other.receivedAt - one.receivedAt)
}

export function tabCounts(items: readonly InboxItem[]): Record<SubmissionStatus, number> {
  const counts = { new: 0, done: 0, spam: 0 }
  // Counts items, not rows: a packet of three forms adds 1 to its tab.
  for (const { status } of items) counts[status] += 1
  return counts
}

/** A packet matches by any of its forms. */
export const filterInbox = (items: readonly InboxItem[], { tab, form, tag }: InboxFilter): InboxItem[] =>
  items.filter(
    ({ status, rows }) =>
      status === tab &&
      (!form || rows.some((row) => formName(row) === form)) &&
      (!tag || rows.some((row) => row.tags.includes(tag))),
  )

const distinct = (names: string[]) => [...new Set(names)].sort((one, other) => one.localeCompare(other))
export const formNames = (rows: readonly FormsInboxRow[]) => distinct(rows.map(formName))
export const tagNames = (rows: readonly FormsInboxRow[]) => distinct(rows.flatMap((row) => row.tags))

/** "Intake form", "New client packet · 2 of 3". A form that the client sent in twice counts once. */
function itemSubtitle({ kind, title, rows }: InboxItem): string {
  // Rows with packet indexes 1, 1 and 2 give a set of two, so a packet with a total of 3 reads "2
  // of 3". The total is raised to the received count if it is lower or absent, so the line can't
  // say "3 of 2".
  const received = new Set(rows.map(({ packet, submission_id }) => packet?.index ?? submission_id)).size
  return dots(title, kind === 'packet' && `${received} of ${Math.max(rows[0]?.packet?.total ?? 0, received)}`)
}

export const inboxRowSubtitle = (item: InboxItem): string =>
  dots(item.status === 'new' && 'New', itemSubtitle(item), ...item.tags)

export const detailEyebrow = (item: InboxItem, now: number): string =>
  dots(itemSubtitle(item), `${dayLabel(item.receivedAt, now).replace('Today', 'today')} ${timeLabel(item.receivedAt)}`)
