/*
 * Lists people for whom the group text is not enough, grouped by the reason, so that staff know
 * whom to call or what to check. Each group is a titled list that vanishes when it is empty, so
 * with nothing to report the output is blank.
 */
import { GroupAlert, GroupHint } from './GroupPane.tsx'
import type { Untold } from './untold.ts'
import { useAdminsOnlyNote } from './useAdminsOnlyNote.ts'

/**
 * Plain strings may repeat, for instance two people of the same name, so the index is the key.
 */
function People({ title, people }: { title: string; people: string[] }) {
  if (people.length === 0) return null
  return (
    <div>
      <GroupHint>{title}</GroupHint>
      <ul className="kivo-text-quiet kivo-group-pane__untold" aria-label={title}>
        {people.map((person, index) => (
          <li key={index}>{person}</li>
        ))}
      </ul>
    </div>
  )
}

export const StayingPeople = ({ staying }: Pick<Untold, 'staying'>) => (
  <People title="This doesn’t cancel their visits. Cancel them in Schedule:" people={staying} />
)

/** Whom somebody has to call. */
export function UntoldPeople({ missed, late, sharing, perhaps, otherClock, incomplete }: Untold) {
  // The first four lists ask for a call and decide whether the note is wanted. People in
  // otherClock do not count: with 4 of them and the other lists empty, the sum is 0 and the hook
  // gets false.
  const adminsOnly = useAdminsOnlyNote(missed.length + late.length + sharing.length + perhaps.length > 0)
  return (
    <>
      <People title="They don’t get this text. Call them:" people={missed} />
      <People title="This text may reach them too late. Call them:" people={late} />
      <People title="One text goes to each phone and names one visit. Tell them the others:" people={sharing} />
      <People
        title="Their visit names no clinician on your team, so they may not get this text. Call them if they come to see this clinician:"
        people={perhaps}
      />
      {adminsOnly && <GroupHint>{adminsOnly}</GroupHint>}
      <People title="Their calendar is in another time zone, so the text may name another hour:" people={otherClock} />
      {incomplete && (
        <GroupAlert>Some calendars couldn’t be read. Look at the schedule for others who are booked.</GroupAlert>
      )}
    </>
  )
}
