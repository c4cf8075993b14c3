/*
 * Works out which lines a call can be placed from, with a separate list for emergency calls. One
 * round of requests fills both lists, which are cached together for a minute and also noted for
 * later use without the service. When the service gives no usable answer, the stored lines stand
 * in, narrowed by what it last said. An emergency call turns to them after two seconds instead of
 * waiting for the service.
 */
import { within } from '#main/core/async/within.ts'
import type { LinesStore } from '#main/core/database/linesStore.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type { CallFromLine } from '#shared/lines/lines.ts'

import type { CallableLines } from './callableLines.ts'
import { membership, namesOf } from './lineMembers.ts'
import {
  callFromLine,
  createdAt,
  isLineList,
  lineCanPlaceCalls,
  lineCanPlaceEmergencyCalls,
  lineId,
  listedLines,
  type ListedLine,
} from './lineRecords.ts'

export const CACHE_MS = 60_000
/** Nobody who calls 911 waits longer than this for the service to name a line. */
const EMERGENCY_WAIT_MS = 2000

export interface CallFromLinesDeps {
  request: ApiRequest
  activeSession: () => Promise<ActiveSession | null>
  epochGuard: () => () => boolean
  store: Pick<LinesStore, 'list'>
  callable: CallableLines
  noteLines: (lines: ListedLine[]) => void
  now: () => number
  info: LogEvent
}

interface Lists {
  lines: CallFromLine[]
  emergency: CallFromLine[]
}

/** The lines that the signed-in person may call from. */
export function createCallFromLines(deps: CallFromLinesDeps) {
  const { request, store, callable, now, info } = deps
  let cached: (Lists & { key: string; at: number }) | null = null
  // Counts the clearings, so that a read which began before one can't put its older lists back
  // into the cache.
  let cleared = 0

  async function listCallFromLines({ emergency = false, fresh = false } = {}): Promise<CallFromLine[]> {
    const session = await deps.activeSession().catch(() => null)
    if (!session?.token) return []
    const me = namesOf(session) ?? []
    // Ties the cache to the practice and the person, so that after a change of either the other's
    // lines aren't offered.
    const key = `${session.practiceId}|${me[0] ?? ''}`
    const wanted = emergency ? 'emergency' : 'lines'
    // `fresh` skips this check, but its answer is cached all the same. An entry is good up to
    // 59,999 ms and is read again at 60,000.
    if (!fresh && cached?.key === key && now() - cached.at < CACHE_MS) return cached[wanted]

    const stored = () => storedLines(session.practiceId)
    // A failed read and an unusable answer both become null and lead to the stored lines. An empty
    // list from the service is an answer and stays empty.
    const answered = readLists(key, session.practiceId, me)
      .catch(() => null)
      .then((lists) => lists?.[wanted] ?? stored())
    return emergency ? soonest(answered, stored) : answered
  }

  async function readLists(key: string, practiceId: string, me: string[]): Promise<Lists | null> {
    // Taken before the first request, so that changes during any of the waits below are noticed,
    // and the cache's age counts from the start of the read.
    const [isCurrent, clearedBefore, at] = [deps.epochGuard(), cleared, now()]
    const { outcome, data } = await request('/lines', { usable: isLineList })
    if (outcome !== 'done') return null
    const listed = listedLines(data).toSorted((one, other) => createdAt(one) - createdAt(other))
    deps.noteLines(listed)

    // All lines are asked about at once. The answers keep the order of `listed`, which the filter
    // by index relies on.
    const memberships = await Promise.all(listed.map((line) => membership(request, lineId(line), me)))
    // Without a clear answer the person counts as a member: a call that fails is better than one that can't be tried.
    const mine = listed.filter((_line, index) => memberships[index] !== false)
    const lists = {
      lines: mine.filter(lineCanPlaceCalls).map(callFromLine),
      emergency: mine.filter(lineCanPlaceEmergencyCalls).map(callFromLine),
    }
    // If the session has moved on, nothing is remembered or cached, though the caller still gets
    // the lists it asked for.
    if (isCurrent()) {
      // Kept even if the cache was cleared meanwhile. `notMine` holds just the lines with a clear
      // no, so an unknown membership doesn't block a line later.
      callable.remember(practiceId, {
        callable: listed.filter(lineCanPlaceCalls).map(lineId),
        notMine: listed.filter((line) => !mine.includes(line)).map(lineId),
      })
      if (cleared === clearedBefore) cached = { key, at, ...lists }
    }
    info('call_from_lines', {
      source: 'api',
      practice_lines: listed.length,
      count: lists.lines.length,
      emergency_count: lists.emergency.length,
      membership_unknown: memberships.filter((answer) => answer === null).length,
    })
    return lists
  }

  function storedLines(practiceId: string): CallFromLine[] {
    const lines = callable
      .among(practiceId, store.list(practiceId).toReversed())
      .filter((line) => line.telnyx_number)
      .map((line) => callFromLine({ ...line }))
    info('call_from_lines', { source: 'cache', count: lines.length })
    return lines
  }

  function clearCallFromLines(): void {
    cached = null
    cleared += 1
  }

  return { listCallFromLines, clearCallFromLines }
}

/** The service's answer, or the stored lines after a timeout; with none stored it keeps waiting. */
async function soonest(answered: Promise<CallFromLine[]>, stored: () => CallFromLine[]): Promise<CallFromLine[]> {
  // An empty list counts as an answer here and is returned. After a timeout the request goes on,
  // so it can still fill the cache, and it is what gets awaited if nothing is stored.
  const first = await within(EMERGENCY_WAIT_MS, answered)
  if (first) return first
  const lines = stored()
  return lines.length > 0 ? lines : answered
}
