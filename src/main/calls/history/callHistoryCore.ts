/*
 * Reads the stored calls and voicemails and works out which callers still wait. Rows come from the
 * stores and pass through `present` of the standings, which are fetched anew for each read, before
 * `waits` is looked at. A list joins a page of the newest calls with older ones that wait. Local
 * calls take the other way: they are stored, merged and then announced through `changed`.
 */
import type { CallsStore } from '#main/calls/feed/callsStore.ts'
import type { Standings } from '#main/calls/waiting/standingsCore.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import type { CallHistoryRow, LineCallSummary } from '#shared/calls/callHistory.ts'
import { isStillOpen, waitsSince } from '#shared/messages/waiting.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { countOrNull } from '#shared/values/read.ts'

import type { CallHistoryStore, LocalCallRow, Page } from './callHistoryStore.ts'
import type { VoicemailsStore } from './voicemailsStore.ts'

export interface CallHistoryDeps {
  calls: Pick<CallsStore, 'get'>
  history: CallHistoryStore
  voicemails: VoicemailsStore
  standings: () => Promise<Standings>
  merge: (lineId: string) => void
  changed: (lineId: string) => void
  activePractice: () => string | null
  now: () => number
  warn: LogEvent
}

/**
 * The values are unknown because pageOf narrows them. The flags are tested where they are used.
 */
interface PageOptions {
  limit?: unknown
  offset?: unknown
  /** Adds the older calls whose callers still wait. Crises are always added. */
  withWaiting?: unknown
  /** Adds those, too, that are "Still open". */
  withOpen?: unknown
}

/**
 * The fallback applies to null alone, so a limit of 0 stays 0 and doesn't become 50.
 */
const pageOf = ({ limit, offset }: PageOptions = {}): Page => ({
  limit: countOrNull(limit) ?? 50,
  offset: countOrNull(offset) ?? 0,
})

/** The call history on this computer. Nothing here talks to the service. */
export function createCallHistory({ history, voicemails, activePractice, now, warn, ...deps }: CallHistoryDeps) {
  // No call is later than Infinity, so with "crises" the span for other calls is empty.
  const spans = (wishes: 'all' | 'crises') => ({
    crisesSince: waitsSince('crisis', now()),
    othersSince: wishes === 'all' ? waitsSince('voicemail', now()) : Infinity,
  })

  // Reads one page, then adds older calls that wait. Added calls come on top of the limit: with a
  // limit of 1, the result can hold five.
  async function list(scope: ReturnType<CallHistoryStore['ofLine']>, asked?: PageOptions): Promise<CallHistoryRow[]> {
    const { present } = await deps.standings()
    const page = pageOf(asked)
    const newest = present(scope.newestFirst(page))
    const oldest = newest.at(-1)
    // Later pages get no additions, since the first page had them already. A page that isn't full
    // has nothing older behind it, and an empty one has no time to start from.
    if (page.offset > 0 || newest.length < page.limit || !oldest) return newest
    const older = present(scope.mayWait(oldest.created_at, spans(asked?.withWaiting === true ? 'all' : 'crises')))
    const listed = new Map(newest.map((call) => [call.id, call]))
    // mayWait gives candidates. Whether a call really waits shows after `present`, for example
    // when the same caller was answered later. The Map keeps the order and prevents a call from
    // being listed twice.
    for (const call of older)
      if (
        (call.waits || call.callback?.waits || (asked?.withOpen && isStillOpen(call.ended_by))) &&
        !listed.has(call.id)
      )
        listed.set(call.id, call)
    return [...listed.values()]
  }

  // Infinity as the upper bound leaves out the page, so calls of any age within the spans are
  // looked at.
  async function waitingOn(lineId: string, wishes: 'all' | 'crises' = 'all'): Promise<CallHistoryRow[]> {
    const { present } = await deps.standings()
    return present(history.ofLine(lineId).mayWait(Infinity, spans(wishes))).filter(({ waits }) => waits)
  }

  /** When the oldest call on a line came whose caller still waits. */
  async function oldestWaiting(lineId: string, wishes: 'all' | 'crises'): Promise<number | null> {
    const calls = await waitingOn(lineId, wishes)
    // Math.min of nothing is Infinity, which would pass for a time, so an empty list gives null.
    return calls.length > 0 ? Math.min(...calls.map(({ created_at }) => created_at)) : null
  }

  function saveLocalCall(row: LocalCallRow): void {
    // The row is stored first. A merge that throws is logged, and the change is still announced,
    // because the call itself is saved.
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
    // Nothing is announced when no unanswered row was removed, as when the call was answered here.
    if (history.removeUnanswered(lineId, serverCallId) > 0) deps.changed(lineId)
  }

  // Null, undefined and 0 all mean no limit and give 0, the start of the epoch. With 7, the count
  // starts seven days before now.
  const since = (days: number | null | undefined) => (days ? now() - days * DAY_MS : 0)

  return {
    saveLocalCall,
    answeredElsewhere,
    listCalls: (lineId: string, asked?: PageOptions) => list(history.ofLine(lineId), asked),
    async listAllCalls(asked?: PageOptions): Promise<CallHistoryRow[]> {
      const practiceId = activePractice()
      return practiceId ? list(history.ofPractice(practiceId), asked) : []
    },
    listCallsWith: (phones: readonly string[], asked?: PageOptions) => list(history.withNumbers(phones), asked),
    latestCalls: history.latest,
    // Takes no page, so an open crisis can't be hidden by a limit.
    async openCrises(): Promise<CallHistoryRow[]> {
      const practiceId = activePractice()
      if (!practiceId) return []
      const { present } = await deps.standings()
      const crises = history.ofPractice(practiceId).mayWait(Infinity, spans('crises'))
      return present(crises).filter(({ waits }) => waits)
    },
    async getCall(callId: string): Promise<CallHistoryRow | null> {
      const row = deps.calls.get(callId)
      return row && ((await deps.standings()).present([row])[0] ?? null)
    },
    oldestWaiting,
    listVoicemails: (lineId: string, asked?: PageOptions) => voicemails.ofLine(lineId, pageOf(asked).limit),
    listAllVoicemails(asked?: PageOptions) {
      const practiceId = activePractice()
      // Null asks for the newest voicemails alone. A time also admits the older ones that wait
      // since then.
      const waitingSince = asked?.withWaiting ? waitsSince('voicemail', now()) : null
      return practiceId ? voicemails.ofPractice(practiceId, pageOf(asked).limit, waitingSince) : []
    },
    listVoicemailsWith: (phones: readonly string[], asked?: PageOptions) =>
      voicemails.withNumbers(phones, pageOf(asked).limit),
    getVoicemail: voicemails.get,
    getVoicemailByCallId: voicemails.ofCall,
    markVoicemailListened: (voicemailId: string) => voicemails.markListened(voicemailId, now()),
    getCallStats: (lineId: string, sinceDays?: number | null) => history.countByOutcome(lineId, since(sinceDays)),
    // `sinceDays` narrows the counts from the store, while waiting voicemails are counted whatever
    // their age in days. Missed calls and crises wait too but are not counted here.
    async getLineSummary(lineId: string, sinceDays?: number | null): Promise<LineCallSummary> {
      const voicemails = (await waitingOn(lineId)).filter(({ waits }) => waits === 'voicemail')
      return { ...history.summary(lineId, since(sinceDays)), unlistened_voicemails: voicemails.length }
    },
  }
}
