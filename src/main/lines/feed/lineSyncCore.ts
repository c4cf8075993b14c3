import { setImmediate } from 'node:timers/promises'

import { linePath } from '#main/core/api/lineAnswers.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { keepTrying } from '#main/core/async/keepTrying.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { dataOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import { oneMoreRun } from '#shared/oneMoreRun.ts'

import { processorOf, runsOf, type FeedContext } from './feedProcessors.ts'
import { pageFromApi, type LineEnvelope } from './feedRecords.ts'
import { stepsAt } from './feedSteps.ts'
import type { FeedStore } from './feedStore.ts'
import { readOlderPage, runLinePass, type LinePassDeps } from './linePass.ts'

const BATCH_SIZE = 50
const PRACTICE_KEY_SYNC_MS = 120_000
/** How many older pages a look may read to close a gap. The next look goes on where it stops. */
const CATCH_UP_PAGES = 40
const HANDLED_ELSEWHERE = ['secure_chat']

export interface LineSyncDeps {
  request: ApiRequest
  practiceId: () => Promise<string | null>
  store: FeedStore
  lineIds: () => string[]
  /** The newest version of a line's key that this computer holds; null without any. */
  keyVersion: (lineId: string) => number | null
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

/** Reads the feeds of the practice's lines and hands each item to the feature that stores it. */
export function createLineSync({ store, info, warn, ...deps }: LineSyncDeps) {
  let lastBeside = 0
  /** Lines that received more than a page since they were last read, and how far their newest page has been read. */
  const catchingUp = new Map<string, string>()
  const looks = new Map<string, { isCurrent: () => boolean; look: () => Promise<SyncResult> }>()
  const waitingForKey = new Map<string, () => boolean>()

  const bringKeys = oneMoreRun(async () => {
    for (const { failed, run } of stepsAt('before')) await attempt(run, warnOf(warn, failed))
  })

  /** A text may arrive before the key that it is sealed to, which a colleague's computer has only now made. */
  async function waitForKey(lineId: string, version: number, isCurrent: () => boolean): Promise<void> {
    if (waitingForKey.get(lineId)?.()) return
    waitingForKey.set(lineId, isCurrent)
    const came = await keepTrying(async () => {
      await bringKeys()
      return (deps.keyVersion(lineId) ?? 0) >= version
    }, isCurrent)
    if (!came) return
    waitingForKey.delete(lineId)
    await attempt(() => sync(lineId), warnOf(warn, 'line_sync_all_error', { line_id: lineId }))
  }

  async function processRun(run: [LineEnvelope, ...LineEnvelope[]], context: FeedContext): Promise<void> {
    const [{ type, envelope_id }] = run
    if (HANDLED_ELSEWHERE.includes(type)) return
    for (const item of run)
      info('line_sync_processing', {
        type,
        envelope_id: item.envelope_id,
        has_ciphertext: item.ciphertext_b64 !== null,
        has_audio: item.audio_b64 !== null,
      })
    const process = processorOf(type)
    if (!process) {
      info('line_sync_unknown_type', { type, envelope_id })
      return
    }
    try {
      await process(run, context)
    } catch (error) {
      warn('line_sync_process_failed', { envelope_id, type, error: String(error) })
    }
  }

  /** A hundred texts at once are a hundred calls, and one or two looks. */
  function sync(lineId: string): Promise<SyncResult> {
    const running = looks.get(lineId)
    if (running?.isCurrent()) return running.look()
    const isCurrent = deps.epochGuard()
    const look = oneMoreRun(() => readLine(lineId, isCurrent))
    looks.set(lineId, { isCurrent, look })
    catchingUp.delete(lineId)
    return look()
  }

  async function readLine(lineId: string, isCurrent: () => boolean): Promise<SyncResult> {
    const practiceId = await deps.practiceId()
    if (!practiceId) return { ok: false, count: 0 }
    if (deps.keyVersion(lineId) === null) {
      warn('line_sync_no_keypair', { line_id: lineId })
      return { ok: false, count: 0 }
    }

    async function fetchPage(cursor: string | null) {
      const query = new URLSearchParams({ limit: String(BATCH_SIZE), ...(cursor ? { cursor } : {}) })
      const answer = await deps.request(linePath(lineId, `/envelopes?${query.toString()}`))
      const body = dataOf(answer)
      if (!isCurrent()) return null
      if (!body) {
        warn('line_sync_fetch_failed', { line_id: lineId, status: answer.status })
        return null
      }
      const page = pageFromApi(body, lineId, deps.now())
      const newestKey = Math.max(...page.items.map((item) => item.key_version ?? 0))
      if (newestKey > (deps.keyVersion(lineId) ?? 0)) void waitForKey(lineId, newestKey, isCurrent)
      return page
    }

    const readUpTo = store.newest(lineId)
    let newest = catchingUp.get(lineId) ?? readUpTo
    const reading: LinePassDeps = {
      cursor: store.cursor(lineId),
      fetchPage,
      process: async (items, { fromTop, firstPass }) => {
        for (const run of runsOf(items)) {
          // Calls and screens are answered in between.
          await setImmediate()
          if (!isCurrent()) return false
          await processRun(run, { practiceId, announce: fromTop && !firstPass && !run[0].backfilled, isCurrent })
        }
        const reaches = (id: string | null) => id === null || items.some((item) => item.envelope_id === id)
        if (!fromTop) return reaches(readUpTo)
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
    if (behind && (gap || !ok)) catchingUp.set(lineId, newest ?? '')
    else catchingUp.delete(lineId)
    if (!ok || !isCurrent()) return { ok: false, count }
    if (!catchingUp.has(lineId) && newest !== null && newest !== readUpTo) store.saveNewest(lineId, newest)
    for (const { failed, run } of stepsAt('after'))
      await attempt(() => run(lineId), warnOf(warn, failed, { line_id: lineId }))
    return { ok: true, count }
  }

  async function syncAll(): Promise<void> {
    const isCurrent = deps.epochGuard()
    await bringKeys()
    if (deps.now() - lastBeside > PRACTICE_KEY_SYNC_MS) {
      lastBeside = deps.now()
      for (const { failed, run } of stepsAt('beside')) void attempt(run, warnOf(warn, failed))
    }
    for (const lineId of deps.lineIds())
      if (isCurrent()) await attempt(() => sync(lineId), warnOf(warn, 'line_sync_all_error', { line_id: lineId }))
  }

  return { sync, syncAll }
}
