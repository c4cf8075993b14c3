import { allowedColumns, callerColumns, callLogColumns, outcomeIn } from '#main/calls/feed/callColumns.ts'
import type { CallNotices } from '#main/calls/feed/callNotices.ts'
import type { CallsStore } from '#main/calls/feed/callsStore.ts'
import type { StoredCall } from '#main/calls/feed/storedCall.ts'
import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { linePath } from '#main/core/api/paths.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import { hasAnswered, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { FOUND_MS } from '#shared/messages/waiting.ts'
import { listOf, numberOrNull, recordOf, textOf, textOrNull, timeOrNull } from '#shared/values/read.ts'

import type { CallHistoryStore } from './callHistoryStore.ts'

/** Of 100 calls each. */
const MARK_PAGES = 20

export interface HistoryFetchDeps {
  request: ApiRequest
  requireSession: () => Promise<unknown>
  epochGuard: () => () => boolean
  calls: CallsStore
  history: CallHistoryStore
  oldestWaiting: (lineId: string, wishes: 'all' | 'crises') => Promise<number | null>
  openOrNull: OpenSealed['openSealedOrNull']
  announcing: CallNotices['announcing']
  merge: (lineId: string) => void
  now: () => number
  warn: LogEvent
}

interface HistoryPage {
  limit?: number | null
  cursor?: string | null
}

/** After a lost answer: the call as the service has it now, or null when that can't be told. */
export type ReadBack = (lineId: string, callId: string) => Promise<StoredCall | null>

/** Copies a page of a line's call history from the service into the local table. */
export function createHistoryFetch({ request, calls, history, warn, ...deps }: HistoryFetchDeps) {
  function storeItem(lineId: string, item: Record<string, unknown>): void {
    const id = textOrNull(item.id)
    if (!id) return
    const open = (sealed: unknown) => deps.openOrNull(lineId, sealed, item.key_version)
    const contact = open(item.contact_sealed_b64)
    const numbers = recordOf(contact)
    const columns = {
      ...callerColumns(item.contact_sealed_b64, contact),
      ...callLogColumns(item, open(item.screening_sealed_b64)),
      ...allowedColumns(item),
    }
    const write = () => {
      calls.saveFetched({
        id,
        line_id: lineId,
        direction: textOrNull(item.direction) ?? 'inbound',
        from_number: textOf(numbers.from_number),
        to_number: textOf(numbers.to_number),
        duration_s: numberOrNull(item.duration_s),
        outcome: outcomeIn(item),
        created_at: timeOrNull(item.created_at) ?? deps.now(),
      })
      calls.setColumns(id, columns)
      if (item.recording_deleted === true) history.forgetRecording(id)
    }
    // Missed calls are announced by the line's feed. A crisis is by whoever brings it first.
    deps.announcing(id, { announce: false, comesAgain: true }, () => calls.storeItem(write))
  }

  function store(lineId: string, items: Record<string, unknown>[]): boolean {
    try {
      for (const item of items) storeItem(lineId, item)
      deps.merge(lineId)
      return true
    } catch (error) {
      warn('call_history_store_failed', { line_id: lineId, error: shortError(error) })
      return false
    }
  }

  async function fetchPage(lineId: string, { limit, cursor }: HistoryPage) {
    const isCurrent = deps.epochGuard()
    await deps.requireSession()
    const query = new URLSearchParams({ ...(limit ? { limit: String(limit) } : {}), ...(cursor ? { cursor } : {}) })
    const answer = await request(linePath(lineId, `/call-history?${query.toString()}`))
    if (answer.status === 0) throw asApiError('call_history', answer)
    const items = listOf(recordOf(answer.data).items).map(recordOf)
    const stored = items.length > 0 && isCurrent() && store(lineId, items)
    return { body: answer.data, stored: stored ? items : [], isAnswered: hasAnswered(answer) }
  }

  async function fetchHistory(lineId: string, page: HistoryPage = {}): Promise<unknown> {
    const { body } = await fetchPage(lineId, page)
    return body ?? { ok: false, items: [], next_cursor: null, has_more: false }
  }

  /**
   * Brings the marks that colleagues set or took back while this computer heard nothing: for the newest calls, and back to
   * the oldest one that still waits here. Resolves with whether the service could say.
   */
  async function fetchMarks(lineId: string, wishes: 'all' | 'crises' = 'all', since = Infinity): Promise<boolean> {
    const oldest = Math.min((await deps.oldestWaiting(lineId, wishes)) ?? Infinity, since)
    let cursor: string | null = null
    for (let pages = 0; pages < MARK_PAGES; pages += 1) {
      const { body, stored, isAnswered } = await fetchPage(lineId, { limit: 100, cursor })
      if (!isAnswered) return false
      const reached = Math.min(...stored.map((item) => timeOrNull(item.created_at) ?? Infinity))
      cursor = textOrNull(recordOf(body).next_cursor)
      if (!cursor || stored.length === 0 || reached <= oldest) break
    }
    return true
  }

  /** Of the lines whose feed isn't read here: until when all their calls are here, unless the session has ended since. */
  const complete = new Map<string, { until: number; isCurrent: () => boolean }>()

  /** For such a line. On a busy one, a weekend's calls fill several pages. */
  async function fetchInsteadOfFeed(lineId: string, wishes: 'all' | 'crises'): Promise<boolean> {
    const [now, isCurrent] = [deps.now(), deps.epochGuard()]
    const known = complete.get(lineId)
    const isComplete = await fetchMarks(lineId, wishes, known?.isCurrent() ? known.until : now - FOUND_MS)
    if (isComplete) complete.set(lineId, { until: now, isCurrent })
    return isComplete
  }

  const readBack: ReadBack = async (lineId, callId) => {
    try {
      const { stored } = await fetchPage(lineId, { limit: 100 })
      return stored.some((item) => item.id === callId) ? calls.get(callId) : null
    } catch (error) {
      warn('call_read_back_failed', { line_id: lineId, error: shortError(error) })
      return null
    }
  }

  return { fetchHistory, fetchMarks, fetchInsteadOfFeed, readBack }
}
