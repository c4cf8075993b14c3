/*
 * Gathers the people, calendars, mailing lists, time zone and look of the practice, and shapes
 * them for the panels and for the check for problems.
 */
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import { usePracticeLook } from '#renderer/practice/usePracticeLook.ts'

import { loadBookingCalendars } from './bookingCalendars.ts'
import type { BuilderBooking } from './panelProps.ts'

/** What the builder shows and checks besides the form itself. */
export function useBuilderData(formName: string) {
  const people = useLoad({ key: ['formBuilder', 'people'], load: () => window.kivo.forms.people() })
  const calendars = useLoad({ key: ['formBuilder', 'calendars'], load: loadBookingCalendars })
  const { available, lists } = useMailingLists()
  const timezone = usePracticeZone()
  // Until the calendars have loaded, their fields are null, and `incomplete` tells whether loading
  // failed. Incomplete calendars reach the check for problems as null, so that it doesn't judge by
  // half a list.
  const booking: BuilderBooking = {
    formName,
    timezone,
    ...(calendars.data ?? { calendars: null, hours: null, linkSupported: false, incomplete: calendars.failed }),
    reload: () => void calendars.reload(),
  }
  return {
    people,
    booking,
    problemContext: {
      calendars: booking.incomplete ? null : booking.calendars,
      mailing: { available, lists },
    },
    lists: lists ?? [],
    practice: usePracticeLook(),
  }
}
