import { leaverOf, ownersByPhone } from '#shared/clients/phoneOwners.ts'

import { bookedAt, type ScheduleItem } from './scheduleItems.ts'

/** A visit with the phone number that its client has now. */
export interface VisitNow extends ScheduleItem {
  /** The number with which it was booked. Absent while it is still the client's. */
  gaveUp?: string
}

export async function withPhonesNow(visits: readonly ScheduleItem[]): Promise<VisitNow[]> {
  const ownersOf = ownersByPhone(await window.kivo.people.pastOwners())
  return visits.map((visit) => {
    const { clientPhone: phone, clientName } = visit
    const leaver = leaverOf(ownersOf(phone), phone, bookedAt(visit), clientName)
    if (!phone || !leaver) return visit
    return { ...visit, clientPhone: leaver.phoneNow || null, gaveUp: phone }
  })
}
