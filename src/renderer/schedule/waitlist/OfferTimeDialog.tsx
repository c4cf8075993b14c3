/*
 * Asks how to offer a time to one person: with a texted booking link, or only marked as offered
 * because staff contact them. The entry's can_text flag and the texting permit decide whether the
 * checkbox appears and how it starts. The resulting boolean drives the button label, the check for
 * open times and the value given to onOffer. The dialog sends nothing itself; the parent runs the
 * offer and supplies busy.
 */
import { Checkbox } from 'antd'
import { useState } from 'react'

import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { WaitlistEntry } from '#shared/schedule/schedule.ts'
import { Banner } from '#ui/Banner.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { isOfferOpen, NO_TIME_OPEN } from './offerAttempts.ts'
import { useOfferPermit } from './useOfferPermit.ts'
import { waitlistWhen, waitlistWho } from './waitlistRules.ts'

interface OfferTimeDialogProps {
  entry: WaitlistEntry
  /** Whether this person can read the calendar, and so what is open there. */
  isListed: boolean
  busy: boolean
  /**
   * The argument is true to text the booking link, false to only mark the person as offered.
   */
  onOffer: (text: boolean) => void
  onClose: () => void
}

export function OfferTimeDialog({ entry, isListed, busy, onOffer, onClose }: OfferTimeDialogProps) {
  // Null means the checkbox hasn't been touched, so the permit's default still applies.
  const [choice, setChoice] = useState<boolean | null>(null)
  const permit = useOfferPermit(entry)
  const canText = entry.can_text && permit.may !== 'no'
  // Untouched, the box is ticked only for a permit of 'yes'; with any answer other than 'yes' or
  // 'no' it starts empty and can be ticked. If the permit turns to 'no' later, text becomes false
  // even after a tick, because canText comes first.
  const text = canText && (choice ?? permit.may === 'yes')
  const { name, known } = waitlistWho(entry)
  const zone = usePracticeZone()
  const { line_id, form_id } = entry
  // The default of true keeps the "no time open" banner away until an answer arrives, and also
  // when the check is disabled because no text goes out or the calendar can't be read. The banner
  // warns without blocking the button.
  const { data: isOpen = true } = useLoad({
    key: ['schedule', 'isOfferOpen', line_id ?? form_id],
    load: () => isOfferOpen(line_id ? { line_id } : { form_id }, null),
    enabled: text && isListed,
  })
  return (
    <Dialog
      title="Offer a time"
      action={{
        label: busy ? 'Offering…' : text ? 'Send text' : 'Mark as offered',
        disabled: busy,
        onClick: () => onOffer(text),
      }}
      onClose={onClose}
    >
      <div className="kivo-schedule__stack">
        <p>
          {known ? name : 'They'} wanted {waitlistWhen(entry, zone).replace('Any day', 'any day')}. Book the time for
          them in Schedule once they say yes.
        </p>
        {entry.can_text && permit.reason && <Banner>{permit.reason}</Banner>}
        {canText ? (
          <Checkbox checked={text} onChange={({ target }) => setChoice(target.checked)}>
            Text them a booking link from your practice’s line
          </Checkbox>
        ) : (
          <p className="kivo-schedule__hint">
            Kivo can’t text this person a link{entry.source === 'ai_receptionist' && ' (they called in)'}. Call or text
            them yourself.
          </p>
        )}
        {text && !isOpen && <Banner>{NO_TIME_OPEN}</Banner>}
        {text && (
          <p className="kivo-schedule__hint">
            The text says a time opened up and links to your booking page. It never includes their name or anything
            about the visit.
          </p>
        )}
      </div>
    </Dialog>
  )
}
