import { useMemo } from 'react'

import { fullName } from '#shared/clients/contacts.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { sameEmail } from '#shared/clients/sameEmail.ts'
import { andList } from '#shared/values/words.ts'

import { useDirectory } from './useDirectory.ts'

interface Client {
  /** The contact's, where it is known. */
  id?: string | undefined
  name: string | null | undefined
  /** Where something is sent: one of the two. */
  phone?: string | null | undefined
  email?: string | null | undefined
}

/** Who else reads what is sent to a client: "Rosa Diaz has this number too." Null if nobody is known to. */
export function useSharersNote({ id, name = null, phone, email }: Client): string | null {
  const { data: directory } = useDirectory()
  return useMemo(() => {
    const others = directory?.entries.filter(
      (one) =>
        // First what is quick to compare: the sheet that sends forms asks at each key.
        (one.contact.phones.some((theirs) => samePhone(theirs, phone)) ||
          one.contact.emails.some((theirs) => sameEmail(theirs, email))) &&
        fullName(one.contact) !== '' &&
        (id ? one.key !== id && one.name !== name : !mayBeSamePerson(one.name, name)),
    )
    if (!others || others.length === 0) return null
    return `${andList(others.map((one) => one.name))} ${others.length > 1 ? 'have' : 'has'} this ${email ? 'email' : 'number'} too.`
  }, [directory, id, name, phone, email])
}
