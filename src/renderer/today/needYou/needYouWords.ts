import { followedWords } from '#renderer/calls/model/callLabels.ts'
import { LAST_UNSENT } from '#renderer/messages/secure/secureChatWords.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import { eitherName } from '#shared/clients/phoneOwners.ts'
import type { UnreadText } from '#shared/messages/messages.ts'
import { DAY_MS, dayOf, formatDate, MINUTE_MS } from '#shared/time/day.ts'
import { capitalize, dots, fmtClock, plural, possessive } from '#shared/values/words.ts'

import type { JourneyReason, NeedYouRow } from './needYouRow.ts'

const JOURNEY_REASON: Record<JourneyReason, string> = {
  not_booked: 'Hasn’t booked yet',
  no_email: 'Left no email address',
  reply_failed: 'The reply didn’t send',
}

/** Rows wrap, so that nobody marks done what they couldn't read. */
export const QUOTED = 300

const charactersOf = (text: string): string[] => Array.from(text.replaceAll(/\s+/g, ' ').trim())

function quoted(text: string): string {
  const characters = charactersOf(text)
  if (characters.length <= QUOTED) return `“${characters.join('')}”`
  const start = characters.slice(0, QUOTED - 1).join('')
  return `“${start.trimEnd()}…”`
}

const unreadWords = ({ message }: NeedYouRow): string =>
  message && message.unread > 1 ? `${message.unread} unread texts` : ''

/** "I can’t come tomorrow", beside the time of another day, needs the day on which it was said. */
const dayBefore = (at: number, shownAt: number): string =>
  dayOf(at) === dayOf(shownAt)
    ? ''
    : `${formatDate(at, Math.abs(shownAt - at) < 6 * DAY_MS ? 'shortWeekday' : 'monthDay')}: `

/** What a client wrote last, the newest at the end. What came before gets the room that is left. */
export function quotedTexts(texts: readonly Pick<UnreadText, 'body'>[]): string {
  const quotes: string[] = []
  let room = QUOTED
  for (const { body } of texts.toReversed()) {
    const characters = charactersOf(body)
    // Pictures may come without words.
    if (characters.length === 0) continue
    if (room < 2) break
    const isWhole = characters.length <= room
    const end = characters.slice(isWhole ? 0 : 1 - room).join('')
    quotes.unshift(isWhole ? `“${end}”` : `“…${end.trimStart()}”`)
    room -= characters.length
  }
  return quotes.join(' ')
}

/** The client's own words come first. */
const textWords = (row: NeedYouRow): string =>
  row.message ? dots(quotedTexts(row.message.texts) || 'New text', row.kind !== 'optout' && unreadWords(row)) : ''

/** A call from before the client’s newest text or call would seem to have answered it. */
const followed = ({ followed, calledBackBy, at }: NeedYouRow): string =>
  followed && followed.at > at ? followedWords(followed, calledBackBy) : ''

function crisisText(row: NeedYouRow, { standing, screened }: NonNullable<NeedYouRow['crisis']>): string {
  const flagged = `${screened ? 'Call screening' : 'The AI receptionist'} flagged this call as a possible crisis.`
  const tried = followed(row)
  return [standing && `${standing}.`, tried && `${capitalize(tried)}.`, flagged].filter(Boolean).join(' ')
}

export function missedWords({ missedCount, voicemail, voicemailCount = 0 }: NeedYouRow): string {
  if (missedCount === 0) return ''
  const calls = missedCount > 1 ? `${missedCount} missed calls` : 'Missed call'
  if (voicemailCount > 1) return dots(calls, `${voicemailCount} voicemails`)
  return dots(calls, voicemailCount === 1 ? `voicemail ${fmtClock(voicemail?.durationS)}`.trim() : 'no voicemail')
}

/** In the caller's own words. */
export const bestTimeWords = (callback: NeedYouRow['callback'], shownAt: number): string =>
  callback?.bestTime ? `${dayBefore(callback.at, shownAt)}${quoted(callback.bestTime)}` : ''

function callbackWords({ phone, callback }: NeedYouRow, shownAt: number): string {
  if (!callback) return ''
  const { reason, department, email } = callback
  const wish = !phone && email ? 'Wants an email back' : 'Wants a call back'
  return dots(wish, bestTimeWords(callback, shownAt), reason && quoted(reason), department)
}

/** `shownAt` is the time beside these words. */
export function rowDetail(row: NeedYouRow, shownAt = row.at): string {
  const { crisis, visitor, secure, journey } = row
  switch (row.kind) {
    case 'crisis':
      return crisis ? crisisText(row, crisis) : ''
    case 'callback':
      return dots(textWords(row), callbackWords(row, shownAt), followed(row), missedWords(row))
    case 'missed':
      return dots(textWords(row), missedWords(row), followed(row))
    case 'message':
      return dots(textWords(row), followed(row))
    case 'visitor':
      return dots(
        visitor?.message && quoted(visitor.message),
        'Website chat',
        visitor?.email,
        followed(row),
        textWords(row),
        missedWords(row),
      )
    case 'secure':
      if (secure?.unsent) return dots('Secure chat', LAST_UNSENT)
      if (secure?.unread === 0) return 'Secure chat · ended before they read it'
      return secure && secure.unread > 1 ? `Secure chat · ${secure.unread} new messages` : 'Secure chat · new message'
    case 'journey':
      return journey ? JOURNEY_REASON[journey.reason] : ''
    case 'optout':
      return dots(
        textWords(row),
        'Client replied Cancel: check their appointment',
        missedWords(row),
        callbackWords(row, shownAt),
        followed(row),
        unreadWords(row),
      )
  }
}

/** What a caller in a possible crisis has said since, or besides the call. A visitor with the same phone may be a relative. */
export function crisisWords(row: NeedYouRow, owners: readonly string[]): string {
  const { callback, visitor } = row
  const writer = visitorTitle(visitor?.name, owners)
  return dots(
    textWords(row),
    callback?.reason && quoted(callback.reason),
    visitor?.message && `${writer && writer !== eitherName(owners) ? `${writer}: ` : ''}${quoted(visitor.message)}`,
  )
}

/** Whoever calls back must not take the visitor for whoever has the phone in Contacts: families share one. */
export function visitorTitle(name: string | null | undefined, owners: readonly string[]): string {
  const owner = eitherName(owners)
  if (!name || !owner) return name || owner
  if (!owners.some((one) => mayBeSamePerson(name, one))) return `${name} (${possessive(owner)} number)`
  return owners.length > 1 ? name : owner
}

export function waitingFor(since: number, now: number): string {
  const minutes = Math.floor((now - since) / MINUTE_MS)
  const hours = Math.floor(minutes / 60)
  if (minutes < 1) return 'waiting since just now'
  if (hours < 1) return `waiting ${minutes} min`
  return `waiting ${hours < 24 ? plural(hours, 'hour') : plural(Math.floor(hours / 24), 'day')}`
}
