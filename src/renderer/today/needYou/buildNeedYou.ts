import {
  isAiCallRow,
  isCrisisOutcome,
  nobodyAnswered,
  reachesCaller,
  remoteNumber,
  spokeWithCaller,
} from '#renderer/calls/model/callItems.ts'
import { calledBackLabel } from '#renderer/calls/model/callLabels.ts'
import type { JourneyWaitingItem } from '#shared/automations/clientJourney.ts'
import { WAITING_DAYS, type CallbackRequest, type CallHistoryRow, type VoicemailRecord } from '#shared/callHistory.ts'
import { crisisStanding } from '#shared/crisis.ts'
import { DAY_MS } from '#shared/day.ts'
import type { FormsInboxRow } from '#shared/formsInbox.ts'
import type { ListedConversation, OpenOptOut } from '#shared/messages.ts'
import { phoneKey } from '#shared/phone.ts'
import { pastOwnerAt, type PastOwner } from '#shared/phoneOwners.ts'
import type { SecureChatSession } from '#shared/secureChat.ts'
import { firstName } from '#shared/words.ts'

import { PRIORITY, type NeedYouKind, type NeedYouRow } from './needYouRow.ts'

/** Longer than other calls, but not for ever: crises of years ago, which nobody marked, must not bury the one of tonight. */
const CRISIS_WINDOW_DAYS = 90
/** A client who cancels means one of the next visits. Each colleague has to mark it done. */
const CANCEL_WINDOW_DAYS = 14

export interface NeedYouInput {
  calls: readonly CallHistoryRow[]
  voicemails: readonly VoicemailRecord[]
  conversations: Iterable<ListedConversation>
  secureChats: readonly SecureChatSession[]
  callbacks: readonly CallbackRequest[]
  optOuts: readonly OpenOptOut[]
  journeys?: readonly JourneyWaitingItem[]
  submissions?: readonly FormsInboxRow[]
  owners?: readonly PastOwner[]
  /** The lines whose clients wait for somebody else. */
  linesOfOthers?: ReadonlySet<string>
  /** Whoever runs the practice sees every client in a crisis: those on the line may be away. */
  admin?: boolean
  now: number
}

function withoutOthers({ linesOfOthers = new Set(), admin = false, ...input }: NeedYouInput): NeedYouInput {
  const isMine = ({ line_id }: { line_id: string | null }) => !linesOfOthers.has(line_id ?? '')
  return {
    ...input,
    calls: input.calls.filter((call) => (admin && call.crisis_open) || isMine(call)),
    voicemails: input.voicemails.filter(isMine),
    conversations: [...input.conversations].filter(isMine),
    secureChats: input.secureChats.filter(isMine),
    callbacks: input.callbacks.filter(isMine),
    optOuts: input.optOuts.filter(isMine),
  }
}

/** Empty for a withheld number. A number from abroad keeps its country code, so it can't pass for a US one. */
const clientKey = (phone: string): string =>
  phoneKey(phone) && (/^\+[^1]/.test(phone) ? phone.replaceAll(/\D/g, '') : phoneKey(phone))

type KeyAt = (phone: string, at: number) => string

const newestFirst = <Item extends { created_at: number }>(items: readonly Item[]) =>
  items.toSorted((one, other) => other.created_at - one.created_at)

/** One row for each client, even if the number has passed to another since. */
function createRows(keyAt: KeyAt) {
  const rows = new Map<string, NeedYouRow>()

  /** `ownKey` keeps callers without a number apart. */
  function add(
    kind: NeedYouKind,
    event: Pick<NeedYouRow, 'phone' | 'lineId' | 'at'>,
    ownKey: string,
    since = event.at,
  ): NeedYouRow {
    const key = keyAt(event.phone, event.at) || ownKey
    const row = rows.get(key) ?? { key, kind, ...event, since, missedCount: 0 }
    rows.set(key, row)
    if (event.at > row.at) Object.assign(row, event)
    row.since = Math.min(row.since, since)
    if (PRIORITY.indexOf(kind) < PRIORITY.indexOf(row.kind)) row.kind = kind
    return row
  }

  return { add, keyAt, all: () => [...rows.values()] }
}

type Rows = ReturnType<typeof createRows>

/** The time of each client's latest call. */
function latestCalls({ keyAt }: Rows, calls: readonly CallHistoryRow[]): ReadonlyMap<string, number> {
  const times = new Map<string, number>()
  for (const call of calls) {
    const key = keyAt(remoteNumber(call), call.created_at)
    if (key) times.set(key, Math.max(times.get(key) ?? 0, call.created_at))
  }
  return times
}

function addCalls(rows: Rows, { calls, voicemails, now }: NeedYouInput): void {
  const calledAt = latestCalls(rows, calls.filter(reachesCaller))
  const spokenAt = latestCalls(rows, calls.filter(spokeWithCaller))
  const isSettled = (
    { from_number, created_at }: CallHistoryRow | VoicemailRecord,
    settledAt: ReadonlyMap<string, number>,
  ) => (settledAt.get(rows.keyAt(from_number, created_at)) ?? 0) > created_at
  const isWaiting = (call: CallHistoryRow | VoicemailRecord, settledAt: ReadonlyMap<string, number>) =>
    call.created_at >= now - WAITING_DAYS * DAY_MS && !isSettled(call, settledAt)
  const add = (
    kind: NeedYouKind,
    { from_number, line_id, created_at }: CallHistoryRow | VoicemailRecord,
    callId: string,
  ) => rows.add(kind, { phone: from_number, lineId: line_id, at: created_at }, `call:${callId}`)
  const countMissed = (row: NeedYouRow, at: number, call: CallHistoryRow | undefined) => {
    row.missedCount += 1
    row.missedAt = Math.max(row.missedAt ?? 0, at)
    if (call) (row.doneCalls ??= []).push({ callId: call.id, lineId: call.line_id })
  }

  const withVoicemail = new Set(voicemails.map(({ call_id }) => call_id))
  for (const call of newestFirst(calls)) {
    if (call.crisis_open && call.created_at >= now - CRISIS_WINDOW_DAYS * DAY_MS) {
      const row = add('crisis', call, call.id)
      row.crisis?.earlier.push({ callId: call.id, lineId: call.line_id })
      row.crisis ??= {
        callId: call.id,
        lineId: call.line_id,
        at: call.created_at,
        earlier: [],
        standing: crisisStanding(call.crisis_status, call.crisis_connected_to),
        calledBack: calledBackLabel({
          call,
          calledBack: !!call.called_back_at || isSettled(call, calledAt),
          calledBackBy: firstName(call.called_back_by_name),
          spokenWith: isSettled(call, spokenAt),
        }),
        ...(call.screening && { screened: true }),
      }
    }
    if (call.direction !== 'inbound' || isCrisisOutcome(call.outcome) || !isWaiting(call, calledAt)) continue
    if (isUntouchedMiss(call) && !withVoicemail.has(call.id))
      countMissed(add('missed', call, call.id), call.created_at, call)
  }

  const callsById = new Map(calls.map((call) => [call.id, call]))
  for (const voicemail of newestFirst(voicemails)) {
    const call = callsById.get(voicemail.call_id)
    if (voicemail.listened_at !== null || !isWaiting(voicemail, spokenAt)) continue
    // The calls hold every one that waits. The voicemails reach further back, to those that colleagues marked done.
    const isOpen = call ? !isMarked(call) && (nobodyAnswered(call) || call.outcome === 'voicemail') : calls.length === 0
    if (!isOpen) continue
    const row = add('missed', voicemail, voicemail.call_id)
    row.voicemail ??= { id: voicemail.id, callId: voicemail.call_id, durationS: voicemail.duration_s }
    countMissed(row, voicemail.created_at, call)
  }
}

const isMarked = ({ seen_at, done_at }: CallHistoryRow) => seen_at !== null || done_at !== null

/** Calls that screening ended, or that the AI receptionist dealt with, are not waiting. */
const isUntouchedMiss = (call: CallHistoryRow) =>
  nobodyAnswered(call) && !isMarked(call) && call.screening?.action !== 'end' && !isAiCallRow(call)

type UnreadText = ListedConversation['unread_text']

const tellsMore = (one: UnreadText, other: UnreadText): boolean =>
  !other || (!!one && (one.opts_out === other.opts_out ? one.at > other.at : other.opts_out))

/** Until somebody has spoken with the client, or the visit that they may have meant is over. */
function optOutWaits(hint: OpenOptOut, now: number, spokenAt = 0): boolean {
  const { created_at, starts_at, appointment_status } = hint
  if (hint.keyword !== 'cancel' || !hint.appointment_hint || appointment_status === 'cancelled') return false
  return spokenAt <= created_at && (starts_at ?? created_at + CANCEL_WINDOW_DAYS * DAY_MS) >= now
}

function addTexts(rows: Rows, { calls, conversations, optOuts, now }: NeedYouInput): void {
  for (const conversation of conversations) {
    const { id, contact_phone, line_id, last_message_at, unread_count, channel, unread_text, unread_since } =
      conversation
    if (unread_count <= 0 || (channel && channel !== 'sms')) continue
    const at = unread_text?.at ?? last_message_at ?? 0
    const event = { phone: contact_phone, lineId: line_id, at }
    const row = rows.add('message', event, `conversation:${id}`, unread_since ?? at)
    const before = row.message
    const newest = before && tellsMore(before.text, unread_text) ? before : { conversationId: id, text: unread_text }
    row.message = { ...newest, unread: (before?.unread ?? 0) + unread_count }
  }
  const spokenAt = latestCalls(rows, calls.filter(spokeWithCaller))
  for (const hint of newestFirst(optOuts)) {
    const { contact_phone: phone, line_id: lineId, created_at: at, conversation_id: conversationId } = hint
    if (!phone || !optOutWaits(hint, now, spokenAt.get(rows.keyAt(phone, at)))) continue
    rows.add('optout', { phone, lineId, at }, `conversation:${conversationId}`).optOut ??= {
      conversationId,
      appointmentId: hint.appointment_id,
      startsAt: hint.starts_at,
      at,
    }
  }
}

function addCallbacks(rows: Rows, { callbacks }: NeedYouInput): void {
  for (const {
    id,
    call_id,
    line_id,
    caller_phone,
    caller_email,
    best_time,
    department,
    reason,
    created_at,
    done_at,
  } of newestFirst(callbacks)) {
    if (done_at !== null || (!caller_phone && !caller_email)) continue
    const event = { phone: caller_phone ?? '', lineId: line_id, at: created_at }
    const row = rows.add('callback', event, `callback:${id}`)
    row.callback ??= {
      id,
      allIds: [],
      callId: call_id,
      bestTime: best_time,
      department,
      reason,
      email: caller_email,
    }
    row.callback.allIds.push(id)
  }
}

function journeyRows({ journeys = [], submissions = [], now }: NeedYouInput): NeedYouRow[] {
  const unique = journeys.filter(
    ({ journey_id }, index) => journeys.findIndex((one) => one.journey_id === journey_id) === index,
  )
  return unique.map(({ journey_id: id, submission_id, form_id, reason, since: sinceText }) => {
    const submission = submissions.find((one) => one.submission_id === submission_id)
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

const secureRows = ({ secureChats }: NeedYouInput): NeedYouRow[] =>
  secureChats
    .filter(({ unread_count, missed_by_client }) => unread_count > 0 || missed_by_client)
    .map(
      ({ session_id, line_id, patient_phone, patient_phone_display, unread_count, created_at, last_activity_at }) => ({
        key: `secure:${session_id}`,
        kind: 'secure',
        phone: patient_phone_display ?? '',
        lineId: line_id,
        at: last_activity_at,
        since: last_activity_at,
        missedCount: 0,
        secure: { sessionId: session_id, unread: unread_count, phone: patient_phone, invitedAt: created_at },
      }),
    )

/** Who is waiting for the practice: the most pressing kind first, and within a kind the newest. */
export function buildNeedYou(all: NeedYouInput): NeedYouRow[] {
  const input = withoutOthers(all)
  const { owners = [] } = input
  const keys = new Map<string, string>()
  function keyOf(phone: string): string {
    const key = keys.get(phone) ?? clientKey(phone)
    keys.set(phone, key)
    return key
  }
  const rows = createRows((phone, at) => {
    const owner = pastOwnerAt(owners, phone, at)
    return owner?.name === '' ? owner.personId : keyOf(owner?.phoneNow ?? phone)
  })
  for (const addSource of [addCalls, addTexts, addCallbacks]) addSource(rows, input)
  return [...rows.all(), ...journeyRows(input), ...secureRows(input)].toSorted(
    (one, other) => PRIORITY.indexOf(one.kind) - PRIORITY.indexOf(other.kind) || other.at - one.at,
  )
}
