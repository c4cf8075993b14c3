/*
 * Builds the wording around a new text from counts, reasons and labels: the button, the warnings
 * before sending, the confirmation and the reasons for leaving people out. The functions are pure,
 * and callers pass in names, line and time already formatted.
 */
import { andList, peopleCount, plural } from '#shared/values/words.ts'

import type { SkippedPerson } from './recipients.ts'

/**
 * One person gives “Send”; three with a time give “Schedule for 3 people”.
 */
export function newTextAction(people: number, scheduled: boolean): string {
  if (people < 2) return scheduled ? 'Schedule' : 'Send'
  return `${scheduled ? 'Schedule for' : 'Send to'} ${peopleCount(people)}`
}

/** Whoever sends means these people too. */
export function notAddedText({ typed, pasted }: { typed: string; pasted: string }): string | null {
  if (typed.trim())
    return `“${typed.trim()}” isn’t on this text yet. Pick a contact, enter a 10-digit number, or clear the field.`
  // With both inputs blank this gives an empty string, not null, so callers should test for
  // truthiness.
  return pasted.trim() && 'The pasted list isn’t on this text yet. Add its numbers, or clear it.'
}

/**
 * The order here is the order in the sentence. A reason that isn't listed adds no words to the
 * notice.
 */
const SKIP_WORDS = [
  { reason: 'opted_out', one: 'asked not to be texted', many: 'people asked not to be texted' },
  { reason: 'blocked', one: 'is blocked', many: 'numbers are blocked' },
  { reason: 'invalid', one: 'isn’t a full phone number', many: 'numbers aren’t full phone numbers' },
]

/** The sentence above a text that some of its `total` recipients won't get. */
export function skippedNotice(
  total: number,
  skipped: SkippedPerson[],
  label: (phone: string) => string,
): string | null {
  if (skipped.length === 0) return null
  const parts = SKIP_WORDS.flatMap(({ reason, one, many }) => {
    const [first, ...others] = skipped.filter((person) => person.reason === reason)
    if (!first) return []
    // A single person is named by label; from two on a number stands in, where the 1 is for
    // `first`.
    return others.length === 0 ? `${label(first.phone)} ${one}` : `${others.length + 1} ${many}`
  })
  // `total` includes the skipped: 5 with 2 skipped leaves “3 people will.”
  const will = total - skipped.length
  return `${andList(parts)}, so they won’t get this. ${will > 0 ? `${peopleCount(will)} will.` : 'Nobody else is on this text.'}`
}

export function skipReasonText(reason: string, scheduled: boolean): string {
  if (reason === 'opted_out') return 'Asked not to be texted'
  if (reason === 'blocked') return 'Blocked'
  if (reason === 'invalid') return 'Not a full phone number'
  if (reason === 'not_sent') return scheduled ? 'Couldn’t be scheduled' : 'Couldn’t be sent'
  return 'Can’t be texted'
}

export const needsBulkCheck = (people: number, pasted: number): boolean => people >= 2 || pasted > 0

function pastedSentence(people: number, pasted: number): string {
  if (pasted === 0) return ''
  // Starts with a space because it follows a full sentence. Of 5 people with 2 pasted it says “2
  // of them were pasted from a list.”
  if (pasted < people) return ` ${pasted} of them ${pasted === 1 ? 'was' : 'were'} pasted from a list.`
  return people === 1 ? ' The number was pasted from a list.' : ' All of them were pasted from a list.'
}

/** The confirmation before a text goes to several people, or to a pasted number. */
export function bulkCheckText(text: { people: number; pasted: number; line: string; when: string | null }) {
  const { people, pasted, line, when } = text
  const who = peopleCount(people)
  const copy = people === 1 ? 'They get it' : 'Each person gets their own copy'
  // A scheduled text can still be cancelled, so the warning that it can't be taken back is kept
  // for sending now.
  const takingBack = when
    ? 'You can cancel them before they go out.'
    : `Once sent, ${people === 1 ? 'it' : 'they'} can’t be taken back.`
  return {
    title: when ? `Schedule this text for ${who}?` : `Send this text to ${who}?`,
    body: `${copy} from ${line}${when ? ` on ${when}` : ''}.${pastedSentence(people, pasted)}`,
    foot: `${plural(people, 'text')}. ${takingBack}`,
    action: newTextAction(people, when !== null),
  }
}
