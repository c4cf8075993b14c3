/*
 * Holds the wording of the template screens and the small functions that turn a template's data
 * into labels. The list uses them for its order and its cells, and the draft checks share the
 * copy. Nothing here keeps state, and the current time is passed in, so a label depends just on
 * its arguments.
 */
import type { EmailTemplate, SendsAs } from '#shared/email/emailTemplates.ts'
import { shortDate, startOfDay, timeLabel } from '#shared/time/day.ts'

export const TEMPLATES_COPY = {
  title: 'Templates',
  sub: 'Words for emails. Kivo sends those that an automation uses. The others can’t be sent from Kivo yet.',
  notSetUp: 'Set up email first. Kivo adds four starter templates when you do.',
  offline: 'You’re offline. This is the list from earlier, and it can’t be changed until you’re back online.',
  setUp: 'Set up email',
  secureOnly: 'This one can only go as a secure message',
  testSaveFirst: 'Save the template first, then send yourself a test.',
  saveFailed: 'Couldn’t save. Try again.',
  removeFailed: 'Couldn’t remove it. Try again.',
  testFailed: 'The test didn’t send. Try again in a minute.',
  gone: 'This template isn’t there any more. Go back to the list.',
  reloadFailed: 'Their changes didn’t load. Check your connection and reload again.',
  unreadable: 'This template was made with a newer Kivo. Update Kivo to change it.',
}

/**
 * Shown as a preview while there are no templates. These entries are descriptions without ids or
 * content, so they can't be opened or sent.
 */
export const STARTERS: readonly { name: string; sendsAs: SendsAs; about: string }[] = [
  { name: 'Directions and parking', sendsAs: 'regular', about: 'How to find the office and where to park.' },
  { name: 'Forms reminder', sendsAs: 'regular', about: 'A nudge to finish forms before the first visit.' },
  { name: 'After your session', sendsAs: 'regular', about: 'A short note after a visit, with the booking link.' },
  { name: 'Superbill', sendsAs: 'secure', about: 'Always a secure message, because it can carry diagnosis codes.' },
]

export const sendsAsLabel = (sendsAs: SendsAs): string => (sendsAs === 'secure' ? 'Secure message' : 'Regular email')

/**
 * Zero would read as "0 automations", so usedInLabel catches it first and shows a dash.
 */
const automations = (count: number) => (count === 1 ? '1 automation' : `${count} automations`)
export const usedInLabel = ({ length }: readonly string[]): string => (length === 0 ? '—' : automations(length))
export const archiveBlockedText = (count: number): string => `Used in ${automations(count)}, so it can’t be removed.`

/** By name, as people sort: capitals and accents don't count. */
export const visibleTemplates = (templates: readonly EmailTemplate[]): EmailTemplate[] =>
  templates
    .filter(({ archived }) => !archived)
    .toSorted((one, other) => one.name.localeCompare(other.name, undefined, { sensitivity: 'base' }))

/**
 * An unchanged starter is named as such whatever its date. Once edited, it is dated like the
 * others.
 */
export function editedLabel({ origin, edited, updated_at }: EmailTemplate, now: number): string {
  if (origin.startsWith('starter:') && !edited) return 'Kivo’s starter'
  // A missing date and an unreadable one both parse to NaN, which the next check turns into a
  // dash.
  const at = Date.parse(updated_at ?? '')
  if (Number.isNaN(at)) return '—'
  // Compares starts of days, not a span of 24 hours: at 1 am, an edit from 11 pm the evening
  // before already shows as a date.
  return startOfDay(at) === startOfDay(now) ? `Today, ${timeLabel(at)}` : shortDate(at, now)
}
