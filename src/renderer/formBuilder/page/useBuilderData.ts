import { useLoad } from '#renderer/data/useLoad.ts'
import { useMailingLists } from '#renderer/messages/useMailingLists.ts'
import { usePracticeLook } from '#renderer/practice/usePracticeLook.ts'

import { loadBookingCalendars } from './bookingCalendars.ts'
import type { BuilderBooking } from './panelProps.ts'

const UNREAD: BuilderBooking = { calendars: null, linkSupported: false }

/** What the builder shows and checks besides the form itself. */
export function useBuilderData() {
  const people = useLoad({ key: ['formBuilder', 'people'], load: () => window.kivo.forms.people() })
  const calendars = useLoad({ key: ['formBuilder', 'calendars'], load: loadBookingCalendars })
  const { available, lists } = useMailingLists()
  return {
    people,
    booking: calendars.data ?? UNREAD,
    /** A calendar that couldn't be read isn't gone. */
    problemContext: {
      calendars: calendars.data?.complete ? calendars.data.calendars : null,
      mailing: { available, lists },
    },
    lists: lists ?? [],
    practice: usePracticeLook(),
  }
}
