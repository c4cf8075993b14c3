import { StillUsed, type StillUsedProps } from './NeededBy.tsx'

interface AddedDaysOffProps extends Omit<StillUsedProps, 'thing'> {
  of: { kind: 'closedDays' } | { kind: 'timeOff'; lineId: string } | { kind: 'pageTimeOff'; formName: string }
  /** When the page was opened. */
  before: readonly string[] | undefined
  days: readonly string[] | undefined
}

/** Beside the days on which nobody can book: who is booked on those that were added, and where clients still can. */
export function AddedDaysOff({ of, before = [], days = [], ...props }: AddedDaysOffProps) {
  const added = days.filter((day) => !before.includes(day))
  return added.length > 0 && <StillUsed {...props} thing={{ ...of, id: added.join(), days: added }} />
}
