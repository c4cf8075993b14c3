import { MINUTE_MS } from '#shared/day.ts'
import { dots, fmtClock, plural } from '#shared/words.ts'

import type { JourneyReason, NeedYouRow } from './needYouRow.ts'

const JOURNEY_REASON: Record<JourneyReason, string> = {
  not_booked: 'Hasn’t booked yet',
  no_email: 'Left no email address',
  reply_failed: 'The reply didn’t send',
}

function quoted(text: string, limit = 120): string {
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

function textPart({ message }: NeedYouRow): string {
  if (!message) return ''
  if (message.preview) return `and a text: ${quoted(message.preview, 60)}`
  return message.unread > 1 ? `and ${message.unread} texts` : 'and a text'
}

export function rowDetail(row: NeedYouRow): string {
  const { crisis, callback, voicemail, message, secure, journey } = row
  switch (row.kind) {
    case 'crisis':
      return crisis?.screened
        ? 'Call screening flagged this call as a possible crisis. Listen, then call back.'
        : 'The AI receptionist flagged this call as a possible crisis. Listen, then call back.'
    case 'callback':
      return dots(
        !row.phone && callback?.email ? 'Wants an email back' : 'Wants a call back',
        callback?.bestTime,
        callback?.department,
        textPart(row),
      )
    case 'missed':
      return dots(
        row.missedCount > 1 ? `${row.missedCount} missed calls` : 'Missed call',
        voicemail ? `voicemail ${fmtClock(voicemail.durationS)}`.trim() : 'no voicemail',
        textPart(row),
      )
    case 'message':
      if (message?.preview) return quoted(message.preview)
      return message && message.unread > 1 ? `${message.unread} new texts` : 'New text'
    case 'secure':
      return secure && secure.unread > 1 ? `Secure chat · ${secure.unread} new messages` : 'Secure chat · new message'
    case 'journey':
      return journey ? JOURNEY_REASON[journey.reason] : ''
    case 'optout':
      return 'Client replied Cancel: check their appointment'
  }
}

export function waitingFor(since: number, now: number): string {
  const minutes = Math.floor((now - since) / MINUTE_MS)
  const hours = Math.floor(minutes / 60)
  if (minutes < 1) return 'waiting since just now'
  if (hours < 1) return `waiting ${minutes} min`
  return `waiting ${hours < 24 ? plural(hours, 'hour') : plural(Math.floor(hours / 24), 'day')}`
}
