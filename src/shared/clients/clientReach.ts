import { apptLabel, dayOf, timeLabel, zoneName } from '#shared/time/day.ts'
import { groupBy } from '#shared/values/groupBy.ts'

// What everything that writes to clients has to know: whether it may, whom it doesn't reach, and which hour they read.
import { CHANNEL_PREF_HINT, type ChannelPref } from './contactPayments.ts'
import { phoneKey } from './phone.ts'

/** One of a couple or of a child's parents cancels, or gets a text, and the other would come in vain. */
export const TELL_OTHERS = 'If anybody else was to come, make sure that they know.'

/** An invite only leads to a secure chat. */
type Way = 'text' | 'email' | 'invite' | 'emailedInvite'

/** Whether the practice may write to somebody in one way. */
export interface Permit {
  /** "ask": the client wished otherwise, so only if somebody here decides it. "unknown": their wish can't be read yet. */
  may: 'yes' | 'ask' | 'no' | 'unknown'
  /** A sentence for "ask" and "no". */
  reason: string | null
}

export interface ReachFacts {
  /** Absent while it isn't known. */
  pref?: ChannelPref | undefined
  optedOut?: boolean
  blocked?: boolean
  /** The client has another number or address now, or none. */
  givenUp?: boolean
}

const WISHES_AGAINST: Record<Way, ChannelPref[]> = {
  text: ['no_texts', 'secure_only'],
  email: ['no_email', 'secure_only'],
  invite: ['no_texts'],
  emailedInvite: ['no_email'],
}

export function permitFor(way: Way, { pref, optedOut, blocked, givenUp }: ReachFacts): Permit {
  const no = (reason: string): Permit => ({ may: 'no', reason })
  if (givenUp) return no(`This ${way === 'email' ? 'address' : 'number'} isn’t theirs any more.`)
  if (optedOut) return no('This number opted out of texts.')
  if (blocked) return no('This number is blocked.')
  if (!pref) return { may: 'unknown', reason: null }
  return WISHES_AGAINST[way].includes(pref)
    ? { may: 'ask', reason: CHANNEL_PREF_HINT[pref] }
    : { may: 'yes', reason: null }
}

interface Visit {
  clientPhone: string | null
  start: number
  /** The number with which it was booked. */
  gaveUp?: { phone: string }
}

/**
 * Who has to hear of it otherwise when each phone gets one text that names one visit: those whom it doesn't go to, and those of
 * a phone with several, unless all read alike. `body` may name the hour, the day in the practice's `zone`, or neither.
 */
export function untoldBy<Item extends Visit>(
  visits: readonly Item[],
  getsText: (visit: Item) => boolean,
  body: string | null,
  zone: string | null,
) {
  const saidOf = ({ start }: Item) =>
    body?.includes('{time}') ? start : body?.includes('{date}') && dayOf(start, zone ?? undefined)
  // The text may also name the visit of somebody who has left the family’s phone.
  const named = visits.filter((visit) => visit.gaveUp ?? getsText(visit))
  const byPhone = groupBy(named, ({ gaveUp, clientPhone }) => phoneKey(gaveUp?.phone ?? clientPhone))
  const unlike = [...byPhone.values()].filter((ofPhone) => new Set(ofPhone.map(saidOf)).size > 1)
  return {
    missed: visits.filter((visit) => !getsText(visit)),
    sharing: unlike.map((ofPhone) => ofPhone.filter(getsText)).filter((ofPhone) => ofPhone.length > 0),
  }
}

/**
 * "Tue Mar 4, 2:30 pm" as the client knows it. Calendars have a clock of their own, which is named where it isn't the
 * practice's, and for whoever booked online: the page showed them the hour on theirs.
 */
export function hourForClient(
  at: number,
  calendarZone: string | null,
  practiceZone: string | null | undefined,
  bookedOnline = false,
): string {
  const zone = calendarZone ?? practiceZone ?? undefined
  const isOther = practiceZone && timeLabel(at, zone) !== timeLabel(at, practiceZone)
  return apptLabel(at, zone) + (zone && (isOther || bookedOnline) ? ` ${zoneName(at, zone)}` : '')
}
