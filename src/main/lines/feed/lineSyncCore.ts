import { isDeepStrictEqual } from 'node:util'

import { linePath } from '#main/core/api/paths.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { keepTrying } from '#main/core/async/keepTrying.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { FeedsState } from '#shared/lines/lines.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'
import { numberOrNull, recordOf } from '#shared/values/read.ts'

import { pageFromApi } from './feedRecords.ts'
import { stepsAt } from './feedSteps.ts'
import type { FeedStore } from './feedStore.ts'
import { readOlderPage, runLinePass, type LinePassDeps } from './linePass.ts'
import { createPageIntake } from './pageIntake.ts'

const BATCH_SIZE = 50
const PRACTICE_KEY_SYNC_MS = 120_000
/** How many older pages one pass reads to close a gap. The next follows at once, and takes in newer items first. */
const CATCH_UP_PAGES = 40
/** So long a pass for the history alone reads on, unless something new comes. */
const HISTORY_TURN_MS = 500
/** It waits at least this long, and twice as long as the last one took: calls go first. */
const HISTORY_PAUSE_MS = 1000
const RETRY_FIRST_MS = 1000
const RETRY_LAST_MS = 60_000
const LONGEST_TIMER_MS = 3_600_000
/** A shorter fault is over before anybody has read of it. */
const BEHIND_AFTER_MS = 5000
const FETCHED_AGAIN = { cursor: null, waits_for_key: null, look_at: null, attempts: 0, announce: 0 } as const

export interface LineSyncDeps {
  request: ApiRequest
  practiceId: () => Promise<string | null>
  store: FeedStore
  lineIds: () => string[]
  /** The versions of a line's key that this computer holds. */
  keyVersions: (lineId: string) => number[]
  /** This computer reads the line for the first time, or again after a sign-out. */
  noteFirstRead: (lineId: string) => void
  /** A pass that nobody waits for has ended, so nobody else tells the screens. */
  onBackgroundPass: (lineId: string) => void
  /** `state` has changed. */
  onState: () => void
  epochGuard: () => () => boolean
  now: () => number
  info: LogEvent
  warn: LogEvent
}

export interface SyncResult {
  ok: boolean
  /** Items read, whatever became of them. */
  count: number
}

interface PassResult extends SyncResult {
  /** When the line needs another pass, even if no signal asks for one. */
  again: 'now' | 'history' | 'later' | null
}

interface LineReader {
  isCurrent: () => boolean
  state: () => FeedsState
  pass: () => Promise<SyncResult>
}

/** Reads the feeds of the practice's lines and hands each item to the feature that stores it. */
export function createLineSync({ store, info, warn, ...deps }: LineSyncDeps) {
  let lastBeside = 0
  /** Lines that received more than a page since they were last read, and how far their newest page has been read. */
  const catchingUp = new Map<string, string>()
  const readers = new Map<string, LineReader>()
  const waitingForKey = new Map<string, () => boolean>()

  const newestKey = (lineId: string) => Math.max(0, ...deps.keyVersions(lineId))

  const bringKeys = oneMoreRun(async () => {
    for (const { failed, run } of stepsAt('before')) await attempt(run, warnOf(warn, failed))
  })

  /** A text may arrive before the key that it is sealed to, which a colleague's computer has only now made. */
  async function waitForKey(lineId: string, version: number, isCurrent: () => boolean): Promise<void> {
    if (waitingForKey.get(lineId)?.()) return
    waitingForKey.set(lineId, isCurrent)
    const came = await keepTrying(async () => {
      await bringKeys()
      return newestKey(lineId) >= version
    }, isCurrent)
    if (!came) return
    waitingForKey.delete(lineId)
    await syncInBackground(lineId)
  }

  /**
   * Something has come for the line, or has changed far down its feed. The line's first key may have been handed over since
   * this computer last looked.
   */
  async function syncWithNewKey(lineId: string, changedId: string | null = null): Promise<SyncResult> {
    if (changedId) store.openItems.lookNow(lineId, changedId)
    if (deps.keyVersions(lineId).length === 0) await bringKeys()
    return sync(lineId)
  }

  /** Of these lines, those whose newest items this computer can't open, even after it has looked for their keys. */
  async function withoutKey(lineIds: readonly string[]): Promise<string[]> {
    const isShut = (id: string) => deps.keyVersions(id).length === 0 || waitingForKey.get(id)?.() === true
    const before = lineIds.filter(isShut)
    if (before.length === 0) return []
    await bringKeys()
    const after = before.filter(isShut)
    for (const id of before) if (!after.includes(id)) void syncInBackground(id)
    return after
  }

  /** Unless the service names the line's newest key, there may be any. */
  async function currentKey(lineId: string): Promise<number> {
    const line = recordOf(dataOf(await deps.request(linePath(lineId))))
    return numberOrNull(line.key_version) ?? Infinity
  }

  /** For what comes beside the feed, and may not say which key it needs. False without any key of the line. */
  async function hasKeyFor(lineId: string, version?: number): Promise<boolean> {
    const held = newestKey(lineId)
    // Owners also hear of lines that they aren't on, and get no key of.
    if (held > 0 && (version ?? (await currentKey(lineId))) > held) await bringKeys()
    return held > 0
  }

  async function syncInBackground(lineId: string): Promise<void> {
    await attempt(
      async () => (await sync(lineId)).count > 0 && deps.onBackgroundPass(lineId),
      warnOf(warn, 'line_sync_all_error', { line_id: lineId }),
    )
  }

  /** A hundred texts at once are a hundred calls, and one or two passes. */
  function sync(lineId: string): Promise<SyncResult> {
    const running = readers.get(lineId)
    if (running?.isCurrent()) return running.pass()
    const reader = createReader(lineId)
    readers.set(lineId, reader)
    catchingUp.delete(lineId)
    return reader.pass()
  }

  /** Runs a line's passes one at a time, and retries with back-off while one leaves something undone. */
  function createReader(lineId: string): LineReader {
    const isCurrent = deps.epochGuard()
    let timer: NodeJS.Timeout | undefined
    let retryMs = RETRY_FIRST_MS
    /** When the first of the passes began that haven't read the line's newest items. */
    let unreadSince = Infinity
    let state: FeedsState = { isBehind: false, isCutOff: false, readsHistory: false }
    let isForHistory = false
    let isWanted = false

    function setState(next: FeedsState): void {
      const isSame = isDeepStrictEqual(next, state)
      state = next
      if (!isSame && isCurrent()) deps.onState()
    }

    function noteUnread(isUnread: boolean, began: number, isUnreached = false): void {
      unreadSince = isUnread ? Math.min(unreadSince, began) : Infinity
      const isBehind = performance.now() - unreadSince >= BEHIND_AFTER_MS
      setState({ ...state, isBehind, isCutOff: isBehind && isUnreached })
    }

    function schedule(again: PassResult['again'], tookMs = 0): void {
      const delays = { now: 0, history: Math.max(HISTORY_PAUSE_MS, 2 * tookMs), later: retryMs }
      const nextLook = again ? null : store.openItems.nextLook(lineId)
      const delay = again ? delays[again] : nextLook && Math.min(Math.max(nextLook - deps.now(), 0), LONGEST_TIMER_MS)
      const goOn = () => {
        if (!isCurrent()) return
        isForHistory = again === 'history'
        void syncInBackground(lineId)
      }
      if (delay !== null) timer = setTimeout(goOn, delay).unref()
      retryMs = again === 'later' ? Math.min(retryMs * 2, RETRY_LAST_MS) : RETRY_FIRST_MS
    }

    const run = oneMoreRun(async () => {
      clearTimeout(timer)
      const began = performance.now()
      const readsOn = isForHistory
      isForHistory = isWanted = false
      const hasTime = () => readsOn && !isWanted && performance.now() - began < HISTORY_TURN_MS
      let isUnread = false
      let isUnreached = false
      const newestUnread = (status: number) => {
        isUnread = true
        isUnreached = status === 0
      }
      if (store.cursor(lineId) === undefined) setState({ ...state, readsHistory: true })
      const { again, ...result } = await readLine(lineId, isCurrent, hasTime, newestUnread).catch((error: unknown) => {
        noteUnread(true, began)
        schedule('later')
        throw error
      })
      setState({ ...state, readsHistory: again !== null && store.fetchesHistory(lineId) })
      noteUnread(isUnread, began, isUnreached)
      schedule(again, performance.now() - began)
      return result
    })
    const pass = () => {
      isWanted = true
      return run()
    }
    return { isCurrent, state: () => state, pass }
  }

  /** For an item whose stored copy turned out to be damaged. */
  function fetchAgain(lineId: string, envelope_id: string): void {
    store.openItems.update(lineId, [{ ...FETCHED_AGAIN, envelope_id }], [])
    void syncInBackground(lineId)
  }

  async function readLine(
    lineId: string,
    isCurrent: () => boolean,
    hasTime: () => boolean,
    newestUnread: (status: number) => void,
  ): Promise<PassResult> {
    const practiceId = await deps.practiceId()
    if (!practiceId) return { ok: false, count: 0, again: null }
    const keyVersions = () => deps.keyVersions(lineId)
    if (keyVersions().length === 0) {
      warn('line_sync_no_keypair', { line_id: lineId })
      return { ok: false, count: 0, again: null }
    }

    let isRefused = false
    let isGone = false
    async function fetchPage(cursor: string | null) {
      const query = new URLSearchParams({ limit: String(BATCH_SIZE), ...(cursor ? { cursor } : {}) })
      const answer = await deps.request(linePath(lineId, `/envelopes?${query.toString()}`))
      const body = dataOf(answer)
      if (!isCurrent()) return null
      if (!body) {
        warn('line_sync_fetch_failed', { line_id: lineId, status: answer.status })
        isRefused = answer.outcome === 'refused'
        isGone = answer.status === 404
        if (cursor === null && !isRefused) newestUnread(answer.status)
        return null
      }
      const page = pageFromApi(body, lineId, deps.now())
      const needed = Math.max(...page.items.map((item) => item.key_version ?? 0))
      if (needed > newestKey(lineId)) void waitForKey(lineId, needed, isCurrent)
      return page
    }

    const { openItems } = store
    if (store.cursor(lineId) === undefined) {
      store.setFetchesHistory(lineId, true)
      deps.noteFirstRead(lineId)
    }
    const fetchesHistory = store.fetchesHistory(lineId)
    const intake = createPageIntake({
      lineId,
      practiceId,
      openItems,
      keyVersions,
      fetchPage,
      isCurrent,
      now: deps.now,
      info,
      warn,
    })
    const readUpTo = store.newest(lineId)
    let newest = catchingUp.get(lineId) ?? readUpTo
    const reading: LinePassDeps = {
      cursor: store.cursor(lineId),
      fetchPage,
      process: async (items, { cursor, firstPass }) => {
        await intake.takeIn(items, cursor, cursor === null && !firstPass)
        if (!isCurrent()) return false
        const reaches = (id: string | null) => id === null || items.some((item) => item.envelope_id === id)
        if (cursor !== null) return reaches(readUpTo)
        const joins = reaches(newest)
        newest = items[0]?.envelope_id ?? newest ?? ''
        return joins
      },
      saveCursor: (cursor) => {
        if (isCurrent()) store.saveCursor(lineId, cursor, deps.now())
      },
      staleCursor: () => info('line_sync_stale_cursor_cleared', { line_id: lineId }),
    }

    let { ok, count, gap } = await runLinePass(reading)
    const behind = gap === 'opens' || catchingUp.has(lineId)
    for (let pages = 0; behind && gap && pages < CATCH_UP_PAGES; pages += 1) {
      const older = await readOlderPage(reading, store.cursor(lineId) ?? '')
      ;({ ok, gap } = older)
      count += older.count
    }
    while (ok && !behind && fetchesHistory && hasTime()) {
      const cursor = store.cursor(lineId)
      if (!cursor) break
      const older = await readOlderPage(reading, cursor)
      ok = older.ok
      count += older.count
    }
    if (!isCurrent()) return { ok: false, count, again: null }
    if (behind && (gap || !ok)) catchingUp.set(lineId, newest ?? '')
    else catchingUp.delete(lineId)
    // This computer keeps a line that was removed or moved away, but nothing more comes for it.
    if (isGone) return { ok: true, count, again: null }
    if (!ok) return { ok, count, again: isRefused ? null : 'later' }
    if (!catchingUp.has(lineId) && newest !== null && newest !== readUpTo) store.saveNewest(lineId, newest)
    await intake.retryOpenItems()
    if (!isCurrent()) return { ok: false, count, again: null }
    for (const { failed, run } of stepsAt('after'))
      await attempt(() => run(lineId), warnOf(warn, failed, { line_id: lineId }))
    if (catchingUp.has(lineId)) return { ok, count, again: 'now' }
    const isHistoryHere = store.cursor(lineId) === null
    if (fetchesHistory && isHistoryHere) store.setFetchesHistory(lineId, false)
    if (openItems.due(lineId, keyVersions(), deps.now()).length > 0) return { ok, count, again: 'later' }
    // Without these passes, a new computer would lack most of a busy line's history for days.
    return { ok, count, again: fetchesHistory && !isHistoryHere ? 'history' : null }
  }

  /** Resolves with whether every line could be read. Those without a key don't count: `withoutKey` tells of them. */
  async function syncAll(): Promise<boolean> {
    const isCurrent = deps.epochGuard()
    await bringKeys()
    if (deps.now() - lastBeside > PRACTICE_KEY_SYNC_MS) {
      lastBeside = deps.now()
      for (const { failed, run } of stepsAt('beside')) void attempt(run, warnOf(warn, failed))
    }
    let allRead = true
    for (const lineId of deps.lineIds()) {
      if (!isCurrent()) return false
      const result = await sync(lineId).catch(warnOf(warn, 'line_sync_all_error', { line_id: lineId }))
      if (!result || (!result.ok && deps.keyVersions(lineId).length > 0)) allRead = false
    }
    if (isCurrent()) for (const { failed, run } of stepsAt('last')) void attempt(run, warnOf(warn, failed))
    return allRead
  }

  function state(): FeedsState {
    const stateOf = (lineId: string) => {
      const reader = readers.get(lineId)
      return reader?.isCurrent() ? reader.state() : []
    }
    const states = deps.lineIds().flatMap(stateOf)
    // Lines without a key are never asked for.
    const asked = deps.lineIds().filter((lineId) => deps.keyVersions(lineId).length > 0)
    const answers = asked.flatMap(stateOf)
    return {
      isBehind: states.some(({ isBehind }) => isBehind),
      isCutOff: answers.length > 0 && answers.every(({ isCutOff }) => isCutOff),
      readsHistory: states.some(({ readsHistory }) => readsHistory),
    }
  }

  return { sync: syncWithNewKey, syncAll, state, withoutKey, hasKeyFor, fetchAgain }
}
