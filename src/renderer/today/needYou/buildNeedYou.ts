/*
 * Merges calls, texts, callbacks and website visitors into one row for each phone number, and adds
 * separate rows for journeys and secure chats. What belongs to other people's lines is filtered
 * out first. Each `add…` function then writes its own part of the shared rows, reading its source
 * so that the newest entry leads and older ones fill gaps or add to the counts. A row's kind is
 * the most pressing that its number has, its `at` the latest event and its `since` the earliest.
 * Follow-up calls are matched last, and the result is sorted by kind, then time.
 */
import { followedBy } from '#renderer/calls/model/callLabels.ts'
import { wasInvited } from '#renderer/messages/secure/wasInvited.ts'
import type { JourneyWaitingItem } from '#shared/automations/clientJourney.ts'
import type { CallbackRequest, CallHistoryRow, VoicemailRecord } from '#shared/calls/callHistory.ts'
import { concerns, remoteNumber } from '#shared/calls/callKind.ts'
import { crisisStanding } from '#shared/calls/crisis.ts'
import { phoneKey } from '#shared/clients/phone.ts'
import type { FormsInboxRow } from '#shared/forms/formsInbox.ts'
import type { ListedConversation, OpenOptOut } from '#shared/messages/messages.ts'
import type { SecureChatSession } from '#shared/messages/secureChat.ts'
import { followUpOf } from '#shared/messages/waiting.ts'
import { cleanEmail, type WebChatContact } from '#shared/messages/webChat.ts'

import { PRIORITY, type NeedYouKind, type NeedYouRow } from './needYouRow.ts'

export interface NeedYouInput {
  calls: readonly CallHistoryRow[]
  voicemails: readonly VoicemailRecord[]
  conversations: Iterable<ListedConversation>
  secureChats: readonly SecureChatSession[]
  callbacks: readonly CallbackRequest[]
  /** Who left a number or an address in the practice's website chat, and still waits. */
  visitors?: readonly WebChatContact[]
  optOuts: readonly OpenOptOut[]
  journeys?: readonly JourneyWaitingItem[]
  submissions?: readonly FormsInboxRow[]
  /** The lines whose clients wait for somebody else. */
  linesOfOthers?: ReadonlySet<string>
  admin?: boolean
  now: number
}

/**
 * Calls go through `concerns`, which also gets `admin`, so that a crisis on another's line can
 * stay. The other sources with a line are dropped by line alone. Visitors, journeys and
 * submissions pass unfiltered.
 */
function withoutOthers({ linesOfOthers = new Set(), admin = false, ...input }: NeedYouInput): NeedYouInput {
  const isMine = ({ line_id }: { line_id: string | null }) => !linesOfOthers.has(line_id ?? '')
  return {
    ...input,
    calls: input.calls.filter((call) => concerns(call, linesOfOthers, admin)),
    voicemails: input.voicemails.filter(isMine),
    conversations: [...input.conversations].filter(isMine),
    secureChats: input.secureChats.filter(isMine),
    callbacks: input.callbacks.filter(isMine),
    optOuts: input.optOuts.filter(isMine),
  }
}

/** Empty for a withheld number. A number from abroad keeps its country code, so it can't pass for a US one. */
export const clientKey = (phone: string): string =>
  phoneKey(phone) && (/^\+[^1]/.test(phone) ? phone.replaceAll(/\D/g, '') : phoneKey(phone))

const newestFirst = <Item extends { created_at: number }>(items: readonly Item[]) =>
  items.toSorted((one, other) => other.created_at - one.created_at)

/** One row for each number. */
function createRows() {
  const rows = new Map<string, NeedYouRow>()

  /** `ownKey` keeps callers without a number apart. */
  function add(
    kind: NeedYouKind,
    event: Pick<NeedYouRow, 'phone' | 'lineId' | 'at'>,
    ownKey: string,
    since = event.at,
  ): NeedYouRow {
    // The same key must come out for the same person in each source, since this is all that joins
    // a text to a call.
    const key = clientKey(event.phone) || ownKey
    const row = rows.get(key) ?? { key, kind, ...event, since, missedCount: 0 }
    rows.set(key, row)
    // Phone, line and time move together to the latest event. With equal times, the one added
    // first stays.
    if (event.at > row.at) Object.assign(row, event)
    // Moves the other way from `at`: after a call at 500 and a text at 4000, the row has `at` 4000
    // and `since` 500.
    row.since = Math.min(row.since, since)
    // The kind only ever rises, so the order in which the sources are added doesn't decide it.
    if (PRIORITY.indexOf(kind) < PRIORITY.indexOf(row.kind)) row.kind = kind
    return row
  }

  // `find` never creates a row, unlike `add`.
  return { add, find: (phone: string) => rows.get(clientKey(phone)), all: () => [...rows.values()] }
}

type Rows = ReturnType<typeof createRows>

/**
 * Going from newest to oldest makes each `??=` keep the newest value there is, while the counts
 * and lists take in older calls too.
 */
function addCalls(rows: Rows, { calls, voicemails, secureChats }: NeedYouInput): void {
  const voicemailOf = new Map(voicemails.map((voicemail) => [voicemail.call_id, voicemail]))
  for (const call of newestFirst(calls)) {
    const { id: callId, line_id: lineId, created_at: at, waits } = call
    // An invitation to a secure chat answers a plain missed call. A voicemail or a crisis still
    // waits after one, as somebody has to hear or check it.
    if (!waits || (waits === 'missed' && wasInvited(secureChats, { phone: call.from_number, lineId, at }))) continue
    const row = rows.add(
      waits === 'crisis' ? 'crisis' : 'missed',
      { phone: call.from_number, lineId, at },
      `call:${callId}`,
    )
    if (call.caller_shut) row.shut = true
    if (waits === 'crisis') {
      // Has to come before the assignment below. For the newest crisis there is no `row.crisis`
      // yet, so nothing is pushed; the other way round, it would list itself among its own earlier
      // calls.
      row.crisis?.earlier.push({ callId, lineId })
      row.crisis ??= {
        callId,
        lineId,
        phone: call.from_number,
        at,
        earlier: [],
        callBackTo: null,
        standing: crisisStanding(call.crisis_status, call.crisis_connected_to),
        ...(call.screening && { screened: true }),
      }
      // An older crisis call may fill this in when the newer ones name no number.
      row.crisis.callBackTo ??= call.callback?.phone ?? null
    } else {
      row.missedCount += 1
      row.missedAt = Math.max(row.missedAt ?? 0, at)
      // Can be missing although the call left one, when its recording isn't in the list. The call
      // is still counted below, so two such calls with one recording give a count of 2 and the
      // length of that one.
      const voicemail = waits === 'voicemail' && voicemailOf.get(callId)
      ;(row.doneCalls ??= []).push({ callId, lineId, ...(voicemail && { voicemailId: voicemail.id }) })
      if (waits === 'voicemail') row.voicemailCount = (row.voicemailCount ?? 0) + 1
      if (voicemail) row.voicemail ??= { id: voicemail.id, callId, durationS: voicemail.duration_s }
    }
    if (!call.followed_by) continue
    row.followed ??= call.followed_by
    row.calledBackBy ??= followedBy(call)
  }
}

/** Short calls, and those that nobody answered, end no wait, but nobody should call twice unawares. */
function addFollowUps(rows: Rows, { calls }: NeedYouInput): void {
  for (const call of newestFirst(calls)) {
    // Looking up without adding means that a call made by the practice puts nobody on the list who
    // isn't waiting already.
    const row = rows.find(remoteNumber(call))
    if (row) row.calledBackBy ??= followedBy(call)
    const was = row && followUpOf(call)
    // Only a call after the wait began can be a follow-up to it: for a wait since 3000, one at
    // 4000 counts and one at 2000 doesn't. What `addCalls` has already found stays.
    if (was && call.created_at > row.since)
      row.followed ??= {
        was,
        at: call.created_at,
        outbound: call.direction === 'outbound',
        seconds: call.duration_s,
      }
  }
}

function addTexts(rows: Rows, { conversations, optOuts }: NeedYouInput): void {
  for (const conversation of conversations) {
    const { id, contact_phone, line_id, last_message_at, unread_count, channel, unread_texts, unread_since } =
      conversation
    // A conversation without a channel is taken for SMS.
    if (unread_count <= 0 || (channel && channel !== 'sms')) continue
    // Takes the last unread text as the newest, then falls back on the conversation's own time,
    // and on 0 if there is neither.
    const at = unread_texts.at(-1)?.at ?? last_message_at ?? 0
    const event = { phone: contact_phone, lineId: line_id, at }
    const row = rows.add('message', event, `conversation:${id}`, unread_since ?? at)
    const before = row.message
    // Texts from several conversations with one number are read as a single thread, so they are
    // put in order of time across lines.
    const texts = [...(before?.texts ?? []), ...unread_texts].toSorted((one, other) => one.at - other.at)
    const newest = texts.at(-1)
    // The row points to the conversation that holds the newest text. If one text came at 4000 and
    // another conversation's at 2000, the first keeps its place. `all` lists each conversation
    // with the time up to which it was taken in.
    row.message = {
      conversationId: before && !(newest && unread_texts.includes(newest)) ? before.conversationId : id,
      texts,
      unread: (before?.unread ?? 0) + unread_count,
      all: [...(before?.all ?? []), { conversationId: id, until: at }],
    }
  }
  for (const hint of newestFirst(optOuts)) {
    const { contact_phone: phone, line_id: lineId, created_at: at, conversation_id: conversationId } = hint
    const { keyword, appointment_hint, appointment_status } = hint
    // A bare “cancel” waits only if it seems to mean an appointment that isn't cancelled yet.
    // Without a phone number there is no client to join it to.
    if (!hint.waits || !phone || keyword !== 'cancel' || !appointment_hint || appointment_status === 'cancelled')
      continue
    // Older hints still pass through `add`, so they can lengthen the wait, but `optOut` keeps the
    // newest one.
    rows.add('optout', { phone, lineId, at }, `conversation:${conversationId}`).optOut ??= {
      messageId: hint.message_id,
      conversationId,
      appointmentId: hint.appointment_id,
      startsAt: hint.starts_at,
      at,
    }
  }
}

function addCallbacks(rows: Rows, { callbacks, calls }: NeedYouInput): void {
  // Keyed by call id, so that a callback can find the crisis call during which it was asked for.
  const crises = new Map(calls.flatMap((call) => (call.waits === 'crisis' ? [[call.id, call]] : [])))
  for (const {
    id,
    call_id,
    line_id,
    caller_phone,
    called_from,
    caller_email,
    best_time,
    department,
    reason,
    created_at,
    done_at,
  } of newestFirst(callbacks)) {
    if (done_at !== null) continue
    // What somebody in a crisis asked for belongs to that call, also if they are to be called at another number.
    const crisis = crises.get(call_id ?? '')
    const event = { phone: crisis?.from_number ?? caller_phone ?? '', lineId: line_id, at: created_at }
    // For a crisis this key must be spelled as in `addCalls`. If the caller withheld their number,
    // it is the only thing that brings the two together.
    const row = rows.add('callback', event, crisis ? `call:${crisis.id}` : `callback:${id}`)
    // The newest callback starts with an empty `allIds` and passes the comparison with itself
    // below, so its own id comes first. Three equal wishes made at 1, 3 and 2 give the ids in the
    // order 3, 2, 1.
    row.callback ??= {
      id,
      allIds: [],
      callId: call_id,
      at: created_at,
      calledFrom: called_from,
      bestTime: best_time,
      department,
      reason,
      email: caller_email,
    }
    // Whatever else was asked shows once this is done. It may be from somebody else.
    if (reason === row.callback.reason && called_from === row.callback.calledFrom) row.callback.allIds.push(id)
  }
}

function addVisitors(rows: Rows, { visitors = [] }: NeedYouInput): void {
  // The times are compared as text, which relies on a format that sorts by date, with the year
  // first.
  const newest = visitors.toSorted((one, other) => other.created_at.localeCompare(one.created_at))
  for (const { id, visitor_name: name, phone, email, message, created_at } of newest) {
    const row = rows.add('visitor', { phone: phone ?? '', lineId: '', at: Date.parse(created_at) }, `visitor:${id}`)
    row.visitor ??= { allIds: [], name, email: cleanEmail(email), message }
    // The same message sent twice is settled with one mark. A different name or message at that
    // number stays out of the list.
    if (name === row.visitor.name && message === row.visitor.message) row.visitor.allIds.push(id)
  }
}

/**
 * These rows aren't merged by phone number, so a client can have one here beside the row for their
 * calls and texts.
 */
function journeyRows({ journeys = [], submissions = [], now }: NeedYouInput): NeedYouRow[] {
  // Keeps the first entry for each journey, as two rows with one key would clash.
  const unique = journeys.filter(
    ({ journey_id }, index) => journeys.findIndex((one) => one.journey_id === journey_id) === index,
  )
  return unique.map(({ journey_id: id, submission_id, form_id, reason, since: sinceText }) => {
    const submission = submissions.find((one) => one.submission_id === submission_id)
    // A date that can't be read parses to NaN, which is falsy, so the wait starts now instead of
    // breaking the sort.
    const since = Date.parse(sinceText) || now
    return {
      key: `journey:${id}`,
      kind: 'journey',
      phone: submission?.phone ?? '',
      lineId: '',
      at: since,
      since,
      missedCount: 0,
      journey: {
        id,
        submissionId: submission_id,
        formId: form_id,
        reason,
        since,
        name: submission?.name?.trim() || null,
        formTitle: submission?.form_title ?? null,
        email: submission?.email ?? null,
      },
    }
  })
}

/**
 * A session is listed for unread messages, for a client who missed something, or for a message
 * that wasn't sent. Each keeps its own row, keyed by session, even if the same client has also
 * called.
 */
const secureRows = ({ secureChats }: NeedYouInput): NeedYouRow[] =>
  secureChats
    .filter(({ unread_count, missed_by_client, last_unsent }) => unread_count > 0 || missed_by_client || last_unsent)
    .map((session) => ({
      key: `secure:${session.session_id}`,
      kind: 'secure',
      phone: session.patient_phone_display ?? '',
      lineId: session.line_id,
      at: session.last_activity_at,
      since: session.last_activity_at,
      missedCount: 0,
      secure: {
        sessionId: session.session_id,
        unread: session.unread_count,
        unsent: session.last_unsent,
        phone: session.patient_phone,
        invitedAt: session.created_at,
      },
    }))

/** Who is waiting for the practice: the most pressing kind first, and within a kind the newest. */
export function buildNeedYou(all: NeedYouInput): NeedYouRow[] {
  const input = withoutOthers(all)
  const rows = createRows()
  // `addFollowUps` has to come last: it only looks at rows that exist and compares with `since`,
  // which the others may still move back.
  for (const addSource of [addCalls, addTexts, addCallbacks, addVisitors, addFollowUps]) addSource(rows, input)
  // Equal kinds give 0, and `||` then goes on to the time. A “Cancel” from 10 thus stands above a
  // text from 3000, and of two texts the later comes first.
  return [...rows.all(), ...journeyRows(input), ...secureRows(input)].toSorted(
    (one, other) => PRIORITY.indexOf(one.kind) - PRIORITY.indexOf(other.kind) || other.at - one.at,
  )
}
