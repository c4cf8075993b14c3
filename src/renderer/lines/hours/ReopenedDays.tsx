import { useState } from 'react'

import { StillUsed } from '#renderer/data/needs/NeededBy.tsx'
import { practiceToday } from '#shared/lines/lineRouting.ts'
import { daysClosedFrom, type PracticeHours } from '#shared/lines/practiceHours.ts'
import { useNow } from '#ui/useNow.ts'

/** Where nobody can book although the practice is open again, on all days that were closed since this was mounted. */
export function ReopenedDays({ hours, unsaved = false }: { hours: PracticeHours; unsaved?: boolean }) {
  const today = practiceToday(hours, useNow().getTime())
  const closed = daysClosedFrom(hours, today)
  const [seen, setSeen] = useState<readonly string[]>(closed)
  if (closed.some((day) => !seen.includes(day))) setSeen([...new Set([...seen, ...closed])])
  const days = seen.filter((day) => day >= today && !closed.includes(day))
  return days.length > 0 && <StillUsed unsaved={unsaved} thing={{ kind: 'reopenedDays', id: days.join(), days }} />
}
