/*
 * Builds the rows for times that opened up and the dialog that offers one to the waitlist.
 * Pressing the offer button stores that opening as the target, and the dialog is drawn from the
 * target, not from the list. If the dialog reports an older server, it closes, the waitlist opens,
 * and from then on the rows lead only there. The rest of what useWaitlistOpenings returns is
 * passed through.
 */
import { Suspense, useState } from 'react'

import { onFirstUse } from '#renderer/frame/onFirstUse.tsx'
import { settleWaitlistOpening } from '#renderer/schedule/waitlist/waitlistAttention.ts'
import { spineWhen } from '#renderer/today/day/dayModel.ts'
import { useWaitlistOpenings, type WaitlistOpeningRow } from '#renderer/today/needYou/useWaitlistOpenings.ts'
import { peopleCount } from '#shared/values/words.ts'
import { HourglassIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

/**
 * The dialog's code comes through a dynamic import, which is why it stands in a Suspense below.
 * That has no fallback, so nothing shows in the meantime.
 */
const OfferOpeningModal = onFirstUse(
  () => import('#renderer/schedule/waitlist/OfferOpeningModal.tsx'),
  (module) => module.OfferOpeningModal,
)

const BOOKING_PAGES = 'Booking pages'

/** Who was offered a time before may have it, or may have come too late. */
const whoWaits = ({ waiting, entries }: WaitlistOpeningRow) =>
  waiting > 0
    ? `${peopleCount(waiting)} ${waiting === 1 ? 'is' : 'are'} on the waitlist`
    : `${peopleCount(entries.length)} may still be waiting after an earlier offer`

/** The rows of times that opened up, and their dialog, which stays open with its result after its row has gone. */
export function useOpeningOffer({ names, now, onNavigate }: RowContext) {
  const { rows, entriesOn, ...source } = useWaitlistOpenings(now)
  // Holds the whole row and not its id, so the calendar and the time are still there once the row
  // has left the list.
  const [target, setTarget] = useState<WaitlistOpeningRow | null>(null)
  // Nothing sets this back, so it lasts for as long as the screen keeps this hook.
  const [refused, setRefused] = useState(false)
  const openWaitlist = () => onNavigate('/schedule?view=waitlist')

  // The target has to be cleared here, or the dialog would stay open over the waitlist.
  function olderServer() {
    setTarget(null)
    setRefused(true)
    openWaitlist()
  }

  // With 2 people waiting and no refusal, the row offers the time and keeps the waitlist for
  // hover. With 0 waiting, or after a refusal, the waitlist is the main button and hover has none.
  function rowOf(opening: WaitlistOpeningRow) {
    // An offer to several people leaves out those who had one before. The waitlist offers it to them one by one.
    const onlyOpens = refused || opening.waiting === 0
    const waitlistAction = (
      <SpineAction tone={onlyOpens ? 'primary' : 'quiet'} onClick={openWaitlist}>
        Open waitlist
      </SpineAction>
    )
    return (
      <SpineRow
        key={opening.calendarId}
        id={`waitlist-opening:${opening.calendarId}`}
        {...spineWhen(opening.at, now)}
        icon={HourglassIcon}
        title="A time opened up"
        subtitle={`${whoWaits(opening)} · ${opening.lineId ? names.line(opening.lineId) || 'Calendar' : BOOKING_PAGES}`}
        action={
          onlyOpens ? waitlistAction : <SpineAction onClick={() => setTarget(opening)}>Offer this time</SpineAction>
        }
        hoverActions={!onlyOpens && waitlistAction}
      />
    )
  }

  // The source brings the loading and failed flags and the reload that useToday reads.
  return {
    ...source,
    rows: rows.map(rowOf),
    dialog: target && (
      <Suspense>
        <OfferOpeningModal
          calendarId={target.calendarId}
          calendarName={target.lineId ? names.plainLine(target.lineId) || 'Calendar' : BOOKING_PAGES}
          calendarChoices={[]}
          entries={entriesOn(target.calendarId)}
          slotStart={target.slotStart}
          onClose={() => setTarget(null)}
          onOffered={() => settleWaitlistOpening(target.calendarId)}
          onOlderServer={olderServer}
        />
      </Suspense>
    ),
  }
}
