import { callContact } from '#renderer/calls/place/placeCall.ts'
import { usePlaceCall } from '#renderer/calls/place/usePlaceCall.ts'
import { findWhoWrote } from '#renderer/data/clients/whoWrote.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { displayName, STATUS_LABEL } from '#shared/clients/contacts.ts'
import type { LineRecord } from '#shared/lines/lines.ts'

import type { VisitorDetails } from './webChatWords.ts'

interface SavedContact {
  /** Null in the line-only build, and while the contacts can't be read. */
  personId: string | null
  name: string
  status: string | null
}

/** A family shares a phone, so the number alone may be somebody else's. */
async function savedContactOf(visitor: VisitorDetails): Promise<SavedContact | null> {
  if ((await window.kivo.people.state().catch(() => null)) === 'ready') {
    const person = await findWhoWrote({ ...visitor, name: visitor.name || null })
    return person
      ? { personId: person.person_id, name: displayName(person), status: STATUS_LABEL[person.status] }
      : null
  }
  const card = visitor.phone ? await window.kivo.contacts.getByPhone(visitor.phone) : null
  return card && { personId: null, name: card.display_name || visitor.phone || '', status: null }
}

/** Null while the visitor isn't known to be in Contacts. */
export function useSavedContact(visitor: VisitorDetails | undefined): SavedContact | null {
  const { data } = useLoad({
    key: ['messages', 'savedVisitor', visitor ?? null],
    load: async () => (visitor ? savedContactOf(visitor) : null),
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
