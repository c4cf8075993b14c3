import { StillUsed } from './NeededBy.tsx'

interface AddedDaysOffProps {
  of: { kind: 'closedDays' } | { kind: 'timeOff'; lineId: string } | { kind: 'pageTimeOff'; formName: string }
  /** When the page was opened. */
  before: readonly string[] | undefined
  days: readonly string[] | undefined
  /** Another page would lose the change. */
  unsaved?: boolean
}

/** Beside the days on which nobody can book: who is booked on those that were added, and where clients still can. */
export function AddedDaysOff({ of, before = [], days = [], unsaved = false }: AddedDaysOffProps) {
  const added = days.filter((day) => !before.includes(day))
  return added.length > 0 && <StillUsed unsaved={unsaved} thing={{ ...of, id: added.join(), days: added }} />
}
