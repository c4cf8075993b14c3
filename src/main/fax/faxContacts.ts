/*
 * Lists, saves and removes the offices that a practice faxes with. Their details travel sealed
 * with the practice key, so listing opens each row and saving seals the record first. Listing also
 * sets the shared features.contacts flag, which the fax core reads before it adds an office to a
 * send.
 */
import { idInPath } from '#main/core/api/paths.ts'
import {
  byName,
  type FaxAnswer,
  type FaxContact,
  type FaxContactInput,
  type FaxContactsResult,
  type FaxFeatures,
} from '#shared/practice/fax.ts'

import {
  bodyOf,
  hasRow,
  isUnsupported,
  openedIn,
  refusalFrom,
  refused,
  rowOf,
  withKey,
  writeRefusal,
  type FaxCoreDeps,
} from './faxApi.ts'
import { faxContactFromApi, faxContactRecord } from './faxRecords.ts'

const PATH = '/fax/contacts'
const pathOf = (officeId: string) => `${PATH}/${idInPath(officeId)}`

/** The offices that the practice faxes with. */
export function createFaxContacts({ request, open, seal, log }: FaxCoreDeps, features: FaxFeatures) {
  async function contacts(): Promise<FaxContactsResult> {
    const answer = await request(PATH)
    // A 404 with FAX_DISABLED also returns 'unsupported' below, but leaves the flag as it was.
    if (isUnsupported(answer)) features.contacts = false
    if (answer.status === 404) return { status: 'unsupported', items: [] }
    const { items } = bodyOf(answer)
    if (!Array.isArray(items)) {
      return { status: 'error', items: [], message: refusalFrom(answer).message ?? 'Fax contacts couldn’t load.' }
    }
    features.contacts = true
    // A row that gives no contact is dropped from the list, and doesn't fail the others.
    return { status: 'ok', items: byName(items.flatMap((row) => faxContactFromApi(row, openedIn(row, open)) ?? [])) }
  }

  async function saveContact(
    input: FaxContactInput,
    existing: { id: string; rev: number } | null,
  ): Promise<FaxAnswer<{ contact: FaxContact; created: boolean }>> {
    const record = faxContactRecord(input)
    // One empty result covers both problems, so the name is looked at again: "  " gives
    // NAME_REQUIRED, and any other name means that the number was at fault.
    if (!record) return refused(input.name.trim() ? 'INVALID_FAX_NUMBER' : 'NAME_REQUIRED')
    const sealed = withKey(() => seal(record))
    if (!sealed) return refused('NO_PRACTICE_KEY')
    // The service finds an office that it already has by the plain number.
    const body = { ...sealed, fax_number: record.fax_number }
    const answer = existing
      ? await request(pathOf(existing.id), { method: 'PUT', body: { ...body, if_rev: existing.rev }, usable: hasRow })
      : await request(PATH, { method: 'POST', body: { ...body, source: 'manual' }, usable: hasRow })

    const row = rowOf(answer)
    const wasKnown = !existing && bodyOf(answer).created === false
    // If the service already had the office, its stored details win over the typed ones. The typed
    // record is used when those can't be opened, and for a new or edited office.
    const contact = faxContactFromApi(row, (wasKnown && openedIn(row, open)) || record)
    if (!contact) return writeRefusal(answer, 'FAX_CONTACT_FAILED')
    log(existing ? 'fax_contact_updated' : 'fax_contact_added', { id: contact.id })
    return { ok: true, contact, created: !existing && !wasKnown }
  }

  async function removeContact(officeId: string): Promise<FaxAnswer> {
    const answer = await request(pathOf(officeId), { method: 'DELETE' })
    if (answer.outcome !== 'done') return writeRefusal(answer)
    log('fax_contact_deleted', { id: officeId })
    return { ok: true }
  }

  return { contacts, saveContact, removeContact }
}
