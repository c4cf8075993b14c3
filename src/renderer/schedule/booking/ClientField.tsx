/*
 * Turns the contacts directory into a searchable list with an entry for each usable phone number,
 * and hands the chosen entry to the parent. The parent keeps the choice: given a client, the field
 * shows a card whose cross passes null and so brings the search back. Typed text goes through
 * searchPeople, which is why the select's own filter is off.
 */
import { Select } from 'antd'
import { useMemo, useState } from 'react'

import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { displayName, fullName, STATUS_LABEL } from '#shared/clients/contacts.ts'
import { searchPeople } from '#shared/clients/nameSearch.ts'
import { formatPhone, toE164Number } from '#shared/clients/phone.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Avatar } from '#ui/Avatar.tsx'
import { ErrorLine } from '#ui/ErrorLine.tsx'
import { XIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { BookingClient } from './bookingAttempt.ts'

interface ClientFieldProps {
  /**
   * Null means no one is chosen yet and shows the search.
   */
  client: BookingClient | null
  onChange: (client: BookingClient | null) => void
}

export function ClientField({ client, onChange }: ClientFieldProps) {
  const { data, failed, reload } = useDirectory()
  // Stays undefined until the directory has loaded. The empty fallback sits inside the memo below,
  // as a new array made here on each render would defeat it.
  const entries = data?.entries
  const [typed, setTyped] = useState('')
  // Rebuilt when the directory changes and not on each keystroke; typing reruns the search alone.
  const clients = useMemo(
    () =>
      (entries ?? []).flatMap(({ contact }) => {
        const [id, name, email] = [contact.person_id, displayName(contact), contact.emails[0] ?? null]
        // A number that can't be converted gives an empty list, which flatMap drops. The place
        // counted below is therefore the place among the numbers that remain.
        const phones = contact.phones.flatMap((phone) => toE164Number(phone) ?? [])
        // Reminders go to the number that is chosen, and a child's may be those of two parents.
        return (phones.length > 0 ? phones : ['']).map((phone, place) => {
          // With two usable numbers, the first entry (place 0) gets the email and the second
          // (place 1) gets null. A contact without a number still gets one entry, at place 0 with
          // an empty phone.
          const person: BookingClient = {
            id,
            name,
            phone,
            // A partner with a phone of their own hardly reads it, and their visit may be a secret.
            email: place === 0 ? email : null,
            status: kivoConfig.practiceScope ? STATUS_LABEL[contact.status] : '',
            fullName: fullName(contact),
          }
          // Whoever isn't listed would be added a second time.
          const label = dots(name, formatPhone(phone) || 'Add a phone number in Contacts first')
          // The id alone would repeat for a contact with two numbers, so the phone is part of the
          // value. An entry without a phone is listed but can't be chosen.
          return { value: `${id} ${phone}`, label, disabled: !phone, person }
        })
      }),
    [entries],
  )
  // Each entry is searched by its own number, so a number finds the entry it belongs to, while a
  // name finds all the entries of that person.
  const options = useMemo(
    () => searchPeople(clients, typed, ({ person }) => ({ name: person.name, phones: [person.phone] })),
    [clients, typed],
  )

  // The order matters: with clients present, an empty result means the search missed. Without
  // them, the reason is a directory that failed or is loading, then one that isn't open, and last
  // one with no contacts.
  function withoutMatch(): string {
    if (clients.length > 0) return 'No one by that name'
    if (!data) return failed ? 'Contacts couldn’t load' : 'Loading contacts…'
    return data.state === 'locked' || data.state === 'waiting'
      ? 'Contacts aren’t open on this computer yet'
      : 'Add the client in Contacts first'
  }

  return (
    <div className="kivo-schedule__field">
      <p className="kivo-schedule__label">Client</p>
      {client ? (
        <div className="kivo-schedule__card">
          <Avatar name={client.name} tone="soft" size={36} />
          <p className="kivo-schedule__lines">
            <strong>{client.name}</strong>
            <small>{dots(formatPhone(client.phone), client.status)}</small>
          </p>
          <ActionButton look="icon" aria-label="Choose another client" autoFocus onClick={() => onChange(null)}>
            <XIcon size={16} />
          </ActionButton>
        </div>
      ) : (
        <Select<string, (typeof options)[number]>
          aria-label="Client"
          placeholder="Search contacts"
          autoFocus
          showSearch={{ onSearch: setTyped, filterOption: false }}
          options={options}
          notFoundContent={withoutMatch()}
          onSelect={(_id, { person }) => onChange(person)}
        />
      )}
      {failed && (
        <ErrorLine>
          Couldn’t load your contacts. <LinkButton onClick={() => void reload()}>Try again</LinkButton>
        </ErrorLine>
      )}
    </div>
  )
}
