/*
 * Turns fax records into the titles, subtitles and sentences that screens show. Callers pass in
 * the names, the current time and the settings; where the two directions read differently, a
 * function branches on direction and then on status. Small helpers supply the parts, which come
 * back empty or null when unknown, and dots puts them together. Creation times are epoch
 * milliseconds, with 0 standing for an unknown time.
 */
import { formatPhone, phoneKey } from '#shared/clients/phone.ts'
import { isSending, type FaxContact, type FaxRecord } from '#shared/practice/fax.ts'
// How a fax reads, the same on every screen.
import { dayLabel, dayOffset, formatDate, timeLabel } from '#shared/time/day.ts'
import { dots, plural } from '#shared/values/words.ts'
import { spineTime } from '#ui/spine/spineText.ts'

import { FAX_COPY, FAX_KIND_WORDS, FAX_WORDS, LABEL_WORDS } from './faxCopy.ts'
import { faxContactOf, isUnopenable } from './faxRules.ts'

type Optional = string | null | undefined

const BAD_DOCUMENT_TEXT =
  'Kivo couldn’t convert these pages for faxing. Try again; if it keeps failing, download the PDF and send it with Add pages.'
/** The service's advice for a file that the sender chose, which doesn't help with pages that Kivo put together. */
const OLD_BAD_DOCUMENT = /save it as a pdf again/i

/**
 * The short form goes into subtitles, the long one stands alone. The key type admits null and
 * undefined, so a fax without a failure code can be looked up directly and finds nothing.
 */
const FAILURES = new Map<Optional, [short: string, long: string]>([
  ['busy', ['line busy', 'The fax line was busy. Try again in a few minutes.']],
  ['no_answer', ['no answer', 'The fax machine didn’t answer. Check the number and try again.']],
  ['invalid_number', ['not a fax number', 'That number doesn’t take faxes. Check it and try again.']],
  ['rejected', ['refused by their fax', 'The receiving fax machine refused the fax.']],
  ['bad_document', ['the PDF couldn’t be faxed', BAD_DOCUMENT_TEXT]],
  ['cancelled', ['cancelled', 'The fax was cancelled.']],
  ['line_dropped', ['line dropped', 'The line dropped while sending. Try again.']],
])

/**
 * A missing name is returned as it is, so callers get a falsy part rather than text such as "to
 * null".
 */
const prefixed = (word: string, name: Optional) => name && `${word} ${name}`

/**
 * Null, 0 and negative counts give null, so no line says "0 pages".
 */
export const pagesText = (count: number | null): string | null => (count && count > 0 ? plural(count, 'page') : null)

export const labelWords = ({ label, labelText }: FaxRecord): string | null =>
  label === 'other' ? labelText : label && LABEL_WORDS[label]

const failureShort = ({ failureCode }: FaxRecord): string => FAILURES.get(failureCode)?.[0] ?? 'try again'

export function faxFailureText({ failureCode, failureMessage }: FaxRecord): string {
  // This has to come before the next line, where the service's message would win over Kivo's own
  // text.
  if (failureCode === 'bad_document' && OLD_BAD_DOCUMENT.test(failureMessage ?? '')) return BAD_DOCUMENT_TEXT
  return failureMessage ?? FAILURES.get(failureCode)?.[1] ?? 'The fax didn’t go through. Try again.'
}

export const receivedFailureText = (from: Optional): string =>
  `A fax${from ? ` from ${from}` : ''} started coming in but didn’t finish. Ask them to send it again.`

export const faxClock = ({ createdAt }: FaxRecord) => (createdAt ? spineTime(new Date(createdAt)) : null)

export const faxDay = (at: number, now: number): string => (at ? dayLabel(at, now) : FAX_WORDS.noDate)

/** "today 9:12 am", "Thu 4:30 pm", "Mar 5, 8:02 am"; empty for an unknown time */
export function faxWhen(at: number, now: number): string {
  if (!at) return ''
  const offset = dayOffset(at, now)
  // Today is 0 and yesterday -1; a time on a later day than now also lands here.
  if (offset >= -1) return `${dayLabel(at, now).toLowerCase()} ${timeLabel(at)}`
  // Weekdays stop at -6 because seven days back falls on today's weekday again. So -3 gives a
  // weekday, and -7 gives month and day with a comma.
  return `${offset >= -6 ? formatDate(at, 'shortWeekday') : `${formatDate(at, 'monthDay')},`} ${timeLabel(at)}`
}

/** "9:12", "Yest.", "Mon", "Jan 5" */
export function lastFaxWhen(at: number, now: number): string {
  if (!at) return ''
  const offset = dayOffset(at, now)
  // Cuts off the half of the day, so "9:12 am" becomes "9:12".
  if (offset >= 0) return timeLabel(at).replace(/ [ap]m$/, '')
  return offset === -1 ? 'Yest.' : formatDate(at, offset >= -6 ? 'shortWeekday' : 'monthDay')
}

export interface FaxNames {
  faxContacts: readonly FaxContact[]
  /** From `clientNamesByNumber`. */
  clientsByNumber?: ReadonlyMap<string, string | null>
}

export function faxTitle(fax: FaxRecord, { faxContacts, clientsByNumber }: FaxNames): string {
  const inbound = fax.direction === 'inbound'
  // Client names are keyed by the last ten digits, so the +1 test keeps a foreign number with the
  // same ending from taking a client's name. Outbound faxes skip this lookup.
  const client = inbound && fax.number?.startsWith('+1') && clientsByNumber?.get(phoneKey(fax.number))
  // The office's saved name wins over a client's. A number shared by differently named clients
  // maps to null and so shows as the number.
  const name = faxContactOf(fax, faxContacts)?.name || client || formatPhone(fax.number)
  if (name) return name
  if (inbound && isUnopenable(fax)) return FAX_COPY.newFax
  return inbound && fax.status === 'receiving' ? FAX_WORDS.arrivingTitle : FAX_COPY.unknownNumber
}

/** `numberName` is given only where the practice has several fax numbers. */
export function faxRowSubtitle(fax: FaxRecord, client: Optional, numberName: Optional): string {
  const [to, pages, label] = [prefixed('to', numberName), pagesText(fax.pages), labelWords(fax)]
  if (fax.direction === 'outbound') {
    // A client's name takes the place of the page count, which shows only when no client is given.
    if (isSending(fax)) return dots(FAX_WORDS.sending, label, client ?? pages)
    if (fax.status === 'delivered') return dots(FAX_WORDS.delivered, label, client ?? pages)
    return dots(FAX_WORDS.didntGoThrough, failureShort(fax))
  }
  // The order of these tests matters: a locked fax with status pending_key reads as waiting for
  // its key, and a locked one that failed reads as not arrived.
  if (fax.status === 'pending_key') return dots(FAX_WORDS.waitingForKey, to, pages)
  if (fax.status === 'receiving') return dots(FAX_WORDS.arriving, to)
  if (fax.status === 'failed') return dots(FAX_WORDS.didntArrive, to, 'ask them to send it again')
  if (fax.locked) return dots(FAX_WORDS.cantOpenHere, to, pages)
  // A fax that is done and has no number name, label, client or pages would leave nothing to show,
  // hence the plain word.
  return dots(!fax.done && FAX_WORDS.newFax, to, label, client, pages) || 'Fax'
}

/** `sentBy` is given only for a colleague's failed send that was escalated. */
export function faxTodaySubtitle(
  fax: FaxRecord,
  { isUnknownOffice, toNumberName, sentBy }: { isUnknownOffice: boolean; toNumberName?: Optional; sentBy?: Optional },
): string {
  if (fax.direction === 'outbound') {
    const escalated = sentBy && dots(`sent by ${sentBy}`, 'not handled for 4 hours')
    return dots('Fax didn’t go through', failureShort(fax), prefixed('from', toNumberName), escalated)
  }
  const [to, pages] = [prefixed('to', toNumberName), pagesText(fax.pages)]
  if (isUnopenable(fax)) {
    const why = fax.status === 'pending_key' ? FAX_WORDS.waitingForKey : FAX_WORDS.cantOpenHere
    return dots(FAX_COPY.newFax, why.toLowerCase(), to, pages)
  }
  return dots(
    FAX_COPY.newFax,
    to,
    labelWords(fax),
    pages,
    isUnknownOffice && !fax.faxContactId && 'not in your fax contacts',
  )
}

export function faxEyebrow({ direction, status, createdAt }: FaxRecord, now: number, ourName: Optional, multi = false) {
  const when = faxWhen(createdAt, now)
  if (direction === 'outbound') {
    return dots('Fax', prefixed(status === 'failed' ? 'tried' : 'sent', when), prefixed('from', ourName))
  }
  const verb = status === 'receiving' ? 'arriving since' : status === 'failed' ? 'started' : 'received'
  return dots('Fax', prefixed(verb, when), multi ? prefixed('to', ourName) : ourName)
}

export function faxMeta(fax: FaxRecord, facts: { isContact: boolean; contactsOn: boolean; sentBy: Optional }): string {
  const number = formatPhone(fax.number)
  // False for a fax that isn't from or to a contact, so the lines below fall back: outbound to the
  // bare number, inbound to the note that it isn't in the contacts, if contacts are on.
  const office = facts.isContact && dots(number, FAX_COPY.faxContact)
  if (fax.direction === 'outbound') return dots(office || number, prefixed('sent by', facts.sentBy))
  return dots(office || (facts.contactsOn && number && FAX_COPY.notInContacts), pagesText(fax.pages))
}

export function deliveredWords({ deliveredAt, completedAt, pages, coverPage }: FaxRecord) {
  const at = deliveredAt ?? completedAt
  // Three pages with a cover give "all 3 pages, with a cover page"; an unknown page count leaves
  // only the cover note.
  return {
    title: at === null ? FAX_WORDS.delivered : `Delivered at ${timeLabel(at)}`,
    sub: [prefixed('all', pagesText(pages)), coverPage && 'with a cover page'].filter(Boolean).join(', '),
  }
}

export const faxContactSub = ({ kind, faxNumber, createdAt }: FaxContact, now: number): string =>
  dots(FAX_KIND_WORDS[kind], formatPhone(faxNumber), dayOffset(createdAt, now) >= 0 && 'added today')

const ADDED = {
  sent: 'By Kivo, from a fax you sent',
  named_sender: 'Named from a fax you received',
  manual: 'Added by hand',
}

export const faxContactAdded = ({ source, createdAt }: FaxContact): string =>
  ADDED[source] + (createdAt ? ` on ${formatDate(createdAt, 'monthDay')}` : '')

export interface FaxStoryWords {
  title: string
  sub: string
  action: 'open' | 'confirmation' | null
}

export function faxStoryWords(
  fax: FaxRecord,
  office: string,
  sender: Optional,
  confirmationOn: boolean,
): FaxStoryWords {
  const [label, pages, by] = [labelWords(fax), pagesText(fax.pages), prefixed('by', sender)]
  if (fax.direction === 'inbound') {
    return { title: `${label ?? 'Fax'} from ${office}`, sub: dots('Fax', label, pages), action: 'open' }
  }
  if (fax.status === 'failed') {
    const sub = dots(FAX_WORDS.didntGoThrough, failureShort(fax), by)
    return { title: `Fax to ${office} didn’t go through`, sub, action: 'open' }
  }
  const sheets = pages && fax.coverPage ? `${pages} with cover` : pages
  if (fax.status === 'delivered') {
    // The confirmation is offered only if the feature is on and this fax has one.
    const action = confirmationOn && fax.hasConfirmation ? 'confirmation' : 'open'
    return {
      title: `${label ? `${label} faxed` : 'Faxed'} to ${office}`,
      sub: dots(FAX_WORDS.delivered, sheets, by),
      action,
    }
  }
  // An outbound status other than failed or delivered ends up here. The label is lowercased
  // because it stands inside the sentence, and the null action means that nothing is offered yet.
  const title = `Faxing ${label ? `${label.toLowerCase()} ` : ''}to ${office}`
  return { title, sub: dots(FAX_WORDS.sending, sheets, by), action: null }
}
