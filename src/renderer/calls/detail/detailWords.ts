/*
 * Turns a call item into the phrases of its detail view: what kind of call it was and when, how
 * often the number called before, the contact's status, the button, the heading of the history and
 * who took a recorded call. The functions work apart from each other and keep no state. Those that
 * name a day are given the present time by their caller.
 */
import { isOpenCrisis, type CallItem } from '#renderer/calls/model/callItems.ts'
import { answeredLabel, calledBackLabel } from '#renderer/calls/model/callLabels.ts'
import { type CallKind } from '#shared/calls/callKind.ts'
import { phoneKey, samePhone } from '#shared/clients/phone.ts'
import { dayLabel, timeLabel } from '#shared/time/day.ts'
import { capitalize, dots, firstName } from '#shared/values/words.ts'

const KIND_WORD: Record<CallKind, string> = {
  crisis: 'Possible crisis',
  missed: 'Missed call',
  voicemail: 'Voicemail',
  outgoing: 'Outgoing call',
  answered: 'Incoming call',
  ai: 'Kivo answered',
  forwarded: 'Forwarded call',
  screened: 'Screened call',
}

export const dayAndTime = (at: number, now: number): string => `${dayLabel(at, now)} ${timeLabel(at)}`

export function detailEyebrow({ kind, call }: CallItem, now: number): string {
  // A crisis keeps its plain word, and a screened call already says so, so neither gets the
  // prefix.
  const screened = call.screening && kind !== 'crisis' && kind !== 'screened'
  const word = screened ? dots('Screened', KIND_WORD[kind].toLowerCase()) : KIND_WORD[kind]
  // Only a leading "Today " is cut: a call of today shows just its time, an older one its day too.
  return dots(word, dayAndTime(call.created_at, now).replace(/^Today /, ''))
}

export function calledBeforeText(items: readonly CallItem[], item: CallItem, now: number): string {
  // With so short a key no calls are compared, so the answer is "Unknown" and not "Never".
  if (phoneKey(item.phone).length < 7) return 'Unknown'
  // The strict comparison leaves out the item itself, along with later calls, so the list may be
  // passed whole and in any order.
  const earlier = items
    .filter((other) => other.call.created_at < item.call.created_at && samePhone(other.phone, item.phone))
    .map(({ call }) => call.created_at)
  if (earlier.length === 0) return 'Never'
  // Needs the return above, since the maximum of no values is -Infinity.
  const last = Math.max(...earlier)
  const day = dayLabel(last, now)
  const when = day === 'Today' ? `today ${timeLabel(last)}` : day
  return earlier.length === 1 ? `Once, ${when}` : `${earlier.length} times, last ${when}`
}

/** A contact's status can lag behind a call back. */
export const detailStatusLabel = (item: CallItem, contactStatus: string): string =>
  contactStatus === 'Not contacted' && item.calledBack ? capitalize(calledBackLabel(item)) : contactStatus

export function callButtonLabel(item: CallItem): string {
  if (['outgoing', 'answered', 'forwarded'].includes(item.kind)) return 'Call'
  return isOpenCrisis(item) ? 'Call back now' : 'Call back'
}

export function historyHeading(name: string | undefined): string {
  const first = firstName(name)
  // A first word such as "(503)" or "+1" is the start of a number, not a name.
  return first && !/^\(?\+?\d/.test(first) ? `With ${first.replace(/,$/, '')}` : 'With this number'
}

/** Who took the call that a recording is of. */
export function recordingDetail(item: CallItem): string {
  if (item.kind === 'crisis') return item.call.screening ? 'Call screening' : 'Kivo answered'
  if (item.kind === 'ai') return 'Kivo answered'
  return item.kind === 'answered' ? answeredLabel(item) : ''
}
