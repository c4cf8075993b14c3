/*
 * Finds the visits that an absence affects and works out who gets the text and who must be called.
 * The visits of the chosen days are read and their numbers checked for the line, then whoToCall
 * divides them for a given sending time. The audience to send to comes from that result, with
 * visit ids where a clinician's name wouldn't find them all, and keep stores the lists under the
 * group text's id once it exists.
 */
import { readPracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withPhonesNow, type VisitNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive } from '#renderer/data/visits/scheduleItems.ts'
import { cliniciansByLine } from '#renderer/lines/hours/calendarsOf.ts'
import { keepCalls, whoToCall, type Calls } from '#renderer/messages/group/whoToCall.ts'
import { skippedPeople } from '#renderer/messages/newText/recipients.ts'
import { checkRecipients } from '#renderer/messages/newText/useRecipients.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import type { BulkTextAudience } from '#shared/messages/bulkTexts.ts'
import { addDay, dayOf } from '#shared/time/day.ts'

import type { Days } from './audienceChoice.ts'

function daysOf(audience: BulkTextAudience | null): Days | null {
  // A group visit has one day, which serves as both ends. An audience without dates, or none at
  // all, leaves the empty strings in place and so gives null, which keeps the load from running.
  const { from, to } =
    audience?.kind === 'group_visit' ? { from: audience.day, to: audience.day } : { from: '', to: '', ...audience }
  return from && to ? { from, to } : null
}

async function readAbsence(lineId: string, { from, to }: Days, lines: readonly LineRecord[]) {
  const [{ rows, incomplete }, practiceZone, clinicians] = await Promise.all([
    // The practice's day may begin earlier or end later than this computer's.
    readVisits(lines, { from: addDay(from, -1), to: addDay(to) }),
    readPracticeZone().catch(() => null),
    cliniciansByLine(),
  ])
  const visits = (await withPhonesNow(rows))
    .filter(({ status, start }) => {
      // Narrows the wider read to the chosen days as the practice counts them. Visits that have
      // already started drop out too.
      const day = dayOf(start, practiceZone ?? undefined)
      return isLive(status) && start > Date.now() && day >= from && day <= to
    })
    .sort((one, other) => one.start - other.start)
  const phones = [...new Set(visits.flatMap(({ clientPhone }) => clientPhone ?? []))]
  const skipped = phones.length > 0 ? skippedPeople(phones, await checkRecipients(lineId, phones)) : []
  const mayText = (phone: string) => skipped.every((person) => person.phone !== phone)
  return { visits, clinicians, mayText, incomplete }
}

/** The service finds a clinician's visits by name, and many that the practice booked bear none. */
function withIds(audience: BulkTextAudience, days: Days, texted: readonly VisitNow[]): BulkTextAudience {
  // For a clinician's day, one texted visit without clinicianSub is enough to switch to ids: of
  // three visits with one unnamed, all three are listed. Chosen ids are narrowed to the texted
  // ones. If nobody is texted, the audience stays as it was, so the list of ids is never empty.
  const isEnough =
    audience.kind === 'clinician_day'
      ? texted.every(({ clinicianSub }) => clinicianSub)
      : audience.kind !== 'appointment_ids' || texted.length === 0
  return isEnough ? audience : { kind: 'appointment_ids', ids: texted.map(({ id }) => id), ...days }
}

const NOBODY: Calls = { off: [], texted: [], toCall: [], unclear: [] }

/** Who has to hear that visits can't take place. `picked` is null for texts that don't say so. */
export function useAbsence(lineId: string | undefined, picked: BulkTextAudience | null, lines: readonly LineRecord[]) {
  const days = daysOf(picked)
  const {
    data = null,
    loading,
    failed,
    reload,
  } = useLoad({
    key: ['messages', 'absence', lineId, days, lines.map(({ id }) => id)],
    load: async () => (lineId && days ? readAbsence(lineId, days, lines) : null),
    enabled: !!lineId && days !== null,
    // Somebody may book while the text is written.
    live: {},
  })
  const incomplete = failed || data?.incomplete === true
  // Gives NOBODY until the visits are there. The sending time is passed in because quiet hours or
  // a chosen later time can move it.
  const callsAt = (textedAt: number): Calls =>
    picked && data ? whoToCall(data.visits, { ...data, audience: picked, textedAt }) : NOBODY
  return {
    loading,
    reload,
    incomplete,
    /** Who gets the text. */
    audience: picked && days && data && !incomplete ? withIds(picked, days, callsAt(0).texted) : null,
    callsAt,
    keep(groupTextId: string, calls: Calls) {
      // Without all visits, the service's counts tell more.
      if (days && data && !incomplete) keepCalls(groupTextId, { ...days, ...calls })
    },
  }
}
