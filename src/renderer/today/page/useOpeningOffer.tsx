import { Suspense, useState } from 'react'

import { onFirstUse } from '#renderer/frame/onFirstUse.tsx'
import { markWaitlistSeen } from '#renderer/schedule/waitlist/waitlistAttention.ts'
import { spineWhen } from '#renderer/today/day/dayModel.ts'
import { useWaitlistOpening, type WaitlistOpeningRow } from '#renderer/today/needYou/useWaitlistOpening.ts'
import { HourglassIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

const OfferOpeningModal = onFirstUse(
  () => import('#renderer/schedule/waitlist/OfferOpeningModal.tsx'),
  (module) => module.OfferOpeningModal,
)

const BOOKING_PAGES = 'Booking pages'

/** The row of a time that opened up, and its dialog, which stays open with its result after the row has gone. */
export function useOpeningOffer({ names, now, onNavigate }: RowContext) {
  const { row: opening, ...source } = useWaitlistOpening(now)
  const [target, setTarget] = useState<WaitlistOpeningRow | null>(null)
  const [refused, setRefused] = useState(false)
  const openWaitlist = () => onNavigate('/schedule?view=waitlist')

  function olderServer() {
    setTarget(null)
    setRefused(true)
    openWaitlist()
  }

  const waitlistAction = (
    <SpineAction tone={refused ? 'primary' : 'quiet'} onClick={openWaitlist}>
      Open waitlist
    </SpineAction>
  )
  return {
    ...source,
    row: opening && (
      <SpineRow
        id="waitlist-opening"
        {...spineWhen(opening.at, now)}
        icon={HourglassIcon}
        title="A time opened up"
        subtitle={`${opening.waiting === 1 ? '1 person is' : `${opening.waiting} people are`} on the waitlist · ${
          opening.lineId ? names.line(opening.lineId) || 'Calendar' : BOOKING_PAGES
        }`}
        action={
          refused ? waitlistAction : <SpineAction onClick={() => setTarget(opening)}>Offer this time</SpineAction>
        }
        hoverActions={!refused && waitlistAction}
      />
    ),
    dialog: target && (
      <Suspense>
        <OfferOpeningModal
          calendarId={target.calendarId}
          calendarName={target.lineId ? names.plainLine(target.lineId) || 'Calendar' : BOOKING_PAGES}
          calendarChoices={[]}
          entries={target.entries}
          slotStart={target.slotStart}
          onClose={() => setTarget(null)}
          onOffered={markWaitlistSeen}
          onOlderServer={olderServer}
        />
      </Suspense>
    ),
  }
}
