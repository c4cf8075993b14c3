import { whoMayHaveWritten } from '#renderer/data/clients/whoWrote.ts'
import { openContactOf } from '#renderer/frame/shell/openContactOf.ts'
import type { BookingClient } from '#renderer/schedule/booking/bookingAttempt.ts'
import { fullName } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { fold } from '#shared/values/words.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

/** Visits that the team books carry no name: the schedule takes it from Contacts, where many on the waitlist aren't yet. */
export function useUnsavedNotice(): (booked: BookingClient) => Promise<void> {
  const toast = useToast()
  return async ({ fullName: name, phone, email }) => {
    const { people } = window.kivo
    if (!name || (await people.state().catch(() => null)) !== 'ready') return
    const client = { name, phone, email, at: Date.now() }
    const [contacts, owners] = await Promise.all([people.list(), people.pastOwners()])
    if (whoMayHaveWritten(client, contacts, owners).length > 0) return
    // Many call from another phone than the one that they gave the practice.
    const namesake = contacts.find((contact) => fold(fullName(contact)) === fold(name.trim()))
    toast.warning(`${name} isn’t in Contacts with ${formatPhone(phone)}, so the schedule doesn’t show their name.`, {
      ...UNTIL_READ,
      action: {
        label: namesake ? 'Open contact' : 'Add to Contacts',
        onClick: () => openContactOf(client, namesake?.person_id, phone),
      },
    })
  }
}
