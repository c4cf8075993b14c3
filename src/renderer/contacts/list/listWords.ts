/*
 * Finds the words for a contact's row. latestByPhone boils all calls and conversations down to one
 * map, so that listSubtitle only has to look up a contact's keys in it. The subtitle tells an open
 * crisis first, then the latest activity, then how the contact was added, and returns the matching
 * time for listWhen to shorten.
 */
import { SOURCE_HOW, sourceKindOf } from '#renderer/contacts/contactsCopy.ts'
import type { Activity, LineName } from '#renderer/contacts/useActivity.ts'
import type { CallKind } from '#shared/calls/callKind.ts'
import { matchKey, STATUS_LABEL, type PersonRecord } from '#shared/clients/contacts.ts'
import { phoneKey } from '#shared/clients/phone.ts'
import { pastOwnerAt, type PastOwner } from '#shared/clients/phoneOwners.ts'
import { dayOffset, formatDate, shortDate, timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

const CALL_WORDS: Record<CallKind, string> = {
  crisis: 'Crisis flag',
  ai: 'Kivo answered',
  voicemail: 'Voicemail',
  missed: 'Missed call',
  outgoing: 'You called',
  screened: 'Screened call',
  forwarded: 'Called',
  answered: 'Called',
}

interface Latest {
  at: number
  what: string
  lineId: string
}

/** The latest call or text by phone key, or by the id of whoever had the number then. */
export function latestByPhone(
  { latestCalls, convs }: Pick<Activity, 'latestCalls' | 'convs'>,
  owners: readonly PastOwner[] = [],
) {
  const latest = new Map<string, Latest>()
  function note(phone: string, at: number | null, what: string, lineId: string) {
    // When a number has changed hands, earlier calls and texts stay with the person who had it
    // then and don't show up on the new owner's row.
    const key = (at !== null && pastOwnerAt(owners, phone, at)?.personId) || matchKey(phone)
    // At equal times the first one noted stays. Calls are noted before texts, so the call wins.
    if (key && at !== null && at > (latest.get(key)?.at ?? -Infinity)) latest.set(key, { at, what, lineId })
  }
  for (const { phone, at, kind, line_id } of latestCalls) note(phone, at, CALL_WORDS[kind], line_id)
  for (const { contact_phone, said_at, line_id } of convs) note(contact_phone, said_at, 'Text', line_id)
  return latest
}

export function listSubtitle(
  contact: PersonRecord,
  latest: ReadonlyMap<string, Latest>,
  lineName: LineName,
  crisisOpenAt: number | undefined,
): { text: string; at: number | null } {
  if (crisisOpenAt !== undefined) return { text: dots('Crisis flag', timeLabel(crisisOpenAt)), at: crisisOpenAt }
  const status = contact.status === 'new' && STATUS_LABEL.new
  // A contact with two phones can have three entries here: one by id and one for each number. Keys
  // without activity drop out, and the newest entry is taken.
  const [last] = [contact.person_id, ...contact.phones.map(phoneKey)]
    .flatMap((key) => latest.get(key) ?? [])
    .sort((a, b) => b.at - a.at)
  if (last) return { text: dots(status, last.what, lineName(last.lineId)), at: last.at }
  const kind = sourceKindOf(contact)
  const how = (kind !== 'manual' && SOURCE_HOW.get(kind)) || 'to Contacts'
  // An unreadable date parses to NaN, which becomes null, and the row then shows no time.
  return { text: dots(status, `Added ${how}`), at: Date.parse(contact.created_at) || null }
}

/** "9:05", "Tue", "Mar 3" */
export function listWhen(at: number, now: number): string {
  const offset = dayOffset(at, now)
  if (offset >= 0) return timeLabel(at).replace(/ [ap]m$/, '')
  // Seven days back would be the same weekday as today, so weekdays stop at six.
  return offset >= -6 ? formatDate(at, 'shortWeekday') : shortDate(at, now)
}
