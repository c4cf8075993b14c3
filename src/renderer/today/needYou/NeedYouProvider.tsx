/*
 * Holds one shared copy of the waiting list in a context, refreshes it whenever the path changes,
 * and passes on waitlist openings that arrive as signals.
 */
import { useEffect } from 'react'

import { FORMS_CALENDAR } from '#renderer/data/visits/scheduleItems.ts'
import type { PartProps } from '#renderer/frame/shell/feature.ts'
import { noteWaitlistOpening } from '#renderer/schedule/waitlist/waitlistAttention.ts'
import { useOnPathChange } from '#renderer/today/useOnPathChange.ts'

import { NeedYouContext } from './useNeedYou.ts'
import { useNeedYouSources } from './useNeedYouSources.ts'

/** Keeps the list of who is waiting fresh for Today and the sidebar, whichever page is open. */
export function NeedYouProvider({ children, ...shell }: PartProps['NeedYouProvider']) {
  const needYou = useNeedYouSources(shell)
  useOnPathChange(needYou.refresh)

  // The empty dependency list keeps one subscription for the provider's lifetime. React gets what
  // `onEnvelope` returns as the effect's cleanup.
  useEffect(
    () =>
      window.kivo.signal.onEnvelope((event) => {
        // An opening without a line is noted under the forms calendar.
        if (event.type === 'waitlist' && event.event === 'opening')
          noteWaitlistOpening(event.lineId ?? FORMS_CALENDAR, Date.now(), event.slotStart ?? null)
      }),
    [],
  )

  return <NeedYouContext value={needYou}>{children}</NeedYouContext>
}
