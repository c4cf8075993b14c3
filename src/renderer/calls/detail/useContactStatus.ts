import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { STATUS_LABEL } from '#shared/clients/contacts.ts'
import { samePhone } from '#shared/clients/phone.ts'
import { MINUTE_MS } from '#shared/time/day.ts'

async function readStatuses() {
  const { people } = window.kivo
  if ((await people.state()) !== 'ready') return []
  return (await people.list()).map(({ phones, status }) => ({ phones, status }))
}

/** "Not contacted", "Scheduled" and so on; empty for a stranger, and where the practice keeps no contact statuses. */
export function useContactStatus(phone: string): string {
  const { data } = useLoad({
    key: ['contacts', 'statuses'],
    load: readStatuses,
    live: { signals: ['people'], pageEvents: ['kivo-contacts-changed'], focus: false, pollMs: false },
    freshMs: MINUTE_MS,
  })
  const person = data?.find(({ phones }) => phones.some((own) => samePhone(own, phone)))
  return person ? STATUS_LABEL[person.status] : ''
}
