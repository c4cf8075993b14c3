import { neverLeft } from '#renderer/calls/model/callItems.ts'
import { aiTransferLabel } from '#renderer/calls/model/callLabels.ts'
import { SOURCE_HOW, sourceKindOf } from '#renderer/contacts/contactsCopy.ts'
import type { LineName } from '#renderer/contacts/useActivity.ts'
import { appointmentPath, conversationPath } from '#renderer/frame/shell/navigation.ts'
import { callPath, type CallHistoryRow, type VoicemailRecord } from '#shared/calls/callHistory.ts'
import { kindOf, remoteNumber } from '#shared/calls/callKind.ts'
import type { PersonRecord } from '#shared/clients/contacts.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { WasTheirs } from '#shared/clients/phoneOwners.ts'
import type { DecryptedMessage } from '#shared/messages/messages.ts'
import { dayOffset, otherClock } from '#shared/time/day.ts'
import { capitalize, dots, fmtClock } from '#shared/values/words.ts'

import { gave988, handledHeading } from './contactCrisis.ts'
import { visitWhen } from './storyWords.ts'

const CLIP_LENGTH = 90
const AUTOMATIC_TITLE = { missed_call_text: 'Missed-call text sent', appointment_reminder: 'Reminder sent' }

export interface StoryText extends Pick<
  DecryptedMessage,
  'id' | 'conversation_id' | 'direction' | 'body' | 'created_at' | 'automatic'
> {
  /** The contact's number in this conversation. */
  phone: string
}

export interface StoryVisit {
  id: string
  start: number
  /** False once it is cancelled or its time was released. */
  live: boolean
  bookedAt: number | null
  cancelledAt: number | null
  clinician: string | null
  /** Where its reminders go. */
  phone: string | null
  /** The name that it was booked in, if that isn't the contact's. */
  bookedFor: string | null
  isInTheirName?: true
  /** As given at the booking. */
  email: string | null
}

export interface StoryRow {
  key: string
  at: number
  title: string
  sub: string
  icon:
    | 'ai'
    | 'siren'
    | 'phone-in'
    | 'phone-out'
    | 'phone-missed'
    | 'voicemail'
    | 'message'
    | 'calendar'
    | 'calendar-check'
    | 'calendar-x'
    | 'person-plus'
    | 'fax'
  /** The contact still waits for an answer to it. */
  attention?: boolean
  link?: string
  fax?: { id: string; action: 'open' | 'confirmation' | null }
}

export interface StoryInput {
  contact: PersonRecord
  /** Others who had one of the contact's numbers, such as a mother and her daughter: either may have called. */
  sharers?: readonly { first_name: string; wasTheirs: WasTheirs }[]
  wasTheirs: WasTheirs
  /** With the contact's numbers; the story leaves out those of others who had them. */
  calls: readonly CallHistoryRow[]
  voicemails: readonly VoicemailRecord[]
  texts: readonly StoryText[]
  visits: readonly StoryVisit[]
  /** The practice's. */
  zone: string | null
  faxes?: readonly StoryRow[]
  /** The name of the office that referred the contact. */
  referrer?: string | undefined
  lineName: LineName
  /** The id of the crisis call that the header shows. */
  crisisInBlock: string | undefined
  now: number
}

function callWords(call: CallHistoryRow, name: string, line: string): Pick<StoryRow, 'title' | 'sub' | 'icon'> {
  const who = name || 'They'
  const duration = (call.duration_s ?? 0) >= 1 && fmtClock(call.duration_s)
  const kind = kindOf(call, false)
  switch (kind) {
    case 'crisis': {
      const handled = call.crisis_handled_at ? handledHeading(call, ', ') : 'Not marked handled'
      const sub = dots(gave988(call) && 'Gave 988', handled, line)
      return call.screening
        ? { title: 'Call screening flagged the call', sub, icon: 'siren' }
        : { title: 'Kivo answered and flagged the call', sub, icon: 'ai' }
    }
    case 'ai':
      return { title: 'Kivo answered', sub: dots(aiTransferLabel(call.ai_transfer), line), icon: 'ai' }
    case 'voicemail':
      return { title: `${who} left a voicemail`, sub: dots(line, duration), icon: 'voicemail' }
    case 'outgoing': {
      const noAnswer = call.outcome !== 'answered' && call.outcome !== 'ringing'
      const title = noAnswer ? 'You called · no answer' : `You called ${name || 'them'}`
      return { title, sub: dots(duration, line), icon: 'phone-out' }
    }
    case 'missed':
      return { title: 'Missed call', sub: line, icon: 'phone-missed' }
    case 'answered':
      return {
        title: `${who} called`,
        sub: dots(line, duration, call.outcome !== 'ringing' && 'answered'),
        icon: 'phone-in',
      }
    case 'screened':
    case 'forwarded':
      return { title: kind === 'screened' ? 'Screened call' : 'Forwarded', sub: dots(line, duration), icon: 'phone-in' }
  }
}

function clip(body: string): string {
  const characters = Array.from(body.trim().replaceAll(/\s+/g, ' '))
  return characters.slice(0, CLIP_LENGTH).join('') + (characters.length > CLIP_LENGTH ? '…' : '')
}

function textRow({ id, direction, body, created_at, automatic, conversation_id }: StoryText, name: string): StoryRow {
  const sender = direction === 'outbound' ? 'You' : name || 'They'
  return {
    key: `t:${id}`,
    at: created_at,
    title: automatic ? AUTOMATIC_TITLE[automatic] : `${sender} texted`,
    sub: body.trim() ? `“${clip(body)}”` : 'Attachment',
    icon: 'message',
    link: conversationPath(conversation_id),
  }
}

/** The booking or its cancellation, and from its day on also the visit itself. */
function visitRows(
  { id, start, live, bookedAt, cancelledAt, clinician, bookedFor }: StoryVisit,
  { now, zone }: StoryInput,
): StoryRow[] {
  const who = dots(bookedFor && `for ${bookedFor}`, clinician && `with ${clinician}`)
  const booking: StoryRow = {
    key: `a:${id}`,
    at: (live ? null : cancelledAt) ?? bookedAt ?? start,
    title: live ? 'Visit booked' : 'Visit cancelled',
    sub: dots(visitWhen(start, zone), who),
    icon: live ? 'calendar-check' : 'calendar-x',
    link: appointmentPath(id, start),
  }
  if (!live || dayOffset(start, now) > 0) return [booking]
  const sub = dots(start > now && 'Coming up', otherClock(start, zone), who)
  return [
    booking,
    { key: `visit:${id}`, at: start, title: 'Visit', sub, icon: 'calendar', link: appointmentPath(id, start) },
  ]
}

function addedRows({ contact, referrer }: StoryInput): StoryRow[] {
  const at = Date.parse(contact.created_at)
  const kind = sourceKindOf(contact)
  const title = kind === 'fax' ? 'Contact created from a fax' : 'Added to Contacts'
  const sub = kind === 'fax' && referrer ? `Referred by ${referrer}` : capitalize(SOURCE_HOW.get(kind) ?? '')
  return Number.isNaN(at) ? [] : [{ key: 'added', at, title, sub, icon: 'person-plus' }]
}

/** The first names of everyone who may have called or texted from that number then. */
export function namesOn(
  { contact, sharers = [] }: Pick<StoryInput, 'contact' | 'sharers'>,
  ...when: Parameters<WasTheirs>
): string {
  const people = [contact, ...sharers.filter((one) => one.wasTheirs(...when))]
  return [...new Set(people.flatMap(({ first_name }) => first_name.trim() || []))].join(' or ')
}

/** Everything that happened with a contact, newest first. */
export function buildStory(input: StoryInput): StoryRow[] {
  const { wasTheirs, texts, visits, lineName, crisisInBlock } = input
  const whoUsed = (number: string, at: number) => namesOn(input, number, at)
  // Partners, or both parents, may be on one contact, and what one of them wrote isn't for the other.
  const withPhone = (number: string, sub: string) => dots(input.contact.phones.length > 1 && formatPhone(number), sub)
  const calls = input.calls.filter((call) => wasTheirs(remoteNumber(call), call.created_at))
  const voicemails = input.voicemails.filter(({ from_number, created_at }) => wasTheirs(from_number, created_at))

  // A voicemail stands for its call. The audio of an answered or flagged call is a recording and must not hide the call.
  const isMessage = (call: CallHistoryRow) => kindOf(call, true) === 'voicemail'
  const recorded = new Set(calls.filter((call) => !isMessage(call)).map(({ id }) => id))
  const messages = voicemails.filter(({ call_id }) => !recorded.has(call_id))
  const waiting = new Set(calls.flatMap(({ id, waits }) => (waits === 'voicemail' ? id : [])))
  const replaced = new Set([crisisInBlock, ...messages.map(({ call_id }) => call_id)])

  const callRows = calls
    .filter((call) => !replaced.has(call.id) && !neverLeft(call))
    .map((call): StoryRow => {
      const words = callWords(call, whoUsed(remoteNumber(call), call.created_at), lineName(call.line_id))
      const attention = call.waits === 'missed' || call.waits === 'voicemail'
      const sub = withPhone(remoteNumber(call), words.sub)
      return { key: `c:${call.id}`, at: call.created_at, ...words, sub, attention, link: callPath(call.id) }
    })
  const voicemailRows = messages.map(({ id, call_id, line_id, from_number, created_at }): StoryRow => ({
    key: `v:${id}`,
    at: created_at,
    title: `${whoUsed(from_number, created_at) || 'They'} left a voicemail`,
    sub: withPhone(from_number, lineName(line_id)),
    icon: 'voicemail',
    attention: waiting.has(call_id),
    link: `/calls?tab=voicemail${call_id && `&call=${encodeURIComponent(call_id)}`}`,
  }))

  const rows = [
    ...callRows,
    ...voicemailRows,
    ...texts.map((text) => {
      const row = textRow(text, whoUsed(text.phone, text.created_at))
      return { ...row, sub: withPhone(text.phone, row.sub) }
    }),
    ...visits.flatMap((visit) => visitRows(visit, input)),
    ...(input.faxes ?? []),
    ...addedRows(input),
  ]
  return rows.sort((one, other) => other.at - one.at)
}

export const nextVisitOf = (visits: readonly StoryVisit[], now: number): StoryVisit | undefined =>
  visits.filter(({ live, start }) => live && start >= now).sort((one, other) => one.start - other.start)[0]
