import { callContact } from '#renderer/calls/place/placeCall.ts'
import { usePlaceCall } from '#renderer/calls/place/usePlaceCall.ts'
import { useLoad } from '#renderer/data/useLoad.ts'
import { STATUS_LABEL } from '#shared/contacts.ts'
import type { LineRecord } from '#shared/lines.ts'
import { samePhone } from '#shared/phone.ts'

async function contactStatusOf(phone: string): Promise<string | null> {
  if ((await window.kivo.people.state()) !== 'ready') return null
  const person = (await window.kivo.people.list()).find(({ phones }) => phones.some((one) => samePhone(one, phone)))
  return person ? STATUS_LABEL[person.status] : null
}

async function savedContactOf(phone: string): Promise<{ name: string; status: string | null } | null> {
  const card = await window.kivo.contacts.getByPhone(phone)
  return card && { name: card.display_name || phone, status: await contactStatusOf(phone).catch(() => null) }
}

/** Null while the number isn't known to be in Contacts. */
export function useSavedContact(phone: string | null | undefined) {
  const { data } = useLoad({
    key: ['messages', 'savedVisitor', phone ?? null],
    load: async () => (phone ? savedContactOf(phone) : null),
    live: { signals: ['people'], pageEvents: ['kivo-contacts-changed'], pollMs: false },
  })
  return data ?? null
}

export function useCallVisitor(lines: readonly LineRecord[]): (phone: string) => void {
  const place = usePlaceCall()
  return (phone) =>
    void place(
      callContact(
        phone,
        lines.map(({ id }) => id),
      ),
    )
}
