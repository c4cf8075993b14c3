/*
 * Turns changes to stored calls into desktop notices, after checking that the matter still waits
 * for somebody. Call rows are compared before and after each write, and the ids with news gather
 * for a short while so that one pass can judge them together. Voicemails and callback requests
 * take a similar delay but are judged one by one, and a second caller is announced without it. The
 * standings are asked only after the delay, so a call back stored in the meantime can settle a
 * matter before anything is shown.
 */
import type { Standings } from '#main/calls/waiting/standingsCore.ts'
import { MOST_NOTICES, type NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import type { LineEnvelope } from '#main/lines/feed/feedRecords.ts'
import { callPath, type CallHistoryRow } from '#shared/calls/callHistory.ts'
import { gaveUp } from '#shared/calls/callKind.ts'
import { crisisStanding } from '#shared/calls/crisis.ts'
import { FOUND_MS, wishOf } from '#shared/messages/waiting.ts'

import type { NewCallback } from './callbacksStore.ts'
import type { CallsStore } from './callsStore.ts'
import { readCall } from './storedCall.ts'

/** Long enough for the same page of the feed to tell that the caller was reached. */
const COLLECT_MS = 1000
/** The states of a crisis in which the practice's own people have the caller, or are being rung. */
const WITH_SOMEBODY = ['dialing', 'awaiting_press', 'connected']

export interface Voicemail {
  callId: string
  from: string
  durationS: number | null
}

type NoticeOf = () => Promise<NotifyRequest>

export interface CallNoticesDeps {
  store: Pick<CallsStore, 'get'>
  standings: () => Promise<Standings>
  notify: (request: NotifyRequest) => unknown
  /** Of the contact that had the number at that moment, else the number; null for a withheld one. */
  callerName: (phone: string, at: number) => Promise<string | null>
  lineLabel: (lineId: string) => string
  epochGuard: () => () => boolean
  now: () => number
  warn: LogEvent
}

/**
 * Makes every notice of a call: possible crises, wherever this computer learns of them, missed calls, voicemails, wishes for
 * a call back, and who rings during a call.
 */
export function createCallNotices({ store, notify, callerName, lineLabel, now, ...deps }: CallNoticesDeps) {
  // Ids with news that the next `tell` will judge. The first id sets the timer, and a second one
  // joins it.
  const waiting = new Set<string>()
  /** Calls that came with the call history, before the line's feed told of them as new. */
  const untold = new Set<string>()

  // `generic` is the wording without the caller's name, so it also leaves out whom the caller was
  // connected to. The status is part of the key, which gives each state of the same crisis a key
  // of its own.
  async function crisisNotice(call: CallHistoryRow): Promise<NotifyRequest> {
    const { id, line_id, from_number, crisis_status } = call
    // While somebody has the caller, only the state is told. Once the status is, say,
    // `caller_left`, "Call back now" follows it.
    const standing = (connectedTo: string | null) =>
      [crisisStanding(crisis_status, connectedTo), !WITH_SOMEBODY.includes(crisis_status ?? '') && 'Call back now']
        .filter(Boolean)
        .join('. ')
    const title = 'Possible crisis'
    const line = lineLabel(line_id)
    const caller = (await callerName(from_number, call.created_at)) ?? 'A caller'
    return {
      kind: 'missed',
      lineId: line_id,
      title,
      body: `${caller} on ${line}. ${standing(call.crisis_connected_to)}.`,
      generic: { title, body: `A caller on ${line} may be in crisis. ${standing(null)}.` },
      routeTo: callPath(id),
      key: `${id}:${crisis_status ?? ''}`,
      crisis: true,
      evenWhenFocused: true,
    }
  }

  async function missedNotice({ id, line_id, from_number, created_at }: CallHistoryRow): Promise<NotifyRequest> {
    const caller = (await callerName(from_number, created_at)) ?? 'Unknown caller'
    return {
      kind: 'missed',
      lineId: line_id,
      title: 'Missed call',
      body: `${caller} on ${lineLabel(line_id)}`,
      routeTo: callPath(id),
      key: id,
    }
  }

  async function tell(isCurrent: () => boolean): Promise<void> {
    const { present } = await deps.standings()
    // Read after the standings have arrived, so ids added during that wait are included. Nothing
    // is awaited between this and the clearing, so no id can slip in between and be lost. Ids
    // without a row drop out.
    const calls = present([...waiting].flatMap((id) => store.get(id) ?? []))
    waiting.clear()
    // Building a notice waits for a name lookup, so the session is checked afterwards, right
    // before showing.
    const show = async (notice: Promise<NotifyRequest>) => {
      const request = await notice
      if (isCurrent()) notify(request)
    }
    // Crises go first and are never summed up, however many there are.
    for (const call of calls) if (call.waits === 'crisis') await show(crisisNotice(call))
    const missed = calls.filter((call) => call.waits === 'missed')
    // Missed calls are counted per line. Up to `MOST_NOTICES` of them get a notice each, and more
    // become a single one with the number of calls, which leads to the list.
    for (const lineId of new Set(missed.map((call) => call.line_id))) {
      const ofLine = missed.filter((call) => call.line_id === lineId)
      const words = { title: 'Kivo', body: `${ofLine.length} missed calls on ${lineLabel(lineId)}` }
      if (ofLine.length > MOST_NOTICES)
        notify({ kind: 'missed', lineId, ...words, generic: words, routeTo: '/calls', key: ofLine[0]?.id ?? '' })
      else for (const call of ofLine) await show(missedNotice(call))
    }
  }

  /** What the call leaves to do, as far as it tells itself. */
  function look(id: string) {
    const row = store.get(id)
    const call = row && readCall(row, null)
    if (!call) return null
    const wish = wishOf(call, call.heard_at !== null) ?? (gaveUp(call) ? 'missed' : null)
    return { ...call, wish }
  }

  /**
   * Runs `write`, which stores the call, and announces what that has changed. `comesAgain` is for the call history: the
   * line's feed has yet to tell whether the call is new.
   */
  function announcing<T>(
    id: string,
    { announce, comesAgain = false }: { announce: boolean; comesAgain?: boolean },
    write: () => T,
  ): T {
    // Has to be read before `write` runs, since the comparison below is the only way to tell news
    // from a repeated report.
    const before = look(id)
    const result = write()
    const call = look(id)
    // A voicemail is left to `voicemailArrived`, which knows its length.
    if (!call?.wish || call.wish === 'voicemail') return result
    // For a crisis, a new status is news unless it puts the caller in somebody's hands: `dialing`
    // to `connected` stays quiet, `connected` to `caller_left` does not.
    const hasChanged =
      before?.wish !== call.wish ||
      (before.crisis_status !== call.crisis_status && !WITH_SOMEBODY.includes(call.crisis_status ?? ''))
    const isCrisis = call.wish === 'crisis'
    // The history may store a missed call first, and the feed's later report then changes nothing.
    // Remembering the id lets that report still count as news if it comes with `announce`. A
    // report from the feed without `announce` means the call is old, and the id is forgotten.
    if (hasChanged && comesAgain) untold.add(id)
    const isNews = hasChanged || (announce && untold.has(id))
    if (!announce && !comesAgain) untold.delete(id)
    // A crisis is judged by its age alone and is told even without `announce`, as long as the call
    // began no more than `FOUND_MS` ago. Everything else needs `announce`.
    if (!isNews || (isCrisis ? now() - call.created_at > FOUND_MS : !announce)) return result
    untold.delete(id)
    waiting.add(id)
    if (waiting.size > 1) return result
    // Taken now and not when the timer fires, so that the check compares against the session in
    // which the news came.
    const isCurrent = deps.epochGuard()
    setTimeout(() => void tell(isCurrent).catch(warnOf(deps.warn, 'call_notice_failed')), COLLECT_MS)
    return result
  }

  // Skips the delay and the standings, because the caller is ringing at this moment. For the same
  // reason the name is looked up for now and not for a stored time.
  async function secondCaller(callId: string, lineId: string, phone: string): Promise<void> {
    const isCurrent = deps.epochGuard()
    const caller = (await callerName(phone, now())) ?? 'Somebody'
    if (!isCurrent()) return
    const where = `on ${lineLabel(lineId)}, while you’re on the phone`
    notify({
      kind: 'missed',
      lineId,
      title: 'Second call',
      body: `${caller} is calling ${where}`,
      generic: { title: 'Second call', body: `Somebody is calling ${where}` },
      routeTo: '/calls',
      key: `second:${callId}`,
      evenWhenFocused: true,
    })
  }

  /** After an absence, a colleague may have talked with the client long ago. */
  function unlessSettled(waits: (standings: Standings) => boolean, isCurrent: () => boolean, noticeOf: NoticeOf): void {
    const show = async () => {
      // Asked before the notice is built, so settled matters cost no name lookup.
      if (!waits(await deps.standings())) return
      const notice = await noticeOf()
      if (isCurrent()) notify(notice)
    }
    setTimeout(() => void show().catch(warnOf(deps.warn, 'call_notice_failed')), COLLECT_MS)
  }

  async function voicemailNotice(item: LineEnvelope, { callId, from, durationS }: Voicemail): Promise<NotifyRequest> {
    const caller = (await callerName(from, item.created_at)) ?? 'Unknown caller'
    // 65 seconds become " (1:05)". An unknown length and a length of zero are both left out.
    const length = durationS
      ? ` (${Math.floor(durationS / 60)}:${String(Math.floor(durationS % 60)).padStart(2, '0')})`
      : ''
    return {
      kind: 'missed',
      lineId: item.line_id,
      title: 'New voicemail',
      body: `${caller}${length} on ${lineLabel(item.line_id)}`,
      routeTo: callPath(callId),
      key: item.envelope_id,
    }
  }

  function voicemailArrived(item: LineEnvelope, voicemail: Voicemail, isCurrent: () => boolean): void {
    const { callId } = voicemail
    // The call is read again when the delay is over, so the answer reflects what was stored
    // meanwhile. A call without a row gets no notice.
    const waits = ({ present }: Standings) => {
      const call = store.get(callId)
      return call !== null && !!present([call])[0]?.waits
    }
    unlessSettled(waits, isCurrent, () => voicemailNotice(item, voicemail))
  }

  async function callbackNotice({ id, lineId, callId, callerPhone, createdAt }: NewCallback): Promise<NotifyRequest> {
    const body = (caller: string) => `Callback request: ${caller} wants a call back on ${lineLabel(lineId)}`
    const caller = callerPhone ? await callerName(callerPhone, createdAt) : null
    return {
      kind: 'missed',
      lineId,
      title: 'Kivo',
      body: body(caller || 'a caller'),
      generic: { title: 'Kivo', body: body('a caller') },
      routeTo: callId ? callPath(callId) : '/',
      key: id,
    }
  }

  const callbackAsked = (row: NewCallback, isCurrent: () => boolean): void =>
    unlessSettled(
      ({ ofCallback }) => ofCallback({ ...row, doneAt: null }).waits,
      isCurrent,
      () => callbackNotice(row),
    )

  return { announcing, secondCaller, voicemailArrived, callbackAsked }
}

export type CallNotices = ReturnType<typeof createCallNotices>
