/*
 * Walks the service's inbox page by page, hands envelopes that aren't known yet to the intake in
 * batches, and saves how far it got, which decides whether the next pass is short, full or
 * resumed. Envelopes that failed go through the same intake again from their saved ciphertext,
 * while submission statuses come from a separate feed with a position of its own. When a pass or
 * retry has taken something in, saved statuses are applied before the change is announced. The
 * link, reachability and last sync time are shared in memory and read through getters.
 */
import { dataOf } from '#main/core/signedInRequest.ts'
import { readStatusPage } from '#shared/forms/formsSubmissionStatus.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { errorCodeIn, isRecordObject, listOf, textOrNull } from '#shared/values/read.ts'

import { createEnvelopeIntake } from './envelopeIntakeCore.ts'
import type { WithFormWords } from './formWordsCore.ts'
import { openJson, type InboxDeps, type InboxRun } from './inboxContext.ts'
import { envelopeFromApi, type InboxEnvelope } from './submissionRecords.ts'

const PAGE_SIZE = 50
/**
 * At 50 envelopes a page, one pass asks for at most 5,000 and leaves the rest to a later one.
 */
const MAX_PAGES = 100
/** Envelopes stored in one transaction, since each commit waits for the disk. */
const BATCH_SIZE = 4 * PAGE_SIZE
const FULL_PASS_MS = 6 * HOUR_MS
const STATUS_PAGES = 20

/** Reads the service's inbox, which lists envelopes newest first and keeps the acknowledged ones. */
export function createInboxSync(deps: InboxDeps, withFormWords: WithFormWords, damaged: Set<string>) {
  const { request, keys, syncStore, submissions, now, info, warn } = deps
  const takeIn = createEnvelopeIntake(deps, withFormWords, damaged)
  let notLinked = false
  let unreachable = false
  let lastSyncedAt: number | null = null

  async function fetchPage(run: InboxRun, cursor: string | null) {
    const answer = await request(
      `/envelopes/inbox?limit=${PAGE_SIZE}${cursor ? `&cursor=${encodeURIComponent(cursor)}` : ''}`,
    )
    run.check()
    // Other failed answers leave this flag as it was; only a readable page or a reset clears it.
    if (answer.status === 403 && errorCodeIn(answer.data) === 'DEVICE_NOT_LINKED') notLinked = true
    const page = dataOf(answer)
    if (!isRecordObject(page)) return null
    notLinked = false
    // `older` goes by the raw items, not by the envelopes that could be read: a page of nothing
    // but unreadable entries still leads on, while an empty one ends the walk even if it claims
    // that there is more.
    const items = listOf(page.items)
    return {
      envelopes: items.flatMap((item) => envelopeFromApi(item) ?? []),
      older: page.has_more === true && items.length > 0 ? textOrNull(page.next_cursor) : null,
    }
  }

  /**
   * A short pass stops at the first page with a known envelope; a full one goes on to the oldest, or to the page limit.
   * False when another has to follow soon.
   */
  async function runSyncPass(run: InboxRun): Promise<boolean> {
    const { practiceId } = run
    const before = syncStore.state(practiceId)
    const isFull =
      before.needs_full_pass === 1 ||
      before.resume_cursor !== null ||
      now() - (before.last_full_pass_at ?? -Infinity) > FULL_PASS_MS
    // Merged into the saved state, this leaves last_full_pass_at alone but drops the resume
    // cursor, so the next pass walks down from the newest page without jumping over a gap.
    const unfinished = { needs_full_pass: 1, resume_cursor: null }
    const total = { stored: 0, failed: 0, notStored: 0, pages: 0 }
    let batch: InboxEnvelope[] = []

    let storing = Promise.resolve()
    /** Returns once the batch before is stored: meanwhile, other threads open this one. */
    async function storeBatch(): Promise<void> {
      const envelopes = batch
      batch = []
      const open = keys.openAll(envelopes)
      // Batches are stored one at a time and in order, with at most one more being opened
      // meanwhile. If the earlier batch failed, its error surfaces here and ends the pass.
      await storing
      storing = takeIn(run, envelopes, open).then(({ stored, failed }) => {
        total.stored += stored
        total.failed += failed
        // What the intake neither stored nor counted as failed: of 200 envelopes with 190 stored
        // and 4 failed, 6 remain. Even one makes the whole pass unfinished.
        total.notStored += envelopes.length - stored - failed
      })
      // Whoever waits for it hears of a failure, unless the walk has ended with one of its own.
      storing.catch(() => {})
    }

    async function walk(): Promise<'complete' | 'stopped' | 'failed' | { resumeAt: string }> {
      let cursor: string | null = null
      let resumeAt = before.resume_cursor
      for (;;) {
        const page = await fetchPage(run, cursor)
        if (!page) {
          info('forms_inbox_fetch_failed', { pages: total.pages })
          return 'failed'
        }
        total.pages += 1
        submissions.noteFirstRead(run, now())
        const known = syncStore.knownAmong(page.envelopes.map(({ envelope_id }) => envelope_id))
        const fresh = page.envelopes.filter(({ envelope_id: id }) => !known.has(id) || damaged.has(id))
        // Damaged envelopes are fetched again and don't count as met. With 47 new, 1 damaged and 2
        // known on a page of 50, 48 are fresh and the 2 make this true.
        const metKnown = fresh.length < page.envelopes.length
        batch.push(...fresh)
        // If Kivo quits before the next page, a later short pass would stop at this one and miss what is older.
        if (total.pages === 1 && page.older && !metKnown) syncStore.saveState(practiceId, unfinished)
        if (batch.length >= BATCH_SIZE) await storeBatch()
        if (!page.older) return 'complete'
        if (metKnown && !isFull) return 'stopped'
        cursor = page.older
        // A resumed pass first reads what has arrived since. At the first known envelope it jumps
        // to where the page limit stopped the earlier pass, skipping the pages read then. Clearing
        // resumeAt makes it jump only once.
        if (metKnown && resumeAt) [cursor, resumeAt] = [resumeAt, null]
        if (total.pages < MAX_PAGES) continue
        info('forms_inbox_page_limit', { pages: total.pages })
        return { resumeAt: cursor }
      }
    }

    const end = await walk()
    // Stores the last, partly filled batch. The totals are complete only after the await that
    // follows, so nothing below may move above it.
    await storeBatch()
    await storing
    const { stored, failed, notStored, pages } = total
    unreachable = end === 'failed'
    // Without even the first page, as while offline, nothing was read and no gap was left.
    if (pages === 0) return notLinked
    if (notStored > 0) info('forms_inbox_store_failed', { count: notStored, pages })
    const settled = { needs_full_pass: 0, resume_cursor: null }
    const resumeAt = typeof end === 'string' ? null : end.resumeAt
    const full = { ...settled, last_full_pass_at: now(), resume_cursor: resumeAt }
    lastSyncedAt = now()
    // Reaching the end or the page limit counts as a full pass and renews its time; a short pass
    // that stopped early keeps the old time. One envelope that wasn't stored outweighs both, and
    // then the resume cursor is given up as well.
    const state = end === 'failed' || notStored > 0 ? unfinished : end === 'stopped' ? settled : full
    syncStore.saveState(practiceId, { ...state, last_synced_at: lastSyncedAt })
    const isDone = end !== 'failed' && notStored === 0 && resumeAt === null
    if (stored + failed === 0) return isDone
    info('forms_inbox_synced', { stored, failed, pages, complete: end === 'complete' && notStored === 0 })
    // The status feed may have told of these submissions before they were stored here.
    submissions.applyServerStatuses(practiceId, now())
    deps.changed()
    return isDone
  }

  /** Passes count failed envelopes as known, so this is their only way back. */
  async function retryFailures(run: InboxRun): Promise<{ opened: number; still: number }> {
    const failures = syncStore.failures(run.practiceId)
    const envelopes = await Promise.all(
      failures.map(async ({ envelope_id, ciphertext_b64, key_version, received_at, meta_enc }) => ({
        envelope_id,
        ciphertext_b64,
        key_version,
        created_at: received_at,
        meta: await openJson(deps, run.practiceId, meta_enc),
      })),
    )
    const { stored: opened } = await takeIn(run, envelopes)
    // With 5 failures of which 2 now open, this gives 2 opened and 3 still failing.
    const result = { opened, still: failures.length - opened }
    if (opened === 0) return result
    info('forms_inbox_failures_opened', result)
    submissions.applyServerStatuses(run.practiceId, now())
    deps.changed()
    return result
  }

  async function runStatusSync({ practiceId, check }: InboxRun): Promise<void> {
    let since = syncStore.state(practiceId).status_since
    let received = 0
    for (let requests = 0; requests < STATUS_PAGES; requests++) {
      const answer = await request(`/forms/submission-status${since ? `?since=${encodeURIComponent(since)}` : ''}`)
      check()
      if (answer.status === 404 || answer.status === 403) return
      if (since && answer.status === 400 && errorCodeIn(answer.data) === 'INVALID_SINCE') {
        // The service refused the saved position, so the feed is read from its start. With `since`
        // empty this branch can't be taken again straight away, and the repeat uses up one of the
        // 20 requests.
        since = null
        syncStore.saveState(practiceId, { status_since: null })
        continue
      }
      if (answer.outcome !== 'done') warn('forms_submission_status_failed', { status: answer.status })
      const page = readStatusPage(dataOf(answer))
      // Leaves the loop rather than the method, so that pages saved before the failure are still
      // applied.
      if (!page) break
      syncStore.saveStatusPage(practiceId, page.items, page.nextSince, now())
      received += page.items.length
      // An unchanged position would only fetch the same page again.
      if (!page.hasMore || page.nextSince === since) break
      since = page.nextSince
    }
    const changed = submissions.applyServerStatuses(practiceId, now())
    if (received + changed === 0) return
    info('forms_submission_status_synced', { received, changed })
    deps.changed()
  }

  return {
    runSyncPass,
    retryFailures,
    runStatusSync,
    isNotLinked: () => notLinked,
    isUnreachable: () => unreachable,
    lastSyncedAt: () => lastSyncedAt,
    // Clears only what is in memory; the saved sync state stays.
    reset: () => {
      notLinked = false
      unreachable = false
      lastSyncedAt = null
    },
  }
}
