// What keeps a form from being published.
import { propertyProblem } from '#renderer/formBuilder/inspector/propertyProblem.ts'
import { subscribeProblem } from '#renderer/formBuilder/inspector/subscribeEdits.ts'
import type { BuilderDocument } from '#renderer/formspec/edit/builderDocument.ts'
import { unfinishedRule } from '#renderer/formspec/edit/conditionEdits.ts'
import { elementOf } from '#renderer/formspec/edit/elements.ts'
import { elementTitle } from '#renderer/formspec/edit/elementTitle.ts'
import type { MailingList } from '#shared/email/mailingLists.ts'
import { blankIn } from '#shared/forms/formTemplates.ts'
import { isChoice, isQuestion } from '#shared/formspec/elementTypes.ts'
import type { FormElement, FormSpec } from '#shared/formspec/formSpec.ts'
import { isSubscribeElement } from '#shared/formspec/subscribe.ts'
import { bookingHoursProblems, calendarLinkProblem, type BookingCalendar } from '#shared/schedule/bookingStep.ts'

import type { SettingsSection } from './rail.ts'

/**
 * The orders are 0 for the name, 1 for a form without elements, 2 to 8 for the seven element
 * checks, 9 for the message after a failed send and 10 for an unfinished condition. An eighth
 * check would reach 9 and tie with that message, so the later numbers would have to move.
 */
export interface BuilderProblem {
  /** Null for one that concerns the whole form. */
  id: string | null
  title: string
  text: string
  /** What publishing says when it stops here. */
  toast: string
  /** Where a problem of the whole form is mended. */
  section?: SettingsSection
  /** Publishing names the problem with the lowest. */
  order: number
}

export interface ProblemContext {
  calendars: readonly BookingCalendar[] | null
  /** `available` is null until it is known. */
  mailing: { available: boolean | null; lists: readonly MailingList[] | null }
}

/**
 * The text from find shows that the check failed, and null that it passed. The same text is handed
 * to toast, which may reuse it.
 */
interface ElementCheck {
  find: (element: FormElement, spec: FormSpec, context: ProblemContext) => string | null
  toast: (text: string, element: FormElement) => string
}

/**
 * The order matters twice: the first check that finds something ends the search for that element,
 * and its place sets the problem's order.
 */
const CHECKS: readonly ElementCheck[] = [
  {
    find: (element) => (element.type === 'pdf_document' && !element.blob_id ? 'Choose a PDF.' : null),
    toast: () => 'Choose a PDF for “Read and accept a PDF”.',
  },
  {
    find(element) {
      if (element.type !== 'scheduling') return null
      const { noZone, none, days } = bookingHoursProblems(element.scheduling_config)
      if (noZone) return 'Choose the time zone of the booking hours.'
      // Days holds an entry only for a day with a problem, so any key at all counts.
      return none || Object.keys(days).length > 0 ? 'Fix the booking hours.' : null
    },
    // Tells the two texts of find apart by their first word. The one about the time zone must keep
    // starting with "Choose", or its toast turns into the general one.
    toast: (text) => (text.startsWith('Choose') ? text : 'Fix the booking hours before publishing.'),
  },
  {
    find: (element, _spec, { calendars }) =>
      element.type === 'scheduling' ? calendarLinkProblem(element.scheduling_config, calendars) : null,
    toast: () => 'Choose a calendar for the booking step before publishing.',
  },
  {
    // Compares with false on purpose: while it is null, not known yet, this check doesn't hold up
    // publishing.
    find: (element, _spec, { mailing }) =>
      isSubscribeElement(element) && mailing.available === false
        ? 'Lists aren’t on your Kivo server yet. Remove this question to publish.'
        : null,
    toast: () => 'Lists aren’t on your Kivo server yet. Remove the Subscribe question to publish.',
  },
  {
    find(element, spec, { mailing }) {
      if (!isSubscribeElement(element)) return null
      // Null stands for lists that aren't known, which differs from an empty array, where the
      // server has none. A server without lists was already caught by the check before.
      const ids = mailing.available ? (mailing.lists?.map(({ list_id }) => list_id) ?? null) : null
      return subscribeProblem(spec, element, ids)
    },
    toast: (text) => `Subscribe: ${text}`,
  },
  { find: (element) => propertyProblem(element), toast: (text, element) => `“${elementTitle(element)}”: ${text}` },
  {
    find: (element) => missingWords(element),
    // A paragraph's title is all of it.
    toast: (text, element) => (isQuestion(element) ? `“${elementTitle(element)}”: ${text}` : text),
  },
]

/** Clients would sign a fee of "$[amount]" or read a choice's internal value, and the practice an answer to nothing. */
function missingWords(element: FormElement): string | null {
  // Comes before the test for questions, so headings and other text are searched for blanks too.
  const blank = blankIn(element)
  if (blank) return `Fill in “${blank}”.`
  if (!isQuestion(element) || isSubscribeElement(element)) return null
  if (!element.label?.trim()) return 'Write what this question asks.'
  // Spaces count as no words: the choices "Yes" and " " give a problem.
  const isUnnamed = isChoice(element) && element.options.some(({ label }) => !label?.trim())
  return isUnnamed ? 'Write the words of each choice, or remove it.' : null
}

/**
 * Gives at most one problem, in an array so that flatMap drops the elements without any. The next
 * one shows once the first is mended.
 */
function elementProblem(element: FormElement, spec: FormSpec, context: ProblemContext): BuilderProblem[] {
  for (const [place, { find, toast }] of CHECKS.entries()) {
    const text = find(element, spec, context)
    // The seventh check, for missing words, has place 6 and so gets order 8.
    if (text)
      return [{ id: element.id, title: elementTitle(element), text, toast: toast(text, element), order: 2 + place }]
  }
  return []
}

/**
 * The problems come in the order they are found, not sorted by order. An element can appear twice,
 * once from the checks and once for its condition.
 */
export function problemsOf({ spec, name }: BuilderDocument, context: ProblemContext): BuilderProblem[] {
  const problems: BuilderProblem[] = []
  if (!name.trim()) {
    const text = 'Give the form a name in Settings.'
    const toast = 'Give the form a name in Name and intro.'
    problems.push({ id: null, title: 'Name in Kivo', text, toast, section: 'name', order: 0 })
  }
  if (spec.elements.length === 0) {
    const toast = 'Add at least one question first.'
    problems.push({ id: null, title: 'No questions yet', text: 'Add at least one question.', toast, order: 1 })
  }
  problems.push(...spec.elements.flatMap((element) => elementProblem(element, spec, context)))

  const { title, message } = spec.states.submit_error
  if (!title?.trim() || !message?.trim()) {
    const text = 'Add a title and message in After sending.'
    const toast = 'Add a title and message for when the form doesn’t send (After sending).'
    problems.push({ id: null, title: 'Didn’t send', text, toast, section: 'after', order: 9 })
  }
  // At most one unfinished condition is reported at a time.
  const unfinished = elementOf(spec, unfinishedRule(spec))
  if (unfinished) {
    const text = 'Finish or remove its “Show this when” condition.'
    const toast = 'Finish or remove the “Show this when” condition on the highlighted question.'
    problems.push({ id: unfinished.id, title: elementTitle(unfinished), text, toast, order: 10 })
  }
  return problems
}

/**
 * Sorts a copy, so the caller's list keeps its order. Equal orders stay in document order, and a
 * missing PDF (2) on the last element comes before an unnamed choice (8) on the first. An empty
 * list gives undefined.
 */
export const firstToMend = (problems: readonly BuilderProblem[]): BuilderProblem | undefined =>
  problems.toSorted((one, other) => one.order - other.order)[0]
