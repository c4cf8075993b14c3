import { leaverOf, ownersByPhone } from '#shared/clients/phoneOwners.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { bookedAt, type ScheduleItem } from './scheduleItems.ts'

/** A visit with the phone number that its client has now. */
export interface VisitNow extends ScheduleItem {
  /** The number with which it was booked. Absent while it is still the client's. */
  gaveUp?: { phone: string; until: number }
}

export async function withPhonesNow(visits: readonly ScheduleItem[]): Promise<VisitNow[]> {
  const ownersOf = ownersByPhone(await window.kivo.people.pastOwners())
  return visits.map((visit) => {
    const { clientPhone: phone, clientName } = visit
    const leaver = leaverOf(ownersOf(phone), phone, bookedAt(visit), clientName)
    if (!phone || !leaver) return visit
    return { ...visit, clientPhone: leaver.phoneNow || null, gaveUp: { phone, until: leaver.until } }
  })
}

/**
 * Where a group text of that moment reached the client. Null for whoever had given up the number by then, or did so within a day:
 * a wrong number is corrected once a stranger has answered the text.
 */
export const phoneAt = ({ clientPhone, gaveUp }: VisitNow, at: number): string | null =>
  gaveUp ? (gaveUp.until > at + DAY_MS ? gaveUp.phone : null) : clientPhone
