import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { apptInZone } from '#shared/time/day.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import type { Booked } from './bookingAttempt.ts'

const NOT_TEXTED = {
  failed: 'but the confirmation text didn’t go out. Let them know yourself.',
  unknown: 'but Kivo can’t tell whether the confirmation text went out. Look in Messages.',
}

export function useBookedToast(): (booked: Booked) => void {
  const toast = useToast()
  const zone = usePracticeZone()
  const { canSend, open } = useSendForms()
  return ({ client, at, confirmation }) => {
    const notTexted = confirmation === 'failed' || confirmation === 'unknown'
    const name = client.fullName || client.name
    if (notTexted)
      toast.warning(`${name} is booked for ${apptInZone(at, zone)}, ${NOT_TEXTED[confirmation]}`, UNTIL_READ)
    if (canSend) {
      const contact = { name, email: client.email, phone: client.phone }
      toast.success('Booked. Forms to fill out before the visit?', {
        key: `booked-${client.id}`,
        action: { label: 'Send forms', onClick: () => open({ contact, visitAt: at }) },
      })
    } else if (!notTexted) toast.success('Booked.')
  }
}
