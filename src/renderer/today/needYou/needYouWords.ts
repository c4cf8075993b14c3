import { followedWords } from '#renderer/calls/model/callLabels.ts'
import { LAST_UNSENT } from '#renderer/messages/secure/secureChatWords.ts'
import { placeholderWords } from '#renderer/messages/thread/threadWords.ts'
import { mayBeSamePerson } from '#shared/clients/nameSearch.ts'
import type { UnreadText } from '#shared/messages/messages.ts'
import { isCourtesy } from '#shared/messages/waiting.ts'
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
const QUOTED_BEFORE = 60
const TEXTS_QUOTED = 6

function quoted(text: string, limit = QUOTED): string {
  const characters = Array.from(text.replaceAll(/\s+/g, ' ').trim())
  return `“${
    characters.length > limit
      ? `${characters
          .slice(0, limit - 1)
          .join('')
          .trimEnd()}…`
      : characters.join('')
  }”`
}

const unreadWords = ({ message }: NeedYouRow): string =>
  message && message.unread > 1 ? `${message.unread} unread texts` : ''

/** "I can’t come tomorrow", beside the time of another day, needs the day on which it was said. */
const dayBefore = (at: number, shownAt: number): string =>
  dayOf(at) === dayOf(shownAt)
    ? ''
    : `${formatDate(at, Math.abs(shownAt - at) < 6 * DAY_MS ? 'shortWeekday' : 'monthDay')}: `

/** What a client wrote last. "nvm, im at my friends" or "ok thanks" mustn't hide what came before it. */
export function quotedTexts(texts: readonly Pick<UnreadText, 'body' | 'at'>[], shownAt: number): string {
  // A picture may come without words.
  const written = texts.filter(({ body }) => body.trim())
  const telling = written.filter(({ body }) => !isCourtesy(body))
  const shown = telling.length > 0 ? telling.slice(-TEXTS_QUOTED) : written.slice(-1)
  const words = shown.map(({ body, at }, index) => {
    const limit = index < shown.length - 1 ? QUOTED_BEFORE : QUOTED
    return dayBefore(at, shownAt) + (placeholderWords(body) ?? quoted(body, limit))
  })
  return words.filter((one, index) => one !== words[index + 1]).join(' ')
}

/** The client's own words come first. */
function textWords(row: NeedYouRow, shownAt: number): string {
  const { kind, message } = row
  if (!message) return ''
  // The row says "Cancel" itself, but not what else such a text may say.
  const texts = message.texts.filter(({ body, opts_out }) => kind !== 'optout' || !opts_out || /\S\s+\S/.test(body))
  if (texts.length === 0 && message.texts.length > 0) return ''
  const words = quotedTexts(texts, shownAt)
  return dots(words, kind !== 'optout' && unreadWords(row)) || 'New text'
}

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
  const { reason, otherReasons, department, email } = callback
  const wish = !phone && email ? 'Wants an email back' : 'Wants a call back'
  const others = otherReasons.map((one) => quoted(one))
  const count = others.length > 0 && `${others.length + 1} requests`
  return dots(wish, bestTimeWords(callback, shownAt), count, reason && quoted(reason), department, ...others)
}

/** `shownAt` is the time beside these words. */
export function rowDetail(row: NeedYouRow, shownAt = row.at): string {
  const { crisis, visitor, secure, journey } = row
  switch (row.kind) {
    case 'crisis':
      return crisis ? crisisText(row, crisis) : ''
    case 'callback':
      return dots(textWords(row, shownAt), callbackWords(row, shownAt), followed(row), missedWords(row))
    case 'missed':
      return dots(textWords(row, shownAt), missedWords(row), followed(row))
    case 'message':
      return dots(textWords(row, shownAt), followed(row))
    case 'visitor':
      return dots(
        visitor?.message && quoted(visitor.message),
        'Website chat',
        visitor?.email,
        followed(row),
        textWords(row, shownAt),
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
        textWords(row, shownAt),
        'Client replied Cancel: check their appointment',
        missedWords(row),
        callbackWords(row, shownAt),
        followed(row),
        unreadWords(row),
      )
  }
}

/** What a caller in a possible crisis has said since, or besides the call. A visitor with the same phone may be a relative. */
export function crisisWords(row: NeedYouRow, owner: string | null): string {
  const { callback, visitor } = row
  const writer = visitorTitle(visitor?.name, owner)
  return dots(
    textWords(row, row.crisis?.at ?? row.at),
    callback?.reason && quoted(callback.reason),
    ...(callback?.otherReasons.map((reason) => quoted(reason)) ?? []),
    visitor?.message && `${writer && writer !== owner ? `${writer}: ` : ''}${quoted(visitor.message)}`,
  )
}

/** Whoever calls back must not take the visitor for whoever has the phone in Contacts: families share one. */
export function visitorTitle(name: string | null | undefined, owner: string | null): string | null {
  if (!name || !owner) return name || owner || null
  if (!mayBeSamePerson(name, owner)) return `${name} (${possessive(owner)} number)`
  return owner.includes(' or ') ? name : owner
}

export function waitingFor(since: number, now: number): string {
  const minutes = Math.floor((now - since) / MINUTE_MS)
  const hours = Math.floor(minutes / 60)
  if (minutes < 1) return 'waiting since just now'
  if (hours < 1) return `waiting ${minutes} min`
  return `waiting ${hours < 24 ? plural(hours, 'hour') : plural(Math.floor(hours / 24), 'day')}`
}
