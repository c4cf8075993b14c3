/*
 * Keeps the practice's contacts on one computer and lets calls, texts and consents change them.
 * Lookups load the stored records and answer from memory. Events, and consents that come with just
 * a number, are applied once the keys are ready and a first full sync is done; until then events
 * wait in an array and consents in storage. Each sync works off what waits, and a retry follows if
 * the service leaves something undecided.
 */
import { attempt } from '#main/core/async/attempt.ts'
import { createRetries } from '#main/core/async/retries.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { matchKey, normalizeEmail, normalizePhone, type PersonRecord } from '#shared/clients/contacts.ts'
import type { PastOwner } from '#shared/clients/phoneOwners.ts'
import type { TextingConsentRecord } from '#shared/lines/textingConsent.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'

import { withTextingConsent } from './consentRecords.ts'
import { newPayload, withStatus } from './contactPayload.ts'
import { createsContact, nextStatus, type ContactEvent } from './contactStatus.ts'
import { createPeopleEdits, isDecided } from './peopleEdits.ts'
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
  const { keys, storage, info } = deps
  const records = createPeopleRecords(deps)
  const pass = createPeopleSync(deps, records)
  // The edits get the pass as well, because a creation whose answer was lost is looked for among
  // fresh news.
  const edits = createPeopleEdits(deps, records, pass)
  const { merge, finishAll } = createPeopleMerge(deps, records, edits)
  const { create, update, remove } = edits
  let waitingEvents: WaitingEvent[] = []

  const sync = oneMoreRun(async () => {
    const result = await pass()
    // Waiting work comes after the pass, so that it meets the newest contacts and deletions. The
    // result tells of the pass alone.
    if ((await mayApply()) && !(await workOff())) workOffLater()
    return result
  })

  /** Until the first full sync, an unknown number may still belong to an existing or a deleted contact. */
  const mayApply = async () => keys.ready() && (await records.isComplete())

  /** False when something is left that the service hasn't decided on. */
  async function workOff(): Promise<boolean> {
    await finishAll()
    let isDone = true
    for (const record of await storage.consents.list()) {
      // Stopping early counts as done, so no retry is planned. The consents stay stored, and a
      // later sync reads them again.
      if (!keys.ready()) return true
      const settled = await attempt(() => settleConsent(record), warnOf(info, 'contact_consent_failed'))
      isDone &&= settled
    }
    // splice(0) empties the list and loops over the removed events. One that is queued again lands
    // in the emptied list and waits for the next run instead of being tried again in this one.
    for (const waiting of waitingEvents.splice(0)) {
      if (!keys.ready()) waitingEvents.push(waiting)
      else if ((await settleEvent(waiting)) === 'queued') isDone = false
    }
    return isDone
  }

  /** What comes once from a client must not be lost because the service was away at that moment. */
  const workOffLater = createRetries(
    async () => !(await mayApply()) || workOff(),
    () => keys.ready,
  )

  /** Events that wait are kept in memory only: most of them are found again in the calls and texts. */
  function queue(waiting: WaitingEvent): 'queued' {
    // At 500 a further event isn't kept, and the caller gets the same answer.
    if (waitingEvents.length < MAX_PENDING) waitingEvents.push(waiting)
    return 'queued'
  }

  // Turns a failure of apply into an outcome: a final refusal ends the event as unchanged,
  // anything else queues it again. So one failing event can't stop the others in workOff.
  async function settleEvent(waiting: WaitingEvent) {
    try {
      return await apply(waiting)
    } catch (error) {
      info('contact_event_failed', { kind: waiting.event.kind, error: String(error) })
      return isDecided(error) ? 'unchanged' : queue(waiting)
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
  const findByVisit = async (visitId: string) => (await cached()).byVisit(visitId)
  const findAllByPhone = async (phone: string) => (await cached()).allByPhone(phone)
  const findAllByEmail = async (email: string) => (await cached()).allByEmail(email)
  const findByEmail = async (email: string | null | undefined) => (await cached()).byEmail(email)

  async function applyEvent(
    who: WhoIsIt,
    event: ContactEvent,
    source?: Record<string, unknown>,
  ): Promise<'queued' | 'created' | 'updated' | 'unchanged'> {
    const given = { who, event, source }
    // No retry is planned here, since the next sync works the queue off. Further down one is
    // planned, because the service was asked and hasn't decided.
    if (!(await mayApply())) return queue(given)
    const outcome = await settleEvent(given)
    if (outcome === 'queued') workOffLater()
    return outcome
  }

  async function apply({ who, event, source }: WaitingEvent): Promise<'created' | 'updated' | 'unchanged'> {
    // The number is looked up as of the event, so a call from before it changed hands counts for
    // its earlier owner. The address is the fallback.
    const known = (await findByPhone(who.phone, event.at)) ?? (await findByEmail(who.email))
    if (!known) return createFrom(who, event, source)
    // The status is worked out inside the callback, because update runs it again on a newer copy
    // after a conflict. Null ends the update without a request.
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
    // An event older than the practice key creates nothing. Without a known creation time this
    // check is skipped.
    if (!createsContact(event) || (began && Date.parse(event.at) < Date.parse(began))) return 'unchanged'
    const phones = [normalizePhone(phone)].filter((one) => one !== null)
    const emails = [normalizeEmail(email)].filter((one) => one !== null)
    if (phones.length + emails.length === 0) return 'unchanged'
    // A contact deleted at 10:00 must not come back through a call from 9:00 that is read later; a
    // call from 11:00 may create it.
    if (await records.deletedSince([...phones.flatMap((one) => matchKey(one) ?? []), ...emails], event.at))
      return 'unchanged'
    // ' Ana  Maria Ruiz ' gives 'Ana' and 'Maria Ruiz'. A missing name leaves both parts empty.
    const [first_name = '', ...others] = (name ?? '').trim().split(/\s+/)
    const input = { first_name, last_name: others.join(' '), phones, emails, source }
    // Another computer may have created the contact meanwhile; allowExisting accepts that one
    // instead of rejecting.
    await create(newPayload(input, event.at), { allowExisting: true })
    return 'created'
  }

  /** Notes a client's consent on the contact with that number, or on the one that is named. */
  async function applyConsent(
    record: TextingConsentRecord,
    personId?: string,
  ): Promise<'queued' | 'updated' | 'unchanged'> {
    if (personId) {
      if (!keys.ready()) return 'queued'
      const person = await get(personId)
      if (!person) throw new Error('contact_not_found')
      return noteConsent(person, record)
    }
    // Stored before the first attempt, so that a failed write or a restart leaves it for the next
    // sync. If storing fails, that is logged and the attempt goes on.
    await attempt(() => storage.consents.save(record), warnOf(info, 'contact_consent_not_kept'))
    if (!(await mayApply())) return 'queued'
    try {
      return await settleConsent(record)
    } catch (error) {
      info('contact_consent_failed', { error: String(error) })
      workOffLater()
      return 'queued'
    }
  }

  /** Rejects while the service hasn't decided. */
  async function settleConsent(record: TextingConsentRecord): Promise<'updated' | 'unchanged'> {
    // The consent goes to whoever had the number on its date, not to a later owner.
    const person = await findByPhone(record.number, record.date)
    const outcome = person
      ? await noteConsent(person, record).catch((error: unknown) => {
          // Rethrowing skips the end call below, so the consent stays stored for another try. A
          // final refusal, such as a deleted contact, counts as settled.
          if (!isDecided(error)) throw error
          return 'unchanged' as const
        })
      : 'unchanged'
    // Reached also when no contact has the number, so such a consent doesn't wait on.
    await storage.consents.end(record)
    return outcome
  }

  async function noteConsent(person: PersonRecord, record: TextingConsentRecord): Promise<'updated' | 'unchanged'> {
    if (!(await update(person.person_id, (current) => withTextingConsent(current, record)))) return 'unchanged'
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
    findByVisit,
    findAllByPhone,
    findAllByEmail,
    pastOwners: async (): Promise<PastOwner[]> => (await cached()).pastOwners(),
    clients: async () => {
      await cached()
      return records.clients()
    },
    findByEmail,
    /** False until the first full sync: a number that isn't found may still be a contact. */
    isComplete: () => records.isComplete(),
    create,
    update,
    remove,
    merge,
    applyEvent,
    applyConsent,
    // Waiting events go with the records, so that none is applied to contacts loaded afterwards.
    reset(): void {
      records.clear()
      waitingEvents = []
    },
  }
}
