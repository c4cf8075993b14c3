import { useMemo } from 'react'

import { fullName } from '#shared/clients/contacts.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { andList } from '#shared/values/words.ts'

import type { Entry } from './directory.ts'
import { useDirectory } from './useDirectory.ts'

interface Client {
  /** The contact's, where it is known. */
  id?: string | undefined
  name?: string | null | undefined
  phone: string | null | undefined
}

/**
 * Who else reads what is sent to a client's phone: "Rosa Diaz has this number too." Null if nobody is known to. Without an id and a
 * name, all who share it.
 */
export function useSharersNote({ id, name = null, phone }: Client): string | null {
  const { data: directory } = useDirectory()
  return useMemo(() => {
    const owners =
      directory?.entries.filter(
        ({ contact }) => fullName(contact) !== '' && contact.phones.some((theirs) => samePhone(theirs, phone)),
      ) ?? []
    const isOther = (one: Entry) => (id ? one.key !== id && one.name !== name : !mayBeSamePerson(one.name, name))
    const others = id || name ? owners.filter(isOther) : owners.length > 1 ? owners : []
    if (others.length === 0) return null
    const who = `${andList(others.map((one) => one.name))} ${others.length > 1 ? 'have' : 'has'}`
    return `${who} this number${id || name ? ' too' : ''}.`
  }, [directory, id, name, phone])
}
