import type { AudienceKind } from '#shared/messages/bulkTexts.ts'
import { fillPlaceholders, placeholdersIn } from '#shared/practice/placeholders.ts'
import { addDay, formatDay } from '#shared/time/day.ts'

import { isAppointmentAudience } from './audienceChoice.ts'

const NAME = '{first_name}'
const BASE_PLACEHOLDERS = [NAME, '{practice}']
const APPOINTMENT_PLACEHOLDERS = ['{date}', '{time}', '{booking_link}']
const SAMPLE_LINK = '(booking link)'

function usualPlaceholders(kind: AudienceKind | null): string[] {
  if (isAppointmentAudience(kind)) return [...BASE_PLACEHOLDERS, ...APPOINTMENT_PLACEHOLDERS]
  return kind === 'waitlist' ? [...BASE_PLACEHOLDERS, '{booking_link}'] : BASE_PLACEHOLDERS
}

/** Contacts are encrypted, so the service has no name for a number that was picked there: it would write "Hi there". */
const hasNames = (kind: AudienceKind | null) => kind !== 'numbers'

/** What the service says it can fill in, once it has been asked. */
export const placeholdersFor = (kind: AudienceKind | null, offered?: string[] | null): string[] =>
  (offered ?? usualPlaceholders(kind)).filter((one) => one !== NAME || hasNames(kind))

const unknownPlaceholders = (body: string, allowed: string[]) =>
  placeholdersIn(body).filter((one) => !allowed.includes(one))

/** A template leaves blanks such as "[what changed]" for the person to fill in. */
const unfilledBlanks = (body: string): string[] => body.match(/\[[^[\]]{1,60}\]/g) ?? []

function unfillableText(placeholders: string[], kind: AudienceKind | null): string {
  const listed = placeholders.join(', ')
  if (placeholders.includes(NAME) && !hasNames(kind))
    return `Kivo can’t fill in ${listed} for people picked from Contacts.`
  // A mistyped placeholder wouldn't work for appointments either.
  if (isAppointmentAudience(kind) || !placeholders.every((one) => APPOINTMENT_PLACEHOLDERS.includes(one)))
    return `Kivo can’t fill in ${listed}.`
  const [works, them] = placeholders.length === 1 ? ['works', 'it'] : ['work', 'them']
  return `${listed} only ${works} for appointments. Remove ${them}, or pick an appointment audience.`
}

/** What keeps a body from being sent, as sentences. */
export function bodyProblems(body: string, kind: AudienceKind | null, allowed: string[]): string[] {
  const unknown = unknownPlaceholders(body, allowed)
  const blanks = unfilledBlanks(body)
  return [
    ...(unknown.length > 0 ? [unfillableText(unknown, kind)] : []),
    ...(blanks.length > 0 ? [`Fill in ${blanks.join(', ')}.`] : []),
  ]
}

/** Stands in until the server has sent a sample. */
export function renderSample(body: string, practice: string, today: string): string {
  const date = formatDay(addDay(today), 'weekdayMonthDay')
  return fillPlaceholders(body, { first_name: 'Alex', practice, date, time: '10:00 am', booking_link: SAMPLE_LINK })
}

/** Puts a blank before the token unless there is one. */
export function insertAt(body: string, at: number, token: string): { body: string; cursor: number } {
  const before = body.slice(0, Math.max(0, at))
  const head = before + (/\S$/.test(before) ? ' ' : '') + token
  return { body: head + body.slice(before.length), cursor: head.length }
}
