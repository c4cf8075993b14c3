import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { readBookingForms } from '#renderer/lines/hours/bookingForms.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { textsIn } from '#shared/values/read.ts'

/**
 * What is booked on a page with hours of its own comes without the visit type, and a client may wait online for somebody in
 * the office. Only their form has it, unless the page offers no choice.
 */
export function useVisitTypeOf(items: readonly ScheduleItem[]): (item: ScheduleItem) => string | null {
  const { data: forms = [], loading } = useLoad({
    key: ['bookingForms', 'visitTypes'],
    load: () => readBookingForms({ withDrafts: true }),
    enabled: items.some(({ kind }) => kind === 'booking'),
    freshMs: MINUTE_MS,
  })
  const where = kivoConfig.practiceScope ? 'see their form' : 'ask them'
  return ({ isVideo, kind, formName }) => {
    if (isVideo) return 'Video visit'
    if (kind !== 'booking' || !formName || loading) return null
    const pages = forms.filter(({ name }) => name === formName)
    const isInPerson = pages.every(({ settings }) =>
      textsIn(settings.modality_options).every((type) => type === 'in_person'),
    )
    // The page may have been deleted since, or can't be read.
    return pages.length > 0 && isInPerson ? null : `May be by video or phone: ${where}`
  }
}
