/*
 * Lists visits as rows with name, time, place and a way to reach the client, plus a button that
 * opens the dialer. Times are shown in the practice's zone. The calendar notice is separate, so a
 * caller with several lists can show it once below them.
 */
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import type { VisitNow } from '#renderer/data/visits/phonesNow.ts'
import { whereBooked } from '#renderer/data/visits/scheduleItems.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { apptInZone } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'

import { GroupAlert, GroupSection } from './GroupPane.tsx'

export const UnreadCalendars = () => (
  <GroupAlert>Some calendars couldn’t be read. Look at the schedule for others who are booked.</GroupAlert>
)

interface VisitRowsProps {
  label: string
  visits: readonly VisitNow[]
  /**
   * Left out, every visit gets a Call button. This test alone decides on the button, so a client
   * without a phone can have one too, and the dialer then opens with an empty string.
   */
  isToCall?: (visit: VisitNow) => boolean
  lines: readonly LineRecord[]
}

/** Visits with their calendar or page, each with "Call" if its client has to be called. */
export function VisitRows({ label, visits, isToCall = () => true, lines }: VisitRowsProps) {
  const zone = usePracticeZone()
  if (visits.length === 0) return null
  return (
    <GroupSection label={label}>
      <ul className="kivo-group-pane__visits" aria-label={label}>
        {visits.map((visit) => {
          const { key, start, clientPhone, clientEmail } = visit
          const name = eitherName(visit.clientName)
          // Falls through from phone to email to fixed words, so it is never empty. The button's
          // label relies on that when the client has no name.
          const reach = formatPhone(clientPhone) || clientEmail || 'no phone number'
          return (
            <li key={key} className="kivo-flow-row">
              <span className="kivo-flow-grow">
                {dots(name, apptInZone(start, zone), whereBooked(visit, lines), reach)}
              </span>
              {isToCall(visit) && (
                <ActionButton aria-label={`Call ${name || reach}`} onClick={() => openDialer(clientPhone ?? '')}>
                  Call
                </ActionButton>
              )}
            </li>
          )
        })}
      </ul>
    </GroupSection>
  )
}
