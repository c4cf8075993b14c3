import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { crisisStanding } from '#shared/crisis.ts'
import { DAY_MS } from '#shared/day.ts'

import type { AnnouncedCall, CallsStore } from './callsStore.ts'

/** Long enough for the same page of the feed to tell that the caller was reached. */
const COLLECT_MS = 1000
/** More than this many missed calls at once, as after a night, share one notice. */
const FEW = 3
/** The states of a crisis in which the practice's own people have the caller, or are being rung. */
const WITH_SOMEBODY = ['dialing', 'awaiting_press', 'connected']

export interface CallNoticesDeps {
  store: Pick<CallsStore, 'announced'>
  notify: (request: NotifyRequest) => unknown
  /** Of a saved contact, else the number; null for a withheld one. */
  callerName: (phone: string) => Promise<string | null>
  lineLabel: (lineId: string) => string
  epochGuard: () => () => boolean
  now: () => number
  warn: LogEvent
}

const isNewCrisis = (before: AnnouncedCall | null, { crisis_open, crisis_status }: AnnouncedCall): boolean =>
  crisis_open === 1 &&
  (before?.crisis_open !== 1 ||
    (before.crisis_status !== crisis_status && !WITH_SOMEBODY.includes(crisis_status ?? '')))

/** Announces possible crises, wherever this computer learns of them, and missed calls. */
export function createCallNotices({ store, notify, callerName, lineLabel, now, ...deps }: CallNoticesDeps) {
  const waiting = new Set<string>()

  async function crisisNotice(call: AnnouncedCall): Promise<NotifyRequest> {
    const { id, line_id, from_number, crisis_status } = call
    const standing = (connectedTo: string | null) =>
      [crisisStanding(crisis_status, connectedTo), !WITH_SOMEBODY.includes(crisis_status ?? '') && 'Call back now']
        .filter(Boolean)
        .join('. ')
    const title = 'Possible crisis'
    const line = lineLabel(line_id)
    const caller = (await callerName(from_number)) ?? 'A caller'
    return {
      kind: 'missed',
      lineId: line_id,
      title,
      body: `${caller} on ${line}. ${standing(call.crisis_connected_to)}.`,
      generic: { title, body: `A caller on ${line} may be in crisis. ${standing(null)}.` },
      routeTo: `/calls?call=${encodeURIComponent(id)}`,
      key: `${id}:${crisis_status ?? ''}`,
      crisis: true,
      evenWhenFocused: true,
    }
  }

  async function missedNotice({ id, line_id, from_number }: AnnouncedCall): Promise<NotifyRequest> {
    const caller = (await callerName(from_number)) ?? 'Unknown caller'
    return {
      kind: 'missed',
      lineId: line_id,
      title: 'Missed call',
      body: `${caller} on ${lineLabel(line_id)}`,
      routeTo: `/calls?call=${encodeURIComponent(id)}`,
      key: id,
    }
  }

  async function tell(isCurrent: () => boolean): Promise<void> {
    const calls = [...waiting].flatMap((id) => store.announced(id) ?? [])
    waiting.clear()
    const show = async (notice: Promise<NotifyRequest>) => {
      const request = await notice
      if (isCurrent()) notify(request)
    }
    for (const call of calls) if (call.crisis_open) await show(crisisNotice(call))
    const missed = calls.filter((call) => call.missed)
    for (const lineId of new Set(missed.map((call) => call.line_id))) {
      const ofLine = missed.filter((call) => call.line_id === lineId)
      const words = { title: 'Kivo', body: `${ofLine.length} missed calls on ${lineLabel(lineId)}` }
      if (ofLine.length > FEW)
        notify({ kind: 'missed', lineId, ...words, generic: words, routeTo: '/calls', key: ofLine[0]?.id ?? '' })
      else for (const call of ofLine) await show(missedNotice(call))
    }
  }

  /** Runs `write`, which stores the call, and announces what that has changed. */
  function announcing<T>(id: string, { announce }: { announce: boolean }, write: () => T): T {
    const before = store.announced(id)
    const result = write()
    const call = store.announced(id)
    if (!call) return result
    const isMissed = announce && call.missed === 1 && (before === null || before.outcome === 'ringing')
    if (!isMissed && !(isNewCrisis(before, call) && now() - call.created_at < DAY_MS)) return result
    waiting.add(id)
    if (waiting.size > 1) return result
    const isCurrent = deps.epochGuard()
    setTimeout(() => void tell(isCurrent).catch(warnOf(deps.warn, 'call_notice_failed')), COLLECT_MS)
    return result
  }

  return { announcing }
}

export type CallNotices = ReturnType<typeof createCallNotices>
