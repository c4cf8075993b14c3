import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { isWholeTeam } from '#shared/clients/contacts.ts'

import type { ScheduleItem } from './scheduleItems.ts'

/** Visits stay booked when their clinician leaves the practice. Null for all others, and while the team isn't known. */
export function useLeaverNote(visits: readonly ScheduleItem[]): (visit: ScheduleItem) => string | null {
  const { data: users = [] } = usePracticeUsers(visits.some(({ clinicianSub }) => clinicianSub))
  return ({ clinicianSub }) =>
    isWholeTeam(users) && clinicianSub && users.every(({ user_id }) => user_id !== clinicianSub)
      ? 'With somebody who has left'
      : null
}
