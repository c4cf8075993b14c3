import { needsOfEach, type Need, type NeedSource } from '#renderer/data/neededBy.ts'
import { readPracticeZone } from '#renderer/data/useSnapshot.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { timezoneName } from '#shared/booking.ts'
import { addDay, apptInZone, dayOf } from '#shared/day.ts'
import { samePhone } from '#shared/phone.ts'
import { firstName, plural } from '#shared/words.ts'

import { namedCalendars, readCalendarSettings } from './calendars.ts'

const MAX_DAYS_AHEAD = 365

const PATH = '/schedule'

async function visitsAhead(): Promise<ScheduleItem[]> {
  const lines = await window.kivo.lines.list()
  const today = dayOf(Date.now())
  const { rows, incomplete } = await readVisits(
    lines.map(({ id }) => id),
    // Its own zone may have an earlier day than this computer.
    { from: addDay(today, -1), to: addDay(today, MAX_DAYS_AHEAD) },
  )
  if (incomplete) throw new Error('visits_unread')
  return rows
    .filter(({ start, status }) => start > Date.now() && isLive(status))
    .sort((one, other) => one.start - other.start)
}

async function needOf(
  [next, ...others]: readonly ScheduleItem[],
  text: (visits: string, when: string) => string,
): Promise<Need[]> {
  if (!next) return []
  const when = apptInZone(next.start, await readPracticeZone().catch(() => null))
  const visits = plural(others.length + 1, 'upcoming visit')
  return [{ text: text(visits, others.length > 0 ? `the next on ${when}` : when), path: PATH }]
}

/** Calendars with hours of their own, which clients book in the zone that the practice had. */
async function otherZones(zone: string): Promise<Need[]> {
  return needsOfEach(namedCalendars(await window.kivo.lines.list()), async ({ id, name }) => {
    const { config, enabled, hoursSource } = await readCalendarSettings(id)
    if (!config || !enabled || hoursSource === 'practice' || config.timezone === zone) return null
    return {
      text: `The booking hours of ${name} are on ${timezoneName(config.timezone)}.`,
      path: `${PATH}?booking=1&calendar=${encodeURIComponent(id)}`,
    }
  })
}

export const scheduleNeeds: NeedSource = async (thing) => {
  switch (thing.kind) {
    case 'colleague':
      return needOf(
        (await visitsAhead()).filter(({ clinicianSub }) => clinicianSub === thing.id),
        (visits, when) => `${firstName(thing.name)} has ${visits} (${when}).`,
      )
    case 'line':
      return needOf(
        (await visitsAhead()).filter(({ calendarId, lineId }) => calendarId === thing.id || lineId === thing.id),
        (visits, when) =>
          `Its calendar has ${visits} (${when}). Clients still come, and nobody can book there any more.`,
      )
    case 'contact': {
      const { phones, emails } = thing.person
      const isTheirs = ({ clientPhone, clientEmail }: ScheduleItem) =>
        phones.some((phone) => samePhone(phone, clientPhone)) ||
        (!!clientEmail && emails.includes(clientEmail.toLowerCase()))
      return needOf(
        (await visitsAhead()).filter(isTheirs),
        (visits, when) => `${visits.replace(/^1 /, 'An ')} (${when}) stays booked.`,
      )
    }
    case 'timeZone':
      return otherZones(thing.id)
    case 'form':
    case 'packet':
    case 'practiceName':
    case 'sender':
      return []
  }
}
