import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'

import type { ScheduleItem } from './scheduleItems.ts'

/**
 * Visits stay booked when their clinician leaves the practice. Null for all others, and while only the members of this
 * computer's lines are known, which have ids in place of addresses.
 */
export function useLeaverNote(visits: readonly ScheduleItem[]): (visit: ScheduleItem) => string | null {
  const { data: users = [] } = usePracticeUsers(visits.some(({ clinicianSub }) => clinicianSub))
  const isWhole = users.some(({ user_id, email }) => email !== user_id)
  return ({ clinicianSub }) =>
    isWhole && clinicianSub && users.every(({ user_id }) => user_id !== clinicianSub)
      ? 'With somebody who has left'
      : null
}
