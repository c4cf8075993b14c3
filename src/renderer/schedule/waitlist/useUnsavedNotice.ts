import { whoMayHaveWritten } from '#renderer/data/clients/whoWrote.ts'
import { openContactOf } from '#renderer/frame/shell/openContactOf.ts'
import type { BookingClient } from '#renderer/schedule/booking/bookingAttempt.ts'
import { useToast } from '#ui/useToast.ts'

/** Visits that the team books carry no name: the schedule takes it from Contacts, where many on the waitlist aren't yet. */
export function useUnsavedNotice(): (booked: BookingClient) => Promise<void> {
  const toast = useToast()
  return async ({ fullName: name, phone, email }) => {
    const { people } = window.kivo
    if (!name || (await people.state().catch(() => null)) !== 'ready') return
    const client = { name, phone, email, at: Date.now() }
    const [contacts, owners] = await Promise.all([people.list(), people.pastOwners()])
    if (whoMayHaveWritten(client, contacts, owners).length > 0) return
    toast.warning(`${name} isn’t in Contacts, so the schedule doesn’t show their name.`, {
      seconds: 0,
      action: { label: 'Add to Contacts', onClick: () => openContactOf(client, undefined, phone) },
    })
  }
}
