import type { CallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import { parseAiTransfer, parseCrisisSteps } from '#main/calls/feed/callColumns.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { CallHistoryRow } from '#shared/callHistory.ts'
import { parseScreeningColumn } from '#shared/callScreening.ts'
import { DAY_MS } from '#shared/day.ts'
import { countOrNull } from '#shared/read.ts'

import type { CallHistoryStore, LocalCallRow, Page, StoredCall } from './callHistoryStore.ts'
import type { VoicemailsStore } from './voicemailsStore.ts'

export interface CallHistoryDeps {
  history: CallHistoryStore
  voicemails: VoicemailsStore
  callbacks: Pick<CallbacksStore, 'callbacksForCalls'>
  merge: (lineId: string) => void
  changed: (lineId: string) => void
  activePractice: () => string | null
  now: () => number
  warn: LogEvent
}

type PageOptions = { [Key in keyof Page]?: unknown }

const pageOf = ({ limit, offset, waitingSince }: PageOptions = {}): Page => ({
  limit: countOrNull(limit) ?? 50,
  offset: countOrNull(offset) ?? 0,
  waitingSince: countOrNull(waitingSince),
})

/** The row becomes the answer: copies of hundreds of wide rows take longer than reading them. */
function presentCall(row: StoredCall, callback: CallHistoryRow['callback']): CallHistoryRow {
  const deleted = row.recording_deleted === 1
  const steps = row.crisis_steps ? parseCrisisSteps(row.crisis_steps) : null
  return Object.assign(row, {
    recording_deleted: deleted,
    crisis_open: row.crisis_open === 1,
    outcome: deleted && row.outcome === 'voicemail' ? 'missed' : row.outcome,
    crisis_steps: steps?.length ? steps : null,
    screening: parseScreeningColumn(row.screening),
    ai_transfer: parseAiTransfer(row.ai_transfer) ?? null,
    callback,
  })
}

/** The call history on this computer. Nothing here talks to the service. */
export function createCallHistory({ history, voicemails, activePractice, now, warn, ...deps }: CallHistoryDeps) {
  function callbacksOf(rows: StoredCall[]) {
    try {
      return deps.callbacks.callbacksForCalls(rows.map((row) => row.id))
    } catch (error) {
      warn('call_callbacks_unreadable', { error: shortError(error) })
      return null
    }
  }

  function withCallbacks(rows: StoredCall[]): CallHistoryRow[] {
    const requests = callbacksOf(rows)
    return rows.map((row) => {
      const request = requests?.get(row.id)
      const callback = request ? { id: request.id, best_time: request.bestTime, done_at: request.doneAt } : null
      return presentCall(row, callback)
    })
  }

  function ofActivePractice<T>(list: (practiceId: string) => T[]): T[] {
    const practiceId = activePractice()
    return practiceId ? list(practiceId) : []
  }

  function saveLocalCall(row: LocalCallRow): void {
    history.addLocal(row)
    try {
      deps.merge(row.line_id)
    } catch (error) {
      warn('local_calls_merge_failed', { error: shortError(error) })
    }
    deps.changed(row.line_id)
  }

  /** Somebody else took the call. The service's row, which says who, comes when they have hung up. */
  function answeredElsewhere(lineId: string, serverCallId: string): void {
    if (history.removeUnanswered(lineId, serverCallId) > 0) deps.changed(lineId)
  }

  const since = (days: number | null | undefined) => (days ? now() - days * DAY_MS : 0)

  return {
    saveLocalCall,
    answeredElsewhere,
    listCalls: (lineId: string, page?: PageOptions) => withCallbacks(history.ofLine(lineId, pageOf(page))),
    listAllCalls: (page?: PageOptions) => withCallbacks(ofActivePractice((id) => history.ofPractice(id, pageOf(page)))),
    getCall(callId: string): CallHistoryRow | null {
      const row = history.get(callId)
      return row && (withCallbacks([row])[0] ?? null)
    },
    listVoicemails: (lineId: string, page?: PageOptions) => voicemails.ofLine(lineId, pageOf(page).limit),
    listAllVoicemails: (page?: PageOptions) => ofActivePractice((id) => voicemails.ofPractice(id, pageOf(page))),
    getVoicemail: voicemails.get,
    getVoicemailByCallId: voicemails.ofCall,
    markCallSeen: (callId: string) => history.markSeen(callId, now()),
    markVoicemailListened: (voicemailId: string) => voicemails.markListened(voicemailId, now()),
    getCallStats: (lineId: string, sinceDays?: number | null) => history.countByOutcome(lineId, since(sinceDays)),
    getLineSummary: (lineId: string, sinceDays?: number | null) => history.summary(lineId, since(sinceDays)),
  }
}
