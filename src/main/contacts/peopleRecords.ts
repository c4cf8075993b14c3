import { idInPath } from '#main/core/api/paths.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { warnOf, type LogEvent } from '#main/core/logEvent.ts'
import type { ApiRequest } from '#main/core/signedInRequest.ts'
import type { PracticeKeyManager } from '#main/keys/practice/practiceKeyManagerCore.ts'
import { matchKey, type ContactPayload, type PersonRecord, type TakenPhone } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'
import { fold } from '#shared/values/words.ts'

import { parsePayload } from './contactPayload.ts'
import { createPeopleCache, matchKeysOf } from './peopleCache.ts'
import type { PeopleStorage } from './peopleStorage.ts'

/** A contact as the service keeps it. */
export interface SealedPersonRecord {
  person_id: string
  rev: number
  key_version: number
  updated_at: string
  ciphertext_b64: string | null
  deleted: boolean
}

export function sealedPersonFromApi(value: unknown): SealedPersonRecord | null {
  const record = recordOf(value)
  const person_id = textOrNull(record.person_id)
  if (!person_id) return null
  return {
    person_id,
    rev: numberOrNull(record.rev) ?? 0,
    key_version: numberOrNull(record.key_version) ?? 1,
    updated_at: textOf(record.updated_at),
    ciphertext_b64: textOrNull(record.ciphertext_b64),
    deleted: record.deleted === true,
  }
}

export interface PeopleStoreDeps {
  request: ApiRequest
  keys: Pick<PracticeKeyManager, 'ready' | 'status' | 'seal' | 'open' | 'hasVersion' | 'matchHashes' | 'createdAt'>
  /** A contact is sealed to a newer key than this computer holds. The sync resumes once that key arrives. */
  needsKey: () => void
  storage: PeopleStorage
  /** Reassigns the faxes of a merged contact. Rejects when it must be retried. */
  moveFaxes: (fromId: string, toId: string) => Promise<void>
  now: () => number
  info: LogEvent
  /** Tells the screens. */
  changed: () => void
}

export const personPath = (personId: string) => `/people/${idInPath(personId)}`

/** Placeholder for a deleted contact whose numbers this computer never knew. */
const ANYONE = '*'

/** A first name tells two clients with one number apart, as families share the other. Empty for a contact without a name. */
const callName = ({ first_name, last_name }: ContactPayload): string =>
  fold(first_name.trim() || last_name.trim()).split(' ')[0] ?? ''

/** A client with a name had this number: anyone, or someone of that name. */
const hadBy = (phone: string, name = '') => `${matchKey(phone)} had by ${name}`
/** When the contact was added whose deletion `hadBy` tells of. */
const hadSince = (phone: string) => `${matchKey(phone)} had since`

/** This computer's copy of the practice's contacts: opened in memory, sealed in the database. */
export function createPeopleRecords({ request, keys, storage, info }: PeopleStoreDeps) {
  let cache = createPeopleCache()
  let loading: Promise<void> | null = null
  /** A page that was read before a contact was deleted must not bring it back. */
  let gone = new Set<string>()
  let complete = false
  let failedWrites = 0

  /** On a full disk contacts stay usable, and are read again once there is room. */
  async function isStored(write: () => unknown): Promise<boolean> {
    const stored = await attempt(write, warnOf(info, 'contact_not_stored'))
    if (!stored) failedWrites += 1
    return stored
  }

  function load(): Promise<void> {
    loading ??= read().catch((error: unknown) => {
      loading = null
      throw error
    })
    return loading
  }

  async function read(): Promise<void> {
    const into = cache
    for (const person of await storage.all()) into.put(person)
  }

  const isNews = ({ person_id, rev }: PersonRecord) => !gone.has(person_id) && (cache.get(person_id)?.rev ?? 0) <= rev

  async function drop(personId: string, at: string): Promise<void> {
    if (gone.has(personId)) return
    const person = cache.get(personId)
    // At once, or a save that is still under way would store the contact again, and show it after the next start.
    gone.add(personId)
    const stored = await isStored(async () => {
      const marks = person ? marksOf(person) : []
      await storage.noteDeleted(person ? [...matchKeysOf(person), ...marks] : [ANYONE], at)
      if (person && marks.length > 0) await storage.noteDeleted(person.phones.map(hadSince), person.created_at)
      storage.remove(personId)
    })
    if (!stored) gone.delete(personId)
    cache.drop(personId)
  }

  /** A merged contact's numbers stay with its client. */
  function marksOf(person: PersonRecord): string[] {
    const name = callName(person)
    if (!name || cache.isMerged(person.person_id)) return []
    return person.phones.flatMap((phone) => [hadBy(phone), hadBy(phone, name)])
  }

  /**
   * Until when the number was another client's, who has it no longer. Null while somebody else has it, and for a deleted
   * client of the same name, who was added again.
   */
  async function takenAt(phone: string, name: string, personId: string | undefined): Promise<string | null> {
    if (cache.allByPhone(phone).some(({ person_id }) => person_id !== personId)) return null
    const passedOn = cache
      .pastOwners()
      .filter((owner) => !owner.shared && samePhone(owner.phone, phone) && owner.personId !== personId)
      .map(({ until }) => until)
    const deleted = await storage.lastDeletion([hadBy(phone)])
    const isBack = deleted <= (await storage.lastDeletion([hadBy(phone, name)]))
    const until = Math.max(...passedOn, isBack ? 0 : deleted)
    return until > 0 ? new Date(until).toISOString() : null
  }

  /**
   * Answers for many numbers at once. Whoever else had the number may have been on the phone, even if that contact is deleted
   * by now.
   */
  async function clients(): Promise<typeof cache.clientAt> {
    const timeOf = await storage.deletionTimes()
    const spans = new Map<string, { since: number; until: number }>()
    function spanShared(phone: string, person: PersonRecord) {
      const [name, until] = [callName(person), timeOf(hadBy(phone))]
      if (!name || until === 0 || until <= timeOf(hadBy(phone, name))) return { since: 0, until: 0 }
      return { since: Math.max(timeOf(hadSince(phone)), Date.parse(person.created_at)), until }
    }
    return (phone, at) => {
      const client = cache.clientAt(phone, at)
      const person = client.isShared ? null : cache.get(client.id ?? '')
      if (!person) return client
      const key = `${client.id} ${phone}`
      const span = spans.get(key) ?? spanShared(phone, person)
      spans.set(key, span)
      return { ...client, isShared: span.since <= at && at < span.until }
    }
  }

  /**
   * Marks the numbers that the contact takes over from another client, whose calls and texts there must not pass for this
   * one's, even once the other contact is deleted. Only a name tells two clients apart.
   */
  async function withTakenPhones(contact: ContactPayload, before?: PersonRecord): Promise<ContactPayload> {
    const name = callName(contact)
    const held = before && callName(before) ? before.phones : []
    const gained = name ? contact.phones.filter((phone) => !held.some((one) => samePhone(one, phone))) : []
    const taken_phones: TakenPhone[] = [...(contact.taken_phones ?? [])]
    for (const phone of gained) {
      const until = await takenAt(phone, name, before?.person_id)
      if (until && !taken_phones.some((one) => one.phone === phone && one.until === until))
        taken_phones.push({ phone, until })
    }
    return taken_phones.length > 0 ? { ...contact, taken_phones } : contact
  }

  /** Usable from then on, and yet to be stored. Null for a contact that is deleted or that this computer can't read. */
  async function open(sealed: SealedPersonRecord): Promise<PersonRecord | null> {
    const { person_id, rev, key_version, updated_at, ciphertext_b64, deleted } = sealed
    if (deleted) {
      await drop(person_id, updated_at)
      return null
    }
    if (gone.has(person_id) || !ciphertext_b64 || !keys.hasVersion(key_version)) return null
    const payload = parsePayload(keys.open(ciphertext_b64, key_version))
    const person = payload && { ...payload, person_id, rev, key_version, updated_at }
    if (person && isNews(person)) cache.put(person)
    return person
  }

  /** The contact as it is kept here, which may be newer. Null as for `open`. */
  async function fromServer(sealed: SealedPersonRecord | null): Promise<PersonRecord | null> {
    await load()
    const person = sealed && (await open(sealed))
    if (!person) return null
    await isStored(() => storage.save([person], isNews))
    return cache.get(person.person_id) ?? person
  }

  /** Stores what can be read of them in one go: the disk may hold up the main process at each write. */
  async function allFromServer(records: SealedPersonRecord[]): Promise<void> {
    await load()
    const people: PersonRecord[] = []
    // The deleted ones come last: a merged contact's numbers stay with the one it became, which has to be known by then.
    for (const sealed of records.toSorted((one, other) => Number(one.deleted) - Number(other.deleted)))
      try {
        const person = await open(sealed)
        if (person) people.push(person)
      } catch (error) {
        info('people_record_unreadable', { error: String(error) })
      }
    if (people.length > 0) await isStored(() => storage.save(people, isNews))
  }

  /** Reads a contact anew; null when the service has none. */
  async function refresh(personId: string): Promise<PersonRecord | null> {
    const { status, outcome, data } = await request(personPath(personId))
    if (outcome !== 'done' && status !== 404 && status !== 410) throw new Error(`people_refresh_failed:${status}`)
    return fromServer(sealedPersonFromApi(recordOf(data).record))
  }

  return {
    load,
    cached: () => cache,
    drop,
    fromServer,
    allFromServer,
    refresh,
    withTakenPhones,
    clients,
    /** Counts the changes that this computer couldn't store. */
    failedWrites: () => failedWrites,
    /** Whether every contact has been read once by this version, so that edits may start from the copy here. */
    async isComplete(): Promise<boolean> {
      // Only opening the contacts here shows whether one is damaged.
      if (!(await attempt(load, warnOf(info, 'contacts_not_opened')))) return false
      complete ||= ((await storage.getParserVersion()) ?? 0) >= 2
      return complete
    },
    /** Whether someone deleted a contact with one of these numbers or addresses after that moment. */
    deletedSince: async (matchKeys: string[], at: string): Promise<boolean> =>
      (await storage.lastDeletion([...matchKeys, ANYONE])) >= Date.parse(at),
    clear(): void {
      cache = createPeopleCache()
      loading = null
      complete = false
      gone = new Set()
    },
  }
}

export type PeopleRecords = ReturnType<typeof createPeopleRecords>
