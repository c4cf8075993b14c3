import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import type { Booked } from './bookingAttempt.ts'

const NOT_TEXTED = {
  failed: 'Booked, but the confirmation text didn’t go out. Let them know yourself.',
  unknown: 'Booked. Kivo can’t tell whether the confirmation text went out: look in Messages.',
}

export function useBookedToast(): (booked: Booked) => void {
  const toast = useToast()
  const { canSend, open } = useSendForms()
  return ({ client, at, confirmation }) => {
    const notTexted = confirmation === 'failed' || confirmation === 'unknown'
    if (notTexted) toast.warning(NOT_TEXTED[confirmation], UNTIL_READ)
    if (canSend) {
      const contact = { name: client.fullName || client.name, email: client.email, phone: client.phone }
      toast.success('Booked. Forms to fill out before the visit?', {
        key: `booked-${client.id}`,
        action: { label: 'Send forms', onClick: () => open({ contact, visitAt: at }) },
      })
    } else if (!notTexted) toast.success('Booked.')
  }
}
