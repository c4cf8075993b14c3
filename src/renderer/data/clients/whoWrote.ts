import { useMemo } from 'react'

import { tidyPayer } from '#shared/clients/contactPayments.ts'
import { fullName, type PersonRecord } from '#shared/clients/contacts.ts'
import { mayBeNamed } from '#shared/clients/nameSearch.ts'
import { phoneKey, samePhone } from '#shared/clients/phone.ts'
import { phonesEverOf, wasTheirsOf, type PastOwner } from '#shared/clients/phoneOwners.ts'
import { hadEmail, sameEmail } from '#shared/clients/sameEmail.ts'
import type { FormsInboxRow } from '#shared/forms/formsInbox.ts'
import { fold } from '#shared/values/words.ts'

import { useDirectory } from './useDirectory.ts'
import { usePastOwners } from './usePastOwners.ts'

/** What somebody told the practice about themselves, in a form or in the chat on its website. */
export interface Sender {
  name: string | null
  phone: string | null
  email: string | null
  /** Epoch milliseconds. */
  at: number
  /** The contact may have been made from one of them. */
  submissionIds?: readonly string[]
}

/** Two contacts may be for the same person, one with the phone and one with the address. Whoever shares either is another. */
const areTwoPeople = (one: PersonRecord, other: PersonRecord): boolean =>
  one.phones.some((phone) => other.phones.some((own) => samePhone(own, phone))) ||
  one.emails.some((email) => other.emails.some((own) => sameEmail(own, email)))

/** Families share phones and addresses, so among those who have it the name decides. */
export function whoMayHaveWritten(
  { name, phone, email, at, submissionIds = [] }: Sender,
  contacts: readonly PersonRecord[],
  owners: readonly PastOwner[],
): PersonRecord[] {
  const made = contacts.find(({ source }) => submissionIds.some((id) => id === source?.submission_id))
  if (made) return [made]
  const key = phoneKey(phone)
  const hadPhone = (contact: PersonRecord) =>
    key.length === 10 &&
    phonesEverOf(contact).some((own) => own.endsWith(key)) &&
    wasTheirsOf(contact, owners)(phone, at, name)
  /** A parent, say, writes from a phone or an address of their own, in the client's name. */
  function isPaidFrom({ usually_paid_by, former_payer_phones = [] }: PersonRecord): boolean {
    if (!name) return false
    const payer = usually_paid_by ? tidyPayer(usually_paid_by) : null
    return [payer?.phone, ...former_payer_phones].some((own) => samePhone(own, phone)) || sameEmail(payer?.email, email)
  }

  const fitting = contacts.filter(
    (contact) =>
      (hadPhone(contact) || isPaidFrom(contact) || hadEmail(contact, email, at)) && mayBeNamed(contact, name),
  )
  const exact = fitting.filter((contact) => name && fold(fullName(contact)) === fold(name.trim()))
  return exact.length > 0 ? exact : fitting
}

/** Undefined unless it is certain which contact that is. */
export function whoWrote(
  ...[sender, contacts, owners]: Parameters<typeof whoMayHaveWritten>
): PersonRecord | undefined {
  const [found, ...others] = whoMayHaveWritten(sender, contacts, owners)
  if (!found) return undefined
  const isCertain = others.every((other) => mayBeNamed(other, fullName(found) || null) && !areTwoPeople(other, found))
  return isCertain ? found : undefined
}

/** The contact of whoever wrote, if it is certain which one that is. `sender` must keep its identity. */
export function useWhoWrote(sender: Sender): PersonRecord | undefined {
  const entries = useDirectory().data?.entries
  const owners = usePastOwners()
  return useMemo(() => {
    const contacts = entries?.map(({ contact }) => contact)
    return contacts && whoWrote(sender, contacts, owners)
  }, [sender, entries, owners])
}

/** The forms that a client sent in. Few match them alone, and only those are compared with everybody. */
export function formsOf(
  client: PersonRecord,
  forms: readonly FormsInboxRow[],
  contacts: readonly PersonRecord[],
  owners: readonly PastOwner[],
): FormsInboxRow[] {
  const writerOf = (form: FormsInboxRow, among: readonly PersonRecord[]) =>
    whoWrote({ ...form, at: form.received_at, submissionIds: [form.submission_id] }, among, owners)?.person_id
  return forms.filter((form) => writerOf(form, [client]) && writerOf(form, contacts) === client.person_id)
}

/** For work that may begin before a screen has read the contacts. */
export async function findWhoWrote(sender: Sender): Promise<PersonRecord | undefined> {
  const { people } = window.kivo
  return whoWrote(sender, ...(await Promise.all([people.list(), people.pastOwners()])))
}
