import { storedValue } from '#renderer/data/kept/storedValue.ts'
import type { VisitNow } from '#renderer/data/visits/phonesNow.ts'
import type { DayRange } from '#renderer/data/visits/readVisits.ts'
import { phoneKey, samePhone } from '#shared/clients/phone.ts'
import type { BulkText, BulkTextAudience } from '#shared/messages/bulkTexts.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { groupBy } from '#shared/values/groupBy.ts'
import { recordOf, textOf, textsIn } from '#shared/values/read.ts'

export interface Absence {
  /** Everybody on a closed day, or the clients of whoever is out. */
  audience: BulkTextAudience
  /** The one clinician of each line's calendar. */
  clinicians: ReadonlyMap<string, string>
  mayText: (phone: string) => boolean
  textedAt: number
}

export type Calls = Record<'off' | 'texted' | 'toCall' | 'unclear', VisitNow[]>

/** Of the visits on the days of an absence: which can't take place, which of them the text is about, and whom to call. */
export function whoToCall(visits: readonly VisitNow[], { audience, clinicians, mayText, textedAt }: Absence): Calls {
  const session = visits.find(({ id }) => audience.kind === 'group_visit' && id === audience.session_id)

  /** Null for a visit that names nobody, on a page or a calendar that isn't one clinician's. */
  function isOff({ id, start, calendarId, lineId, clinicianSub }: VisitNow): boolean | null {
    if (audience.kind === 'appointment_ids') return audience.ids.includes(id)
    if (audience.kind === 'group_visit') return start === session?.start && calendarId === session.calendarId
    if (audience.kind === 'appointments') return !audience.line_id || audience.line_id === (lineId ?? calendarId)
    const clinician = clinicianSub ?? clinicians.get(calendarId)
    if (!clinician) return null
    return audience.kind === 'clinician_day' && clinician === audience.clinician_sub
  }

  const off = visits.filter(isOff)
  const texted = off.filter(({ kind }) => kind === 'appointment')
  // A text goes to the number with which a visit was booked, and names one hour.
  const byPhone = groupBy(off, ({ gaveUp, clientPhone }) => phoneKey(gaveUp ?? clientPhone))
  const isTold = (visit: VisitNow) =>
    texted.includes(visit) &&
    visit.clientPhone !== null &&
    !visit.gaveUp &&
    mayText(visit.clientPhone) &&
    visit.start >= textedAt + HOUR_MS &&
    byPhone.get(phoneKey(visit.clientPhone))?.length === 1
  return {
    off,
    texted,
    toCall: off.filter((visit) => !isTold(visit)),
    unclear: visits.filter((visit) => isOff(visit) === null),
  }
}

/** What the composer found for one group text, by the ids of the visits. */
export interface FoundCalls extends DayRange {
  visits: string[]
  toCall: string[]
}

/** By the ids of the group texts. */
export const foundCalls = storedValue(
  'kivo.groupTexts.calls',
  (stored): Record<string, FoundCalls> =>
    Object.fromEntries(
      Object.entries(recordOf(stored)).map(([id, value]) => {
        const { from, to, visits, toCall } = recordOf(value)
        return [id, { from: textOf(from), to: textOf(to), visits: textsIn(visits), toCall: textsIn(toCall) }]
      }),
    ),
  { outlivesSignOut: true },
)

export function keepCalls(groupTextId: string, { from, to, off, toCall, unclear }: DayRange & Calls): void {
  const idsOf = (visits: readonly VisitNow[]) => visits.map(({ id }) => id)
  const found = { from, to, visits: idsOf([...off, ...unclear]), toCall: idsOf(toCall) }
  foundCalls.set((all) => ({ ...all, [groupTextId]: found }))
}

/** Once the text has gone out, also whoever has one of the numbers that it didn't reach. */
export const isToCall = (
  { id, clientPhone }: VisitNow,
  { toCall }: FoundCalls,
  unreached: readonly string[],
): boolean => toCall.includes(id) || unreached.some((phone) => samePhone(phone, clientPhone))

/** How many clients to call about a group text: as found here or, on other computers, as many as the service has left out. */
export function callCount({ skipped_reasons }: BulkText, found: FoundCalls | undefined): number {
  const { duplicates: _twice, unavailable: _gone, cancelled = 0, ...others } = skipped_reasons
  const leftOut = found?.toCall.length ?? Object.values(others).reduce((sum, count) => sum + count, 0)
  // Somebody stopped the text on its way.
  return leftOut + cancelled
}
