import { setTimeout as wait } from 'node:timers/promises'

import { oneRun } from '#main/core/async/oneRun.ts'
import { createRetries } from '#main/core/async/retries.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { WAITING_DAYS } from '#shared/messages/waiting.ts'
import { DAY_MS, MINUTE_MS } from '#shared/time/day.ts'

import { messageIdOf, type TextDelivery } from './textDelivery.ts'
import type { OutgoingRow, ThreadsStore } from './threadsStore.ts'

const RETRY_BATCH = 5
const RETRY_PAUSE_MS = 500
const NO_LIMIT = -1
const OUTAGE_MS = 5000
/** By then, "Running ten minutes late" misleads. */
const LATE_MS = 30 * MINUTE_MS

export interface RetryTextsDeps {
  store: Pick<ThreadsStore, 'pending' | 'failed' | 'failedOne' | 'isOvertaken' | 'noteUnsent' | 'settle'>
  delivery: TextDelivery
  /** Rejects when nobody is signed in. */
  requireSession: () => Promise<{ practiceId: string }>
  epochGuard: () => () => boolean
  /** A text's status changed while no screen was waiting for the result. */
  changed: (lineId: string) => void
  /** A text went out without these files, and no screen was waiting for the result. */
  filesLeftOut: (to: string, files: string[]) => void
  /** Without anybody asking, a text went out long after it was written, or after newer ones. */
  sentLate: (practiceId: string, text: OutgoingRow, isCurrent: () => boolean) => Promise<void>
  /**
   * These texts never went out, though nobody was looking: they failed more than a day ago, or the service refused them when
   * Kivo tried again. Called once for each.
   */
  leftUnsent: (practiceId: string, texts: OutgoingRow[], isCurrent: () => boolean) => Promise<void>
  /** False when the line's feed can't be read. */
  readFeed: (lineId: string) => Promise<boolean>
  now: () => number
  info: LogEvent
  warn: LogEvent
}

export interface RetryOptions {
  /** This text alone. */
  messageId?: string | undefined
  /** An automatic retry: texts that failed more than a day ago are left alone. */
  unasked?: boolean | undefined
}

interface Retried {
  sent: number
  /** False when the service couldn't be reached. */
  reached: boolean
}

/** Sends what didn't go out, or may not have, once more. */
export function createRetryTexts({ store, delivery, requireSession, now, info, warn, ...deps }: RetryTextsDeps) {
  /** The texts that went out without anybody asking. */
  const sentUnasked = new Set<string>()

  /** Returns the number of texts that were sent. */
  async function retryFailed({ messageId, unasked = false }: RetryOptions = {}): Promise<number> {
    const one = messageId && retry(() => [store.failedOne(messageId) ?? []].flat())
    const { sent } = await (one || (unasked ? retryRecent() : retryAll()))
    return sent
  }

  const retryAll = oneRun(() => retry(() => store.failed(0, RETRY_BATCH)))
  const retryRecent = oneRun(() => retry(() => store.failed(now() - DAY_MS, RETRY_BATCH), true))
  /** In one go: by batches, a few that never go out would hold back all after them. */
  const retryAllRecent = oneRun(() => retry(() => store.failed(now() - DAY_MS, NO_LIMIT), true))

  async function retry(pick: () => OutgoingRow[], unasked = false): Promise<Retried> {
    const isCurrent = deps.epochGuard()
    const { practiceId } = await requireSession()
    const rows = pick()
    const readLines = unasked ? await readFeedsOf(rows) : null
    const refused: OutgoingRow[] = []
    let retried = 0
    let reached = true
    for (const [index, row] of rows.entries()) {
      if (!isCurrent()) break
      // It may have been cancelled while the others went out.
      if (!store.failedOne(row.id)) continue
      const result = await sendAgain(practiceId, row, isCurrent)
      if (result === 'unreached' || result === 'unknown') reached = false
      if (result === 'unreached' || result === 'stop') break
      if (result === 'sent') retried += 1
      if (result === 'refused' && unasked) refused.push(row)
      if (result === 'sent' && readLines?.has(row.line_id)) await tellIfLate(practiceId, row, isCurrent)
      if (result !== 'refused' && index < rows.length - 1) await wait(RETRY_PAUSE_MS)
    }
    await tellOfRefused(practiceId, refused, isCurrent)
    if (retried > 0) info('sms_retry_completed', { retried, total: rows.length })
    return { sent: retried, reached }
  }

  async function sendAgain(practiceId: string, row: OutgoingRow, isCurrent: () => boolean) {
    const text = await delivery.openText(practiceId, row).catch(() => null)
    if (!text || !isCurrent()) return 'failed'
    const { answer, status, unattached } = await delivery.deliver(text, false, isCurrent)
    if (isCurrent() && status !== 'failed') deps.changed(row.line_id)
    if (isCurrent() && answer.outcome === 'done' && unattached.length > 0) deps.filesLeftOut(text.to, unattached)
    if (answer.outcome === 'done') return 'sent'
    const msg_id = messageIdOf(row.id)
    if (status === 'rejected') {
      warn('sms_retry_refused', { msg_id, status: answer.status })
      return 'refused'
    }
    if (answer.status === 429) warn('sms_retry_rate_limited', { msg_id })
    // The cause of this failure would fail the others too.
    if (answer.outcome === 'notSent') return 'unreached'
    if (answer.outcome === 'unknown') return 'unknown'
    return answer.status === 401 ? 'stop' : 'failed'
  }

  /**
   * Runs when Kivo reaches the service again: people were told that failed texts go out then, and a text that was in
   * flight when the last run ended would otherwise stay "sending" for ever. Returns false when the service hasn't
   * decided about every text.
   */
  async function catchUp(): Promise<boolean> {
    const isCurrent = deps.epochGuard()
    const { practiceId } = await requireSession()
    const refused: OutgoingRow[] = []
    let reached = true
    for (const row of store.pending()) {
      if (!isCurrent()) return false
      if (delivery.isOnItsWay(row.id)) continue
      // A copy on the feed proves that the service has the text.
      const isRead = await deps.readFeed(row.line_id).catch(() => false)
      if (!isCurrent()) return false
      if (!store.pending().some(({ id }) => id === row.id)) continue
      if (row.send_at === null) store.settle(row.id, 'failed')
      else if (row.send_at > now()) {
        const result = await sendAgain(practiceId, row, isCurrent)
        if (result === 'unknown') reached = false
        if (result === 'refused') refused.push(row)
      } else if (isRead) {
        store.settle(row.id, 'rejected')
        refused.push(row)
      } else reached = false
      deps.changed(row.line_id)
    }
    await tellOfRefused(practiceId, refused, isCurrent)
    if (!isCurrent() || !(await retryAllRecent()).reached || !isCurrent()) return false
    await tellOfUnsent(practiceId, isCurrent)
    return reached
  }

  async function tellOfRefused(practiceId: string, texts: OutgoingRow[], isCurrent: () => boolean): Promise<void> {
    if (!isCurrent()) return
    // Two retries may both have been refused.
    const news = texts.filter(({ id }) => store.noteUnsent(id, now()))
    if (news.length > 0) await deps.leftUnsent(practiceId, news, isCurrent)
  }

  const isLate = (row: OutgoingRow) => now() - row.created_at > LATE_MS

  /**
   * A newer text makes it late, too: the client reads it as the answer to what they have written since, or after what a
   * colleague has answered meanwhile.
   */
  async function tellIfLate(practiceId: string, row: OutgoingRow, isCurrent: () => boolean): Promise<void> {
    // Two retries may both have asked for it.
    if (sentUnasked.has(row.id)) return
    sentUnasked.add(row.id)
    if (isCurrent() && (isLate(row) || store.isOvertaken(row.id))) await deps.sentLate(practiceId, row, isCurrent)
  }

  /**
   * Of some failed texts, only the answer got lost: their copy on the line's feed settles them, so that they don't go out
   * again, and nobody is told that they went out late, or never. Returns the lines whose feed could be read.
   */
  async function readFeedsOf(rows: OutgoingRow[]): Promise<Set<string>> {
    const read = new Set<string>()
    for (const lineId of new Set(rows.map((row) => row.line_id)))
      if (await deps.readFeed(lineId).catch(() => false)) read.add(lineId)
    return read
  }

  async function tellOfUnsent(practiceId: string, isCurrent: () => boolean): Promise<void> {
    const old = () =>
      store.failed(now() - WAITING_DAYS * DAY_MS, NO_LIMIT).filter((row) => row.created_at <= now() - DAY_MS)
    const readLines = await readFeedsOf(old())
    if (!isCurrent()) return
    const unsent = old().filter(({ id, line_id }) => readLines.has(line_id) && store.noteUnsent(id, now()))
    if (unsent.length > 0) await deps.leftUnsent(practiceId, unsent, isCurrent)
  }

  /** The signal socket survives many an outage, and without a reconnect nothing else would send the text. */
  const catchUpAfterOutage = createRetries(async () => {
    await wait(OUTAGE_MS, null, { ref: false })
    return catchUp()
  }, deps.epochGuard)

  return { retryFailed, catchUp, catchUpAfterOutage }
}
