import { setImmediate } from 'node:timers/promises'

import type { LogEvent } from '#main/core/logEvent.ts'

import { processorOf, runsOf, type FeedContext, type StillOpen } from './feedProcessors.ts'
import type { EnvelopePage, LineEnvelope } from './feedRecords.ts'
import type { OpenItem, OpenItemsStore } from './openItemsStore.ts'

const HANDLED_ELSEWHERE = ['secure_chat']
/** How often an item that its own key doesn't open is fetched, in case it was damaged on the way. */
const UNREADABLE_ATTEMPTS = 3
const RETRY_FIRST_MS = 1000
const RETRY_LAST_MS = 60_000

export interface PageIntakeDeps {
  lineId: string
  practiceId: string
  openItems: OpenItemsStore
  keyVersions: () => number[]
  /** Null when the page couldn't be fetched. */
  fetchPage: (cursor: string | null) => Promise<EnvelopePage | null>
  isCurrent: () => boolean
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** Hands the items of one pass to their processors, and keeps those that fail open for a later attempt. */
export function createPageIntake({ lineId, practiceId, openItems, isCurrent, info, warn, ...deps }: PageIntakeDeps) {
  const attempted = new Set<string>()

  /** `cursor` is the one with which the page was fetched. */
  async function takeIn(items: LineEnvelope[], cursor: string | null, mayAnnounce: boolean): Promise<void> {
    const ids = items.map((item) => item.envelope_id)
    const wasOpen = new Map(openItems.among(lineId, ids).map((item) => [item.envelope_id, item]))
    const announces = ({ envelope_id, backfilled }: LineEnvelope) =>
      !backfilled && (wasOpen.get(envelope_id)?.announce ?? Number(mayAnnounce)) === 1
    // Read before the items are: a key that arrives meanwhile makes them due at once.
    const held = deps.keyVersions()
    const older = cursor !== null
    const open: OpenItem[] = []

    for (const run of runsOf(older ? items : items.toReversed(), announces)) {
      // Yields, so that calls and screens aren't blocked.
      await setImmediate()
      if (!isCurrent()) return
      const announce = announces(run[0])
      const stillOpen = await processRun(run, { practiceId, announce, older, isCurrent })
      for (const { envelope_id, key_version } of run) {
        attempted.add(envelope_id)
        const why = stillOpen.get(envelope_id)
        if (why === undefined) continue
        const attempts = (wasOpen.get(envelope_id)?.attempts ?? 0) + 1
        const waits_for_key = why === 'unreadable' ? keyToWaitFor(key_version, held, attempts) : null
        const retryMs = Math.min(RETRY_FIRST_MS * 2 ** (attempts - 1), RETRY_LAST_MS)
        // A key that comes makes the item due at once.
        const look_at = waits_for_key === null ? deps.now() + (typeof why === 'number' ? why : retryMs) : null
        open.push({ envelope_id, cursor, waits_for_key, look_at, attempts, announce: announce ? 1 : 0 })
      }
    }

    const closed = [...wasOpen.keys()].filter((id) => !open.some((item) => item.envelope_id === id))
    if (isCurrent()) openItems.update(lineId, older ? open : open.toReversed(), closed)
  }

  async function processRun(run: [LineEnvelope, ...LineEnvelope[]], context: FeedContext): Promise<StillOpen> {
    const [{ type, envelope_id }] = run
    if (HANDLED_ELSEWHERE.includes(type)) return new Map()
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
      return new Map()
    }
    try {
      return await process(run, context)
    } catch (error) {
      warn('line_sync_process_failed', { envelope_id, type, error: String(error) })
      return new Map(run.map((item) => [item.envelope_id, 'failed']))
    }
  }

  /** Fetches the open items that this pass hasn't met. They stay open when a page can't be had. */
  async function retryOpenItems(): Promise<void> {
    const due = openItems.due(lineId, deps.keyVersions(), deps.now())
    const dueIds = new Set(due.map((item) => item.envelope_id))
    const isWanted = (id: string) => dueIds.has(id) && !attempted.has(id)

    for (const item of due) {
      let { cursor } = item
      while (isWanted(item.envelope_id)) {
        const page = await deps.fetchPage(cursor)
        if (!page) return
        const wanted = page.items.filter(({ envelope_id }) => isWanted(envelope_id))
        await takeIn(wanted, cursor, false)
        if (!isCurrent()) return
        if (page.next && page.next !== cursor) cursor = page.next
        else {
          giveUpSearch(due.filter((one) => one.cursor === item.cursor && isWanted(one.envelope_id)))
          break
        }
      }
    }
  }

  /** The feed ended without these. A cursor may have gone stale, so only a search from the top proves them gone. */
  function giveUpSearch(items: OpenItem[]): void {
    for (const { envelope_id } of items) attempted.add(envelope_id)
    const fromTop = items.filter((item) => item.cursor !== null).map((item) => ({ ...item, cursor: null }))
    const gone = items.filter((item) => item.cursor === null).map((item) => item.envelope_id)
    openItems.update(lineId, fromTop, gone)
  }

  return { takeIn, retryOpenItems }
}

function keyToWaitFor(named: number | null, held: number[], attempts: number): number | null {
  if (named !== null && !held.includes(named)) return named
  // It may name no version, or the wrong one: the next key is all that can still help.
  return attempts < UNREADABLE_ATTEMPTS ? null : Math.max(0, ...held) + 1
}
