/*
 * Simulates the contacts service in memory, with computers that share it, for tests. Each computer
 * runs a contacts store on a test database, while `act` answers its requests from the one shared
 * list of records. Tests steer the service through `practice` and a single computer through its
 * `state`; both are read at the moment of a call, so a change takes effect at once. Seals and
 * hashes are plain text, so tests can read what was stored.
 */
import { randomUUID } from 'node:crypto'

import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { FieldUnreadableError } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { Outcome } from '#main/core/signedInRequest.ts'

import { createDeletionNotes } from './deletionNotes.ts'
import { createPeopleStore } from './peopleCore.ts'
import type { PeopleStoreDeps } from './peopleRecords.ts'
import { createPeopleRowsStore } from './peopleRowsStore.ts'
import { createPeopleStorage } from './peopleStorage.ts'

interface Kept {
  person_id: string
  rev: number
  key_version: number
  updated_at: string
  ciphertext_b64: string | null
  match_hashes: string[]
  deleted: boolean
}

interface Asked {
  method: string
  path: string
  body?: unknown
}

const START = Date.parse('2026-01-01T00:00:00Z')

/** A practice's contacts as the service keeps them, and computers that share them. "Sealed" is JSON here. */
export function createTestPractice() {
  const kept: Kept[] = []
  const asked: string[] = []
  const practice = {
    kept,
    asked,
    keyVersion: 1,
    now: START,
    /** Sets the outcome of a method's next calls. An "unknown" call still takes effect, and a "done" one does with an empty answer. */
    fail: [] as { method: string; outcome: Outcome }[],
    /** Runs before each request reaches the service. */
    before: async (_call: string): Promise<void> => {},
    people: () =>
      kept
        .filter((one) => !one.deleted)
        .map((one) => JSON.parse(one.ciphertext_b64 ?? '') as { first_name: string; phones: string[] }),
  }
  const answer = (status: number, data: unknown) => {
    const outcome: Outcome = status < 300 ? 'done' : 'refused'
    return { status, data, outcome }
  }

  // Moves the shared clock on by 1 ms per change, so that `updated_at` tells two changes apart and
  // the cursor can order them. The record is altered in place, which is why answers carry copies
  // of it.
  function change(one: Kept, to: Partial<Kept>) {
    practice.now += 1
    Object.assign(one, to, { rev: one.rev + 1, updated_at: new Date(practice.now).toISOString() })
    return one
  }

  function act({ method, path, body }: Asked) {
    const { pathname, searchParams } = new URL(path, 'http://service')
    const one = kept.find((record) => pathname === `/people/${record.person_id}`)
    const { if_rev, ...sealed } = (body ?? {}) as Partial<Kept> & { if_rev?: number }
    if (pathname === '/people' && method === 'POST') {
      const known = kept.find((record) => record.match_hashes.some((hash) => sealed.match_hashes?.includes(hash)))
      if (known) return answer(200, { record: { ...known }, created: false })
      // Starts at revision 0 because `change` raises it: a new record is stored and answered as
      // revision 1.
      const made = { person_id: randomUUID(), rev: 0, deleted: false, ...sealed } as Kept
      kept.push(change(made, {}))
      return answer(200, { record: { ...made }, created: true })
    }
    if (pathname === '/people') {
      const cursor = searchParams.get('cursor') ?? ''
      const news = kept
        .filter((record) => `${record.updated_at}|${record.person_id}` > cursor)
        .toSorted((a, b) => (a.updated_at < b.updated_at ? -1 : 1))
      // A page holds two records whatever `limit` says, so three changes already need a second
      // page: the first brings two with `has_more` true, the next brings the third with false.
      return answer(200, { records: news.slice(0, 2), has_more: news.length > 2 })
    }
    if (!one) return answer(404, {})
    if (method === 'GET') return one.deleted ? answer(410, {}) : answer(200, { record: { ...one } })
    if (one.deleted) return answer(method === 'PUT' ? 410 : 404, {})
    // A write must name the revision it is based on, in the body or in the query. With the record
    // at 3, an `if_rev` of 2 gets a 409 with the current record; a missing one counts as 0.
    if (one.rev !== Number(if_rev ?? searchParams.get('if_rev'))) return answer(409, { current: { ...one } })
    // A number stays with the contact that had it first, until that one is gone.
    const taken = kept.filter((record) => record !== one).flatMap((record) => record.match_hashes)
    // If another contact has `b`, a PUT with `a` and `b` keeps only `a`. A DELETE without a body
    // ends with no hashes, which frees its numbers for others.
    const match_hashes = sealed.match_hashes?.filter((hash) => !taken.includes(hash)) ?? []
    const to = method === 'PUT' ? { ...sealed, match_hashes } : { deleted: true, ciphertext_b64: null, match_hashes }
    return answer(200, { record: { ...change(one, to) } })
  }

  /** A second one with the database of a first is that computer after a restart. */
  function computer({ database = createTestDatabase(), createdAt = '2025-01-01T00:00:00Z', versions = [1] } = {}) {
    const state = { ready: true, current: true, diskFull: false, changes: 0, versions, logged: [] as string[] }
    const meta = createMetaStore(database.getDb)
    const request: PeopleStoreDeps['request'] = async (path, { method = 'GET', body, usable } = {}) => {
      asked.push(`${method} ${path.split('?')[0]}`)
      await practice.before(`${method} ${path.split('?')[0]}`)
      // Takes the first planned failure for this method and removes it, so an entry spoils one
      // call, and entries for other methods stay queued.
      const at = practice.fail.findIndex((failure) => failure.method === method)
      const [failure] = at < 0 ? [] : practice.fail.splice(at, 1)
      const given = !failure || ['unknown', 'done'].includes(failure.outcome) ? act({ method, path, body }) : null
      if (given && !failure) return given
      // The change has been made by now, but the body is missing. A caller whose `usable` rejects
      // null gets "unknown", and others get "done".
      if (failure?.outcome === 'done')
        return { status: 200, outcome: usable?.(null) === false ? 'unknown' : 'done', data: null }
      return { status: 0, outcome: failure?.outcome ?? 'notSent', data: { error: { code: 'NO_ANSWER' } } }
    }
    const store = createPeopleStore({
      request,
      keys: {
        ready: () => state.ready,
        // `keyVersion` comes from the practice and `hasVersion` from this computer, so one can lag
        // behind: with version 2 in the practice and `versions` at [1], the status says 2 while
        // `hasVersion(2)` is false.
        status: () => ({ state: 'ready', practiceId: 'p', keyVersion: practice.keyVersion, rotationRequired: false }),
        seal: (data) => ({ ciphertext_b64: JSON.stringify(data), key_version: practice.keyVersion }),
        open: (text) => JSON.parse(text) as unknown,
        hasVersion: (version) => state.versions.includes(version),
        matchHashes: (phones, emails) => [...phones, ...emails],
        createdAt: () => createdAt,
      },
      needsKey: () => void asked.push('key'),
      storage: createPeopleStorage({
        rows: createPeopleRowsStore(database.getDb),
        meta,
        fields: {
          encryptField: async (_practice, text) => {
            if (state.diskFull) throw new Error('SQLITE_FULL')
            return Buffer.from(text)
          },
          decryptField: async (_practice, sealed) => {
            // A test can damage a stored field by overwriting its first byte.
            if (sealed[0] !== '{'.charCodeAt(0)) throw new FieldUnreadableError('damaged')
            return Buffer.from(sealed)
          },
        },
        deletions: createDeletionNotes({ meta, masterKey: async () => Buffer.alloc(32) }),
        practiceId: async () => 'p',
        isCurrent: () => state.current,
        warn: (event) => void state.logged.push(event),
      }),
      moveFaxes: async (fromId, toId) => void asked.push(`faxes ${fromId} ${toId}`),
      now: () => practice.now,
      info: (event) => void state.logged.push(event),
      changed: () => void (state.changes += 1),
    })
    return { ...store, state, database }
  }

  return { practice, computer }
}
