/*
 * Brings the separate loads about a line's calls together with the person's own pause and the
 * state of this computer. Each load finishes or fails by itself, so a value can be missing while
 * others are there, and the Unread flags tell a failure from waiting. LineSpineView calls this
 * once and passes the result down.
 */
import { pausedUntil } from '#renderer/account/profileCopy.ts'
import { useMyCalls } from '#renderer/account/useMyCalls.ts'
import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { namesOf } from '#renderer/lines/lineWords.ts'
import { computerRing, withMyPause } from '#renderer/lines/routing/whoRings.ts'
import { useAiOff } from '#renderer/lines/useAiOff.ts'
import { usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { useRinging } from '#renderer/lines/useRinging.ts'
import { useScreening } from '#renderer/lines/useScreening.ts'
import { useThisComputer } from '#renderer/lines/useThisComputer.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { useNow } from '#ui/useNow.ts'

export type LineFacts = ReturnType<typeof useLineFacts>

/** Everything besides the line itself that decides what happens to its calls. */
export function useLineFacts(line: ServerLine) {
  const now = useNow().getTime()
  const hoursLoad = usePracticeHours()
  const ringingLoad = useRinging(line.id)
  const myCalls = useMyCalls()
  const computer = useThisComputer()
  const nameOf = namesOf(usePracticeUsers().data)
  const aiOff = useAiOff([line.id]).isOff(line.id)

  const screeningLoad = useScreening(line.id)

  // Null both before the hours are loaded and when none are saved. hoursNotSet tells these apart
  // by asking for data first: it is false while loading, and true for data without hours.
  const hours = hoursLoad.data?.hours ?? null
  const stored = ringingLoad.data ?? null
  // Lays the person's own pause over the stored record. ringingLoad keeps the record without it,
  // and that is the one MyDevices changes.
  const ringing = stored && myCalls ? withMyPause(stored, myCalls.paused_until) : stored
  return {
    now,
    zone: usePracticeZone(),
    nameOf,
    hours,
    hoursNotSet: !!hoursLoad.data && !hours,
    hoursUnread: hoursLoad.failed,
    ringing,
    ringingLoad,
    aiOff,
    screening: screeningLoad.data,
    screeningUnread: screeningLoad.failed,
    reloadScreening: screeningLoad.reload,
    myCalls,
    paused: pausedUntil(myCalls, now) !== null,
    deviceId: computer.deviceId,
    computerRing: computerRing(line, { computer, ringing, hours, now }),
  }
}
