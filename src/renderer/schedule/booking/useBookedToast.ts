/*
 * Tells the user how a booking went, and follows up on the client's forms. A missing or doubtful
 * confirmation text is warned about first; then, if forms can be sent, the client's forms are read
 * and the toast offers to send some, to check their due date, or just says that it is booked.
 */
import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { withTimeout } from '#renderer/data/reading/withTimeout.ts'
import { navigateTo } from '#renderer/frame/shell/navigation.ts'
import { apptInZone } from '#shared/time/day.ts'
import { firstName, possessive } from '#shared/values/words.ts'
import { UNTIL_READ, useToast } from '#ui/useToast.ts'

import type { Booked } from './bookingAttempt.ts'

const NOT_TEXTED = {
  failed: 'but the confirmation text didn’t go out. Let them know yourself.',
  unknown: 'but Kivo can’t tell whether the confirmation text went out. Look in Messages.',
}

export function useBookedToast(): (booked: Booked) => void {
  const toast = useToast()
  const zone = usePracticeZone()
  const { canSend, open, toFillOut } = useSendForms()

  async function tell({ client, at, confirmation }: Booked) {
    const notTexted = confirmation === 'failed' || confirmation === 'unknown'
    const name = client.fullName || client.name
    if (notTexted)
      toast.warning(`${name} is booked for ${apptInZone(at, zone)}, ${NOT_TEXTED[confirmation]}`, UNTIL_READ)
    // After a warning that already says the client is booked, a second plain toast would add
    // nothing.
    const tellBooked = () => void (notTexted || toast.success('Booked.'))
    if (!canSend) return tellBooked()

    const contact = { name, email: client.email, phone: client.phone }
    // Taken before the wait, so that a session which changed meanwhile gets no toast about the
    // earlier one's client.
    const isCurrent = sameSession()
    // A read that fails or times out counts as no forms, so the toast offers to send them.
    const forms = await withTimeout(toFillOut(contact, at)).catch(() => [])
    if (!isCurrent()) return
    const key = `booked-${client.id}`
    // One form that isn't due for this visit is enough to ask for a check.
    const toCheck = forms.find(({ isDueForVisit }) => !isDueForVisit)
    if (forms.length === 0)
      toast.success('Booked. Forms to fill out before the visit?', {
        key,
        action: { label: 'Send forms', onClick: () => open({ contact, visitAt: at }) },
      })
    else if (toCheck)
      toast.success(`Booked. Check when ${possessive(firstName(name) ?? name)} forms are due.`, {
        key,
        action: { label: 'Open', onClick: () => navigateTo(`/forms/sent/${encodeURIComponent(toCheck.id)}`) },
      })
    else tellBooked()
  }

  return (booked) => void tell(booked)
}
