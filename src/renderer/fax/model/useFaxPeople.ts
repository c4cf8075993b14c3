import { useMemo } from 'react'

import { useDirectory } from '#renderer/data/clients/useDirectory.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { clinicianOptions } from '#shared/clients/contacts.ts'

const NONE: never[] = []

/** The practice's clients and members, whom faxes name by id. */
export function useFaxPeople() {
  const { data: directory, reload: reloadPeople } = useDirectory()
  const { data: users = NONE } = useLoad({
    key: ['contacts', 'members'],
    load: async () => clinicianOptions(await window.kivo.users.list()),
  })
  const entries = directory?.entries
  const people = useMemo(() => entries?.map(({ contact }) => contact) ?? NONE, [entries])
  // While the contacts are locked or still waiting for their key, a client who is missing has not been deleted.
  return { people, peopleLoaded: directory?.state === 'ready', users, reloadPeople }
}
