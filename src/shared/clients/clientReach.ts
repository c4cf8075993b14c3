// What everything that writes to clients has to know: whether it may, and which hour they read.
import { apptLabel, timeLabel, zoneName } from '#shared/time/day.ts'

import { CHANNEL_PREF_HINT, type ChannelPref } from './contactPayments.ts'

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
