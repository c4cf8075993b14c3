import { isDeepStrictEqual } from 'node:util'

import type { Outcome, ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import type { ContactPayload, PersonRecord } from '#shared/clients/contacts.ts'
import { errorCodeIn, isRecordObject, listOf, recordOf } from '#shared/values/read.ts'

import { payloadOf } from './contactPayload.ts'
import { personPath, sealedPersonFromApi, type PeopleRecords, type PeopleStoreDeps } from './peopleRecords.ts'

const MAX_RETRIES = 3

/** The service has this person already. */
export class ContactExistsError extends Error {
  override readonly name = 'ContactExistsError'
  readonly existing: PersonRecord

  constructor(existing: PersonRecord) {
    super('contact_exists')
    this.existing = existing
  }
}

export interface SavedPerson {
  contact: PersonRecord
  /** Numbers and addresses that belong to other contacts too, as the service tells. */
  taken: unknown[]
}

/** Null for no change. It may run again on a newer copy. */
export type ChangePerson = (person: PersonRecord) => ContactPayload | null

/** A change that the service refused or that didn't reach it; after "unknown" it may still have been made. */
export class EditError extends Error {
  override readonly name = 'EditError'
  readonly outcome: Outcome
  readonly status: number

  constructor(operation: string, { status, data, outcome }: ServiceAnswer) {
    super(errorCodeIn(data) ?? `people_${operation}_failed:${status}`)
    this.outcome = outcome
    this.status = status
  }
}

/** Whether the service refused for good. Without a session it says nothing about the change. */
export const isDecided = (error: unknown): boolean =>
  error instanceof EditError
    ? error.outcome === 'refused' && error.status !== 401
    : error instanceof Error && error.message === 'contact_deleted'

const hasRecord = (data: unknown) => isRecordObject(recordOf(data).record)

const holds = (person: PersonRecord, payload: ContactPayload) =>
  isDeepStrictEqual(payloadOf(person), JSON.parse(JSON.stringify(payloadOf(payload))))

/** Writes contacts back to the service, which refuses to change another revision than the one that was read. */
export function createPeopleEdits(deps: PeopleStoreDeps, records: PeopleRecords, readNews: () => Promise<unknown>) {
  const { request, keys, changed } = deps

  const sealed = (payload: ContactPayload) => ({
    ...keys.seal(payloadOf(payload)),
    match_hashes: keys.matchHashes(payload.phones, payload.emails),
  })

  /** The revision makes a repeated write harmless, so a lost response is simply retried. */
  async function ask(path: string, call: ServiceCall): Promise<ServiceAnswer> {
    const answer = await request(path, call)
    return answer.outcome === 'unknown' ? request(path, call) : answer
  }

  async function create(given: ContactPayload, { allowExisting = false } = {}): Promise<PersonRecord> {
    await records.load()
    const payload = await records.withTakenPhones(given)
    const answer = await request('/people', { method: 'POST', body: sealed(payload), usable: hasRecord })
    const { record, created } = recordOf(answer.data)
    if (answer.outcome !== 'done' || !record) {
      // The contact may have been created anyway, and a retry would duplicate it.
      const made = answer.outcome === 'unknown' ? await findOwn(payload) : null
      if (made) return made
      throw new EditError('create', answer)
    }
    const person = await records.fromServer(sealedPersonFromApi(record))
    if (!person) throw new Error('people_record_unreadable')
    if (created === false && !allowExisting) throw new ContactExistsError(person)
    changed()
    return person
  }

  async function findOwn(payload: ContactPayload): Promise<PersonRecord | undefined> {
    await readNews()
    return records
      .cached()
      .all()
      .find((person) => holds(person, payload))
  }

  async function update(personId: string, change: ChangePerson): Promise<SavedPerson | null> {
    await records.load()
    const cached = (await records.isComplete()) ? records.cached().get(personId) : null
    let person = cached ?? (await records.refresh(personId))
    if (!person) throw new Error('contact_not_found')
    for (let attempt = 0; attempt < MAX_RETRIES; attempt += 1) {
      const edited = change(person)
      if (!edited) return null
      const payload = await records.withTakenPhones(edited, person)
      const body = { ...sealed(payload), if_rev: person.rev }
      const answer = await ask(personPath(personId), { method: 'PUT', body, usable: hasRecord })
      const { record, current, taken } = recordOf(answer.data)
      if (answer.status === 409 && current) {
        person = await records.fromServer(sealedPersonFromApi(current))
        if (!person) throw new Error('people_record_unreadable')
        if (!holds(person, payload)) continue
        changed()
        return { contact: person, taken: [] }
      }
      if (answer.status === 410) {
        await records.drop(personId, new Date(deps.now()).toISOString())
        changed()
        throw new Error('contact_deleted')
      }
      if (answer.outcome !== 'done' || !record) throw new EditError('update', answer)
      const contact = await records.fromServer(sealedPersonFromApi(record))
      if (!contact) throw new Error('people_record_unreadable')
      changed()
      return { contact, taken: listOf(taken) }
    }
    throw new Error('people_update_conflict')
  }

  /**
   * Deletes the contact as it was at that revision. If it has changed since, it may hold another client by now, so it stays
   * and the person is asked again.
   */
  async function remove(personId: string, rev?: number): Promise<void> {
    await records.load()
    const person = records.cached().get(personId)
    if (!person) return
    const answer = await ask(`${personPath(personId)}?if_rev=${rev ?? person.rev}`, { method: 'DELETE' })
    const { record, current } = recordOf(answer.data)
    const latest = sealedPersonFromApi(answer.status === 409 ? current : record)
    const isGone = answer.outcome === 'done' || answer.status === 404 || answer.status === 410 || latest?.deleted
    if (isGone) await records.drop(personId, latest?.updated_at || new Date(deps.now()).toISOString())
    else if (latest) await records.fromServer(latest)
    changed()
    if (isGone) return
    throw answer.status === 409 ? new Error('CONTACT_CHANGED') : new EditError('delete', answer)
  }

  return { create, update, remove }
}
