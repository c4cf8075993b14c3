import { setImmediate as nextTurn } from 'node:timers/promises'

import { attempt } from '#main/core/async/attempt.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { FieldUnreadableError, type FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { PEOPLE_META_KEYS } from '#main/core/wipeClasses.ts'
import { matchKey, type PersonRecord } from '#shared/clients/contacts.ts'
import type { TextingConsentRecord } from '#shared/lines/textingConsent.ts'
import { listOf, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import type { DeletionNotes } from './deletionNotes.ts'
import type { PeopleRowsStore } from './peopleRowsStore.ts'

/** How many contacts are decrypted before yielding to the event loop. */
const TURN_SIZE = 200

/** A merge that isn't finished yet. */
export interface MergeNote {
  keepId: string
  dropId: string
  /** The revision that was merged. A newer one must not be deleted unseen. */
  dropRev: number
}

/** Contacts that no held key opens yet: the cursor of the first, and the key versions they need. */
export interface SkippedPeople {
  from: string | null
  versions: number[]
}

export interface PeopleStorageDeps {
  rows: PeopleRowsStore
  meta: MetaStore
  fields: Pick<FieldEncryption, 'encryptField' | 'decryptField'>
  deletions: DeletionNotes
  practiceId: () => Promise<string | null>
  /** False once the keys are gone or the person has changed. Nothing is read or written after that. */
  isCurrent: () => boolean
  warn: LogEvent
}

/** Local storage of the signed-in practice's contacts. */
export function createPeopleStorage({ rows, meta, fields, deletions, isCurrent, warn, ...deps }: PeopleStorageDeps) {
  let practice: string | null = null

  /** The practice stays the same for as long as the storage is current. */
  async function practiceId(): Promise<string | null> {
    practice ??= await deps.practiceId()
    return isCurrent() ? practice : null
  }

  async function read(prefix: string): Promise<string | null> {
    const id = await practiceId()
    return id && meta.get(prefix + id)
  }

  async function write(prefix: string, value: string | null): Promise<void> {
    const id = await practiceId()
    if (!id) return
    if (value === null) meta.delete(prefix + id)
    else meta.set(prefix + id, value)
  }

  const open = async (id: string, sealed: Uint8Array): Promise<unknown> =>
    JSON.parse((await fields.decryptField(id, sealed)).toString())

  /** A row that no longer opens is removed, and the next sync reads every contact anew. */
  async function all(): Promise<PersonRecord[]> {
    const id = await practiceId()
    const people: PersonRecord[] = []
    const damaged: string[] = []
    for (const [at, { person_id, payload_enc }] of (id ? rows.payloads(id) : []).entries()) {
      if (at % TURN_SIZE === TURN_SIZE - 1) await nextTurn()
      try {
        people.push((await open(id ?? '', payload_enc)) as PersonRecord)
      } catch (error) {
        // Without an answer from the keychain, nothing is known of the row.
        if (!(error instanceof FieldUnreadableError)) throw error
        warn('people_local_row_unreadable', { person_id })
        damaged.push(person_id)
      }
    }
    if (!isCurrent()) return []
    if (damaged.length > 0) await attempt(() => forget(damaged), warnOf(warn, 'people_rescan_failed'))
    return people
  }

  /** Until then a number that isn't found may still be a contact's. */
  async function forget(personIds: string[]): Promise<void> {
    await write(PEOPLE_META_KEYS.parser, null)
    for (const personId of personIds) rows.remove(personId)
  }

  /** Leaves out those of whom a newer version was stored while they were being encrypted. */
  async function save(people: PersonRecord[], isNews: (person: PersonRecord) => boolean): Promise<void> {
    const practice_id = await practiceId()
    if (!practice_id) return
    const sealed: { person: PersonRecord; payload_enc: Buffer }[] = []
    for (const person of people)
      sealed.push({ person, payload_enc: await fields.encryptField(practice_id, JSON.stringify(person)) })
    if (!isCurrent()) return
    rows.save(
      sealed
        .filter(({ person }) => isNews(person))
        .map(({ person: { person_id, rev, key_version, updated_at, phones }, payload_enc }) => {
          const phone_keys = phones.flatMap((phone) => matchKey(phone) ?? []).join(' ')
          return { person_id, practice_id, rev, key_version, updated_at, phone_keys, payload_enc }
        }),
    )
  }

  /** Work that outlives a restart until the service has decided, each piece sealed under a name of its own. */
  function unfinished<Note>(prefix: string, nameOf: (note: Note) => string) {
    const keyOf = (id: string, name: string) => `${prefix}${id}:${name}`

    async function list(): Promise<Note[]> {
      const id = await practiceId()
      const notes: Note[] = []
      for (const sealed of id ? rows.notes(keyOf(id, '')) : [])
        await attempt(
          async () => notes.push((await open(id ?? '', Buffer.from(sealed, 'base64'))) as Note),
          warnOf(warn, 'people_note_unreadable'),
        )
      return notes
    }

    return {
      list,
      async save(note: Note): Promise<void> {
        const id = await practiceId()
        const sealed = id && (await fields.encryptField(id, JSON.stringify(note)))
        if (sealed && isCurrent()) meta.set(keyOf(id, nameOf(note)), sealed.toString('base64'))
      },
      async end(note: Note): Promise<void> {
        const id = await practiceId()
        if (id) meta.delete(keyOf(id, nameOf(note)))
      },
    }
  }

  return {
    all,
    save,
    remove(personId: string): void {
      if (isCurrent()) rows.remove(personId)
    },
    getCursor: () => read(PEOPLE_META_KEYS.cursor),
    async setCursor(cursor: string | null): Promise<void> {
      const id = await practiceId()
      if (id && cursor !== null) rows.saveCursor(PEOPLE_META_KEYS.cursor + id, cursor)
      else await write(PEOPLE_META_KEYS.cursor, cursor)
    },
    getParserVersion: async () => numberOrNull(Number((await read(PEOPLE_META_KEYS.parser)) ?? NaN)),
    setParserVersion: (version: number) => write(PEOPLE_META_KEYS.parser, String(version)),
    async getSkipped(): Promise<SkippedPeople | null> {
      const text = await read(PEOPLE_META_KEYS.skipped)
      const { from, versions } = recordOf(text && JSON.parse(text))
      return text ? { from: textOrNull(from), versions: listOf(versions).map(Number) } : null
    },
    setSkipped: (skipped: SkippedPeople | null) => write(PEOPLE_META_KEYS.skipped, skipped && JSON.stringify(skipped)),
    merges: unfinished<MergeNote>(PEOPLE_META_KEYS.merge, ({ dropId }) => dropId),
    /** Clients' answers that aren't on their contacts yet. */
    consents: unfinished<TextingConsentRecord>(PEOPLE_META_KEYS.consent, ({ source_ref, date }) => source_ref ?? date),
    async noteDeleted(matchKeys: string[], at: string): Promise<void> {
      const id = await practiceId()
      if (id) await deletions.note(id, matchKeys, Date.parse(at), isCurrent)
    },
    async lastDeletion(matchKeys: string[]): Promise<number> {
      const id = await practiceId()
      return id ? deletions.last(id, matchKeys) : 0
    },
    /** The same for many, one by one. */
    async deletionTimes(): Promise<(matchKey: string) => number> {
      const id = await practiceId()
      return id ? deletions.times(id) : () => 0
    },
  }
}

export type PeopleStorage = ReturnType<typeof createPeopleStorage>
