import { matchKey, normalizeEmail, normalizePhone, type PersonRecord } from '#shared/contacts.ts'
import { oneMoreRun } from '#shared/oneMoreRun.ts'
import type { PastOwner } from '#shared/phoneOwners.ts'
import type { TextingConsentRecord } from '#shared/textingConsent.ts'

import { withTextingConsent } from './consentRecords.ts'
import { newPayload, withStatus } from './contactPayload.ts'
import { createsContact, nextStatus, type ContactEvent } from './contactStatus.ts'
import { createPeopleEdits } from './peopleEdits.ts'
import { createPeopleMerge } from './peopleMerge.ts'
import { createPeopleRecords, type PeopleStoreDeps } from './peopleRecords.ts'
import { createPeopleSync } from './peopleSync.ts'

const MAX_PENDING = 500

export interface WhoIsIt {
  phone?: string | null
  email?: string | null
  name?: string | null
}

interface WaitingEvent {
  who: WhoIsIt
  event: ContactEvent
  source: Record<string, unknown> | undefined
}

export type PeopleStore = ReturnType<typeof createPeopleStore>

/** The practice's contacts, which its members share under the practice key. */
export function createPeopleStore(deps: PeopleStoreDeps) {
  const { keys, info } = deps
  const records = createPeopleRecords(deps)
  const pass = createPeopleSync(deps, records)
  const edits = createPeopleEdits(deps, records, pass)
  const { merge, finishAll } = createPeopleMerge(deps, records, edits)
  const { create, update, remove } = edits
  let waitingEvents: WaitingEvent[] = []
  let waitingConsent: TextingConsentRecord[] = []

  const sync = oneMoreRun(async () => {
    const result = await pass()
    if (await mayApply()) await workOff()
    return result
  })

  /** Until the first full sync, an unknown number may still belong to an existing or a deleted contact. */
  const mayApply = async () => keys.ready() && (await records.isComplete())

  async function workOff(): Promise<void> {
    await finishAll()
    while (keys.ready()) {
      const record = waitingConsent.shift()
      if (!record) break
      await applyConsent(record).catch((error: unknown) => {
        info('contact_consent_failed', { error: String(error) })
      })
    }
    while (keys.ready()) {
      const waiting = waitingEvents.shift()
      if (!waiting) break
      const { who, event, source } = waiting
      await applyEvent(who, event, source).catch((error: unknown) => {
        info('contact_event_failed', { kind: event.kind, error: String(error) })
      })
    }
  }

  async function cached() {
    await records.load()
    return records.cached()
  }

  const get = async (personId: string) => (await cached()).get(personId)
  const find = async (personId: string) => (await cached()).find(personId)
  const findByPhone = async (phone: string | null | undefined, at?: string | null) =>
    at ? (await cached()).byPhoneAt(phone, Date.parse(at)) : (await cached()).byPhone(phone)
  const findAllByPhone = async (phone: string) => (await cached()).allByPhone(phone)
  const findAllByEmail = async (email: string) => (await cached()).allByEmail(email)
  const findByEmail = async (email: string | null | undefined) => (await cached()).byEmail(email)

  async function applyEvent(
    who: WhoIsIt,
    event: ContactEvent,
    source?: Record<string, unknown>,
  ): Promise<'queued' | 'created' | 'updated' | 'unchanged'> {
    if (!(await mayApply())) {
      if (waitingEvents.length < MAX_PENDING) waitingEvents.push({ who, event, source })
      return 'queued'
    }
    const known = (await findByPhone(who.phone, event.at)) ?? (await findByEmail(who.email))
    if (!known) return createFrom(who, event, source)
    const saved = await update(known.person_id, (person) => {
      const status = nextStatus(person, event)
      return status && withStatus(person, status, 'event', event.at)
    })
    return saved ? 'updated' : 'unchanged'
  }

  async function createFrom(
    { phone, email, name }: WhoIsIt,
    event: ContactEvent,
    source: Record<string, unknown> = { kind: event.kind },
  ): Promise<'created' | 'unchanged'> {
    const began = keys.createdAt()
    if (!createsContact(event) || (began && Date.parse(event.at) < Date.parse(began))) return 'unchanged'
    const phones = [normalizePhone(phone)].filter((one) => one !== null)
    const emails = [normalizeEmail(email)].filter((one) => one !== null)
    if (phones.length + emails.length === 0) return 'unchanged'
    if (await records.deletedSince([...phones.flatMap((one) => matchKey(one) ?? []), ...emails], event.at))
      return 'unchanged'
    const [first_name = '', ...others] = (name ?? '').trim().split(/\s+/)
    const input = { first_name, last_name: others.join(' '), phones, emails, source }
    await create(newPayload(input, event.at), { allowExisting: true })
    return 'created'
  }

  /** Notes a client's consent on the contact with that number, or on the one that is named. */
  async function applyConsent(
    record: TextingConsentRecord,
    personId?: string,
  ): Promise<'queued' | 'updated' | 'unchanged'> {
    if (!keys.ready() || (!personId && !(await mayApply()))) {
      if (!personId && waitingConsent.length < MAX_PENDING) waitingConsent.push(record)
      return 'queued'
    }
    const person = personId ? await get(personId) : await findByPhone(record.number, record.date)
    if (!person && personId) throw new Error('contact_not_found')
    const saved = person && (await update(person.person_id, (current) => withTextingConsent(current, record)))
    if (!saved) return 'unchanged'
    info('contact_consent_recorded', { kind: record.kind, source: record.source })
    return 'updated'
  }

  return {
    sync,
    list: async (): Promise<PersonRecord[]> => (await cached()).all(),
    changes: async (cursor: string | null) => (await cached()).changes(cursor),
    get,
    /** For ids that others have kept: a merged contact is found as the one it became. */
    find,
    /** With a time: whose the number was then. */
    findByPhone,
    findAllByPhone,
    findAllByEmail,
    pastOwners: async (): Promise<PastOwner[]> => (await cached()).pastOwners(),
    findByEmail,
    /** False until the first full sync: a number that isn't found may still be a contact. */
    isComplete: () => records.isComplete(),
    create,
    update,
    remove,
    merge,
    applyEvent,
    applyConsent,
    reset(): void {
      records.clear()
      waitingEvents = []
      waitingConsent = []
    },
  }
}
