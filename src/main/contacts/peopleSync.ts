import { setImmediate as nextTurn } from 'node:timers/promises'

import { hasAnswered } from '#main/core/signedInRequest.ts'
import { listOf, recordOf } from '#shared/values/read.ts'

import {
  sealedPersonFromApi,
  type PeopleRecords,
  type PeopleStoreDeps,
  type SealedPersonRecord,
} from './peopleRecords.ts'

const PAGE_SIZE = 200
/** Contacts that are stored in one go. */
const BATCH_SIZE = 20
const PAGES_MAX = 50
/** Raised when contacts must be read again from the start, since this version reads more of them. */
const PARSER_VERSION = 2
const PARSER_RESCANNING = 1

export interface PeopleSyncResult {
  /** Records that were read. */
  count: number
  /** False when the service gave no answer, or this computer couldn't store it. */
  isDone: boolean
}

/** Reads what changed since the last time, page by page. */
export function createPeopleSync(
  { request, keys, needsKey, storage, info, changed }: PeopleStoreDeps,
  records: PeopleRecords,
) {
  /**
   * A newer key is on its way from a colleague's computer, so the sync stops at this record. An older key may never
   * come, and must not block the records after it.
   */
  const waitsForKey = ({ deleted, ciphertext_b64, key_version }: SealedPersonRecord) =>
    !deleted && ciphertext_b64 !== null && !keys.hasVersion(key_version)

  async function start(): Promise<string | null> {
    const skipped = await storage.getSkipped()
    if (!skipped?.versions.some(keys.hasVersion)) return storage.getCursor()
    await storage.setCursor(skipped.from)
    await storage.setSkipped(null)
    return skipped.from
  }

  async function skip(from: string | null, version: number): Promise<void> {
    const known = await storage.getSkipped()
    if (known?.versions.includes(version)) return
    await storage.setSkipped({ from: known ? known.from : from, versions: [...(known?.versions ?? []), version] })
  }

  async function pass(): Promise<PeopleSyncResult> {
    // Once the keys are there, they start a pass of their own.
    if (!keys.ready()) return { count: 0, isDone: true }
    await records.load()
    const parser = await storage.getParserVersion()
    if (parser === null) {
      await storage.setCursor(null)
      await storage.setParserVersion(PARSER_RESCANNING)
    }
    let cursor = await start()
    let count = 0
    let isDone = true
    const newest = keys.status().keyVersion ?? 0

    for (let page = 0; page < PAGES_MAX; page += 1) {
      const query = new URLSearchParams({ limit: String(PAGE_SIZE), ...(cursor ? { cursor } : {}) })
      const answer = await request(`/people?${query.toString()}`)
      if (answer.outcome !== 'done' || !answer.data) {
        info('people_sync_failed', { status: answer.status })
        isDone = hasAnswered(answer)
        break
      }
      const body = recordOf(answer.data)
      const sealed = listOf(body.records).flatMap((record) => sealedPersonFromApi(record) ?? [])
      let waiting = false
      for (let at = 0; at < sealed.length && isDone && !waiting; at += BATCH_SIZE) {
        // A whole page in one turn would hold up a ringing call.
        await nextTurn()
        if (!keys.ready()) return { count, isDone }
        const batch: SealedPersonRecord[] = []
        for (const record of sealed.slice(at, at + BATCH_SIZE)) {
          waiting = waitsForKey(record) && record.key_version > newest
          if (waiting) break
          if (waitsForKey(record)) await skip(cursor, record.key_version)
          batch.push(record)
        }
        const failedBefore = records.failedWrites()
        await records.allFromServer(batch)
        count += batch.length
        isDone = records.failedWrites() === failedBefore
        const last = batch.at(-1)
        if (isDone && last) cursor = `${last.updated_at}|${last.person_id}`
      }
      if (!isDone) break
      await storage.setCursor(cursor)
      if (waiting) {
        needsKey()
        break
      }
      if (body.has_more !== true) {
        if ((parser ?? 0) < PARSER_VERSION) await storage.setParserVersion(PARSER_VERSION)
        break
      }
      // An empty page that claims there is more would loop for ever.
      if (sealed.length === 0) break
    }
    if (count > 0) changed()
    return { count, isDone }
  }

  return pass
}
