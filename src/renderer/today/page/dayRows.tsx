// The rows of the day that can't be marked done.
import { useAction } from '#renderer/data/saving/useAction.ts'
import { useLeaverNote } from '#renderer/data/visits/useLeaverNote.ts'
import { appointmentPath } from '#renderer/frame/shell/navigation.ts'
import type { ClosedLineRow } from '#renderer/lines/closed/closedLineRows.ts'
import type { E911Row } from '#renderer/lines/emergency/e911State.ts'
import { spineWhen, type AiTodayRow, type VisitRow } from '#renderer/today/day/dayModel.ts'
import { callPath } from '#shared/calls/callHistory.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import { otherClock } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { CalendarIcon, CalendarXIcon, DoorClosedIcon, SirenIcon, VideoIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import { linePath } from './todayRules.ts'
import type { RowContext } from './useRowNames.ts'

/**
 * Builds the two props that make a row open: the same callback goes to the row itself and to the
 * quiet button shown on hover, so both lead to one place.
 */
const opening = (onOpen: () => void) => ({
  onOpen,
  hoverActions: (
    <SpineAction tone="quiet" onClick={onOpen}>
      Open
    </SpineAction>
  ),
})

/**
 * The button opens the details tab of the line, so for a line with id 7 it goes to
 * /lines/7/details. The status is attention whatever the tone of the row.
 */
export const EmergencyRow = ({ row, context }: { row: E911Row; context: RowContext }) => (
  <SpineRow
    id={row.key}
    status="attention"
    icon={SirenIcon}
    title={row.title}
    subtitle={dots(row.detail, row.lineName)}
    action={<SpineAction onClick={() => context.onNavigate(linePath(row.lineId, 'details'))}>Fix 911</SpineAction>}
  />
)

/**
 * Reopening happens in place, without leaving Today. The row doesn't hide itself afterwards: it
 * stays for as long as its parent passes it in.
 */
export function ClosedRow({ row, reopen }: { row: ClosedLineRow; reopen: (lineId: string) => Promise<void> }) {
  // While busy is set the button is disabled, so a second press can't send the same line again.
  const { run, busy } = useAction(reopen, { check: ['lines'], failure: 'Couldn’t open the line. Try again.' })
  return (
    <SpineRow
      id={row.key}
      status="attention"
      icon={DoorClosedIcon}
      title={row.title}
      subtitle={row.detail}
      action={
        <SpineAction disabled={busy} onClick={() => run(row.lineId)}>
          Open line
        </SpineAction>
      }
    />
  )
}

/**
 * The name is looked up for the moment of the call, so a number that has since changed hands still
 * shows who had it then. Without a phone the title says "a caller".
 */
export const AiRow = ({ row, context: { names, now, onNavigate } }: { row: AiTodayRow; context: RowContext }) => (
  <SpineRow
    id={row.key}
    kind="ai"
    {...spineWhen(row.at, now)}
    title={`Kivo answered ${row.phone ? names.person(row.phone, row.at) : 'a caller'}`}
    subtitle={dots(row.detail, names.lineAmongSeveral(row.lineId))}
    {...opening(() => onNavigate(callPath(row.callId)))}
  />
)

/**
 * The title takes the first that isn't empty: the name on the visit, whoever had the phone when
 * the visit was made, then "Client". A missing or unreadable createdAt parses to NaN, which is
 * falsy, so the start of the visit serves as the moment instead.
 */
export function VisitSpineRow({
  row,
  context: { names, now, zone, onNavigate },
}: {
  row: VisitRow
  context: RowContext
}) {
  const { id, start, createdAt, clientName, clientPhone } = row.item
  // The hook takes a list and returns a lookup, so this row passes a list of one and asks for that
  // same item.
  const leaverNote = useLeaverNote([row.item])(row.item)
  return (
    <SpineRow
      id={row.key}
      kind="visit"
      {...spineWhen(start, now)}
      status={row.status}
      icon={row.status === 'attention' ? CalendarXIcon : row.video ? VideoIcon : CalendarIcon}
      title={
        eitherName(clientName) ||
        (clientPhone && names.person(clientPhone, Date.parse(createdAt ?? '') || start)) ||
        'Client'
      }
      subtitle={dots(row.detail, leaverNote, otherClock(start, zone))}
      {...opening(() => onNavigate(appointmentPath(id, start)))}
    />
  )
}
