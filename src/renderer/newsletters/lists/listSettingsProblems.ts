/*
 * Checks the texts of a list's confirmation settings and gives at most one message per field. Each
 * text has its own set of placeholders that are filled in, and any other placeholder is reported
 * before a missing or overlong text. An empty result means that nothing was found.
 */
import { LIST_LIMITS, type ListFields } from '#shared/email/mailingLists.ts'
import { placeholdersIn } from '#shared/practice/placeholders.ts'
import { andList, formatCount } from '#shared/values/words.ts'

export type ListSettings = Pick<
  ListFields,
  'confirm_required' | 'confirm_subject' | 'confirm_body' | 'confirmed_message'
>

/**
 * Picking the four fields by name leaves out the rest of what is passed in, so a whole list can be
 * given and only its settings come back.
 */
export const settingsOf = ({
  confirm_required,
  confirm_subject,
  confirm_body,
  confirmed_message,
}: ListFields): ListSettings => ({ confirm_required, confirm_subject, confirm_body, confirmed_message })

/** The placeholders that are filled in each text. */
const FILLED = {
  confirm_subject: ['{practice}'],
  confirm_body: ['{first_name}', '{list}', '{practice}'],
  confirmed_message: ['{list}', '{practice}'],
} as const
type Text = keyof typeof FILLED

/**
 * Uses some and not includes, because includes on these literal tuples wouldn't accept a plain
 * string.
 */
const strayIn = (field: Text, text: string) =>
  placeholdersIn(text).filter((mark) => !FILLED[field].some((filled) => filled === mark))
const tooLong = (field: Text, text: string) =>
  text.length > LIST_LIMITS[field] && `Keep it under ${formatCount(LIST_LIMITS[field])} characters.`

/**
 * Names the first stray placeholder only. For '{first_name}' in the confirmed message it says that
 * only {list} and {practice} are filled in.
 */
function strayProblem(field: Text, text: string): string | false {
  const [stray] = strayIn(field, text)
  return !!stray && `Only ${andList(FILLED[field])} are filled in. Remove ${stray}.`
}

/**
 * A name placeholder wins wherever it stands: 'On {date}, {first_name}' gets the message about
 * names, not the one about {date}. A blank subject matters only while confirmation is required.
 */
function subjectProblem(subject: string, required: boolean): string | false {
  const stray = strayIn('confirm_subject', subject)
  if (stray.includes('{first_name}')) return 'Names can’t go in the subject. Use {first_name} in the message instead.'
  if (stray[0]) return `Only {practice} is filled in here. Remove ${stray[0]}.`
  return (required && !subject.trim() && 'Add a subject.') || tooLong('confirm_subject', subject)
}

/** By field, what keeps the texts from being saved. */
export function listSettingsProblems(draft: ListSettings): Partial<Record<Text, string>> {
  const { confirm_required: required, confirm_subject, confirm_body, confirmed_message } = draft
  const found: [Text, string | false][] = [
    ['confirm_subject', subjectProblem(confirm_subject, required)],
    [
      'confirm_body',
      strayProblem('confirm_body', confirm_body) ||
        (required && !confirm_body.trim() && 'Add a message.') ||
        tooLong('confirm_body', confirm_body),
    ],
    [
      'confirmed_message',
      strayProblem('confirmed_message', confirmed_message) || tooLong('confirmed_message', confirmed_message),
    ],
  ]
  // Fields without a problem are dropped and not kept as false, so the result has a key only where
  // there is a message.
  return Object.fromEntries(found.filter(([, problem]) => problem))
}
