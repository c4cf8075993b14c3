/*
 * Puts the rules of the contact screens on top of the contact store: who may read while the key is
 * missing, what makes a contact acceptable and what has to follow an edit. Creating, editing,
 * merging and removing go to the store first and then through `handOver`, which compares the
 * contact before and after and passes the difference to `afterEdit`. A failure there is reported
 * in the result and doesn't undo the saved change. Reading depends on `isOpen`, and callers get
 * either an empty answer or an error, depending on whether emptiness could mislead them.
 */
import type { PracticeKeyManager } from '#main/keys/practice/practiceKeyManagerCore.ts'
import { channelPrefValueOf, joinedPref, type ChannelPref, type HandedOver } from '#shared/clients/contactPayments.ts'
import { normalizePhone, type ContactInput, type PeopleChanges, type PersonRecord } from '#shared/clients/contacts.ts'
import type { PastOwner } from '#shared/clients/phoneOwners.ts'
import type { CreatedPerson } from '#shared/ipcChannels/contacts.ts'
import { withChangesOf } from '#shared/values/mergeList.ts'

import { verbalConsentRecord, type VerbalConsent } from './consentRecords.ts'
import { newestVisits } from './contactFields.ts'
import { applyPatch, newPayload } from './contactPayload.ts'
import type { ContactPayments } from './payments/contactPaymentsCore.ts'
import type { PeopleStore } from './peopleCore.ts'
import { ContactExistsError, type SavedPerson } from './peopleEdits.ts'

export interface PeopleApiDeps {
  practiceScope: () => boolean
  people: PeopleStore
  keyState: () => ReturnType<PracticeKeyManager['status']>['state']
  /** Asks the service for the practice's key once more. */
  askForKey: () => Promise<unknown>
  /** The signed-in member. */
  mySub: () => Promise<string | null>
  afterEdit: ContactPayments['afterEdit']
  now: () => number
}

/**
 * The screens send whole lists. What a colleague has changed in one meanwhile is applied to the edited one, whose order
 * counts: the first number and address are the ones that are used.
 */
function withColleaguesChanges(patch: ContactInput, before: PersonRecord, newest: PersonRecord): ContactInput {
  // A list that the patch doesn't contain stays absent and isn't changed. An empty one is still
  // merged, because it means that the user removed everything.
  const { phones, emails, tags } = patch
  return {
    ...patch,
    ...(phones && { phones: withChangesOf(phones, before.phones, newest.phones) }),
    ...(emails && { emails: withChangesOf(emails, before.emails, newest.emails) }),
    ...(tags && { tags: withChangesOf(tags, before.tags, newest.tags) }),
  }
}

/** The practice's contacts, as the screens work on them. */
export function createPeopleApi({ practiceScope, people, keyState, mySub, afterEdit, ...deps }: PeopleApiDeps) {
  // `now` gives the time as text for the records. The number itself stays available as
  // `deps.now()`, which the consent record needs.
  const now = () => new Date(deps.now()).toISOString()
  const isOpen = () => practiceScope() && keyState() === 'ready'

  async function state(): Promise<'unavailable' | 'ready' | 'locked' | 'waiting'> {
    if (!practiceScope()) return 'unavailable'
    // The key is asked for once per call, and the state is read again afterwards. If there is
    // still no answer the call fails, so that the screen doesn't show a wrong state.
    if (keyState() === 'unanswered') await deps.askForKey()
    const held = keyState()
    if (held === 'unanswered') throw new Error('CONTACTS_NOT_READ')
    return held === 'ready' || held === 'locked' ? held : 'waiting'
  }

  async function changes(cursor: string | null): Promise<PeopleChanges> {
    if (!isOpen()) throw new Error('Contacts are locked')
    // A store that hasn't read everything tries to catch up first. If it is still incomplete but
    // has some contacts, those are shown.
    if (!(await people.isComplete())) await people.sync()
    // Until the service has answered once, an empty store doesn't mean that the practice has no contacts.
    if (!(await people.isComplete()) && (await people.list()).length === 0) throw new Error('CONTACTS_NOT_READ')
    return people.changes(cursor)
  }

  async function add(input: ContactInput, source: Record<string, unknown>, needsWay: boolean): Promise<CreatedPerson> {
    const payload = newPayload({ ...input, source }, now())
    // The check uses the payload and not the input, so a number that was dropped as invalid
    // doesn't count as a way to reach the client.
    if (needsWay && payload.phones.length + payload.emails.length === 0)
      throw new Error('A phone number or email is needed')
    try {
      const contact = await people.create(payload)
      await handOver(null, contact)
      return { ok: true, contact }
    } catch (error) {
      // A duplicate is an ordinary result that carries the existing contact. Other errors go on to
      // the caller.
      if (error instanceof ContactExistsError) return { ok: false, existing: error.existing }
      throw error
    }
  }

  /**
   * The service makes no contact whose number or address somebody has, so this one gets both afterwards. `phone` says what
   * became of the number: nobody can tell whose calls come from a shared one.
   */
  async function createSharing(
    { phones = [], emails = [], ...input }: ContactInput,
    source: Record<string, unknown> = { kind: 'manual' },
  ): Promise<CreatedPerson> {
    // The contact is made without its number and address, so `needsWay` has to be false here.
    const made = await add(input, source, false)
    if (!made.ok) return made
    // If this second step fails, the contact exists already and is returned with `phone:
    // 'missing'`. The same happens if fewer numbers were saved than were given.
    const saved = await update(made.contact.person_id, { phones, emails }).catch(() => null)
    if (!saved || saved.contact.phones.length < phones.length) return { ...made, phone: 'missing' }
    const isShared = (await sharedPhones(saved.contact.phones)).length > 0
    return { ok: true, contact: saved.contact, ...(isShared && { phone: 'shared' }) }
  }

  async function channelPrefs(to: string[]): Promise<Record<string, ChannelPref>> {
    if (!practiceScope()) return {}
    // Nobody may take a wish that can't be read for none.
    if (!isOpen()) throw new Error('Contacts are locked')
    const found: [string, ChannelPref][] = []
    for (const target of to) {
      const owners = await (target.includes('@') ? people.findAllByEmail(target) : people.findAllByPhone(target))
      // All owners of a shared number count. One with `no_texts` and one with `no_email` make it
      // `secure_only`.
      const pref = joinedPref(owners.map(channelPrefValueOf))
      if (pref !== 'none') found.push([target, pref])
    }
    return Object.fromEntries(found)
  }

  async function handOver(before: PersonRecord | null, after: PersonRecord): Promise<HandedOver> {
    // The edit is saved by now, so an error here only sets the flag and must not look like a
    // failed edit.
    const { failed } = await afterEdit(before, after).catch(() => ({ failed: true }))
    return failed ? { handover_failed: true } : {}
  }

  async function sharedPhones(phones: string[]): Promise<string[]> {
    const owners = await Promise.all(phones.map(people.findAllByPhone))
    // The contact itself is among the owners, so a number is shared from two owners on.
    return phones.filter((_phone, index) => (owners[index]?.length ?? 0) > 1)
  }

  async function update(personId: string, patch: ContactInput): Promise<(SavedPerson & HandedOver) | null> {
    const before = await people.get(personId)
    // This has to be asked before the edit. Afterwards a number that Ben leaves to Ana would have
    // one owner and no longer look shared.
    const shared = await sharedPhones(before?.phones ?? [])
    let first: PersonRecord | null = null
    const saved = await people.update(personId, (person) => {
      // The store can call this again with a newer record. The first one stays the starting point:
      // if it had A, the edit says C and the newest has A and B, the result is C and B.
      first ??= person
      return applyPatch(person, withColleaguesChanges(patch, first, person), now(), shared)
    })
    return saved && before ? { ...saved, ...(await handOver(before, saved.contact)) } : saved
  }

  /** The visit itself carries no name, and a family may share its number. */
  async function noteVisit(personId: string, visitId: string): Promise<void> {
    await people.update(personId, (person) => ({
      ...person,
      booked_visits: newestVisits(person.booked_visits, [visitId]),
    }))
  }

  async function remove(personId: string, rev?: number): Promise<void> {
    const before = await people.get(personId)
    await people.remove(personId, rev)
    // A removed contact is handed over as one that has lost all its numbers and addresses. If
    // there was none with this id, nothing follows.
    if (before) await handOver(before, { ...before, phones: [], emails: [] })
  }

  async function merge(keepId: string, dropId: string): Promise<PersonRecord & HandedOver> {
    // Only the kept contact is read, so whatever the dropped one brings along counts as newly
    // added in the handover.
    const before = await people.get(keepId)
    const merged = await people.merge(keepId, dropId)
    return { ...merged, ...(await handOver(before, merged)) }
  }

  async function recordConsent(personId: string, input: Omit<VerbalConsent, 'sub'>): Promise<PersonRecord> {
    if (!isOpen()) throw new Error('Contacts are locked')
    const number = normalizePhone(input.number)
    const person = await people.get(personId)
    // Both sides are compared in their normal form, so the way a number is written doesn't matter.
    if (!number || !person?.phones.some((phone) => normalizePhone(phone) === number))
      throw new Error('That number isn’t on this contact')
    const sub = await mySub()
    if (!sub) throw new Error('Sign in again to record consent')
    await people.applyConsent(verbalConsentRecord({ ...input, sub }, deps.now()), personId)
    // The contact is read again, since the caller needs the record with the new consent in it.
    const saved = await people.get(personId)
    if (!saved) throw new Error('contact_not_found')
    return saved
  }

  return {
    state,
    // While the contacts are closed this list is empty, whereas `changes` fails with an error.
    list: async (): Promise<PersonRecord[]> => (isOpen() ? people.list() : []),
    changes,
    channelPrefs,
    pastOwners: async (): Promise<PastOwner[]> => (isOpen() ? people.pastOwners() : []),
    create: (input: ContactInput) => add(input, { kind: 'manual' }, true),
    createSharing,
    /** Some faxes name a client without a way to reach them. */
    createFromFax(input: ContactInput, faxId: string, sharesPhone = false) {
      const source = { kind: 'fax', fax_id: faxId }
      return sharesPhone ? createSharing(input, source) : add(input, source, false)
    },
    update,
    noteVisit,
    remove,
    merge,
    recordConsent,
  }
}
