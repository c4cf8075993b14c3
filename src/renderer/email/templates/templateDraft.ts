// What the template editor holds, and what keeps it from being saved.
import { parseMarks, runsToMarks } from '#renderer/email/editor/marks.ts'
import { editableSpec } from '#renderer/email/editor/validateSpec.ts'
import { BLOCK_FIELDS, type BlockField, type EmailBlockSpec } from '#shared/email/email.ts'
import {
  SecureContentSchema,
  TEMPLATE_LIMITS,
  type EmailTemplate,
  type SecureContent,
  type SendsAs,
  type TemplateInput,
} from '#shared/email/emailTemplates.ts'
import { oneOf, recordOf, textOr } from '#shared/values/read.ts'
import { stableStringify } from '#shared/values/stableStringify.ts'

import { TEMPLATES_COPY } from './templateWords.ts'

/**
 * Holds the words of both kinds at once, so switching between regular and secure loses nothing. A
 * save then sends one kind's words and drops the other's.
 */
export interface TemplateDraft {
  name: string
  sendsAs: SendsAs
  /** Of a regular e-mail. */
  subject: string
  spec: EmailBlockSpec
  /** Of a secure message, as marks. */
  pageTitle: string
  secureText: string
}

/**
 * A function, not a constant, so that each new draft gets its own objects and none is shared
 * between two editors.
 */
const blankSpec = (): EmailBlockSpec => ({
  v: 1,
  style: { font: 'sans', logo: true },
  blocks: [
    { type: 'heading', level: 1, text: [{ t: 'text', value: 'A note from us' }] },
    {
      type: 'text',
      text: [
        { t: 'text', value: 'Hi ' },
        { t: 'field', name: 'first_name', fallback: 'there' },
        { t: 'text', value: ',' },
      ],
    },
  ],
})

/**
 * Uses safeParse so that a null template, missing content and content of another shape all give
 * null instead of throwing.
 */
const secureOf = (template: EmailTemplate | null): SecureContent | null =>
  SecureContentSchema.safeParse(template?.secure).data ?? null

/** False for a template whose words this Kivo can't read; saving would replace them. */
export const isEditable = (template: EmailTemplate | null): boolean =>
  !template || (template.sends_as === 'regular' ? editableSpec(template.spec) : secureOf(template)) !== null

/**
 * Fills gaps with defaults: a new template starts as a secure message with a blank title and the
 * standard blocks. A spec that can't be read is also replaced by those blocks, so isEditable has
 * to be asked before such a draft is offered for saving.
 */
export function draftOf(template: EmailTemplate | null): TemplateDraft {
  const secure = secureOf(template)
  return {
    name: template?.name ?? '',
    sendsAs: template?.sends_as ?? 'secure',
    subject: template?.subject ?? '',
    spec: editableSpec(template?.spec) ?? blankSpec(),
    pageTitle: secure?.page_title ?? '',
    secureText: runsToMarks(secure?.body ?? [], 'label'),
  }
}

/**
 * Compares contents, not identity, so an edit that is undone by hand counts as no change.
 */
export const sameDraft = (one: TemplateDraft, other: TemplateDraft): boolean =>
  stableStringify(one) === stableStringify(other)

/** What is stored beside the e-mail's blocks. Older readers know only the last three fields. */
export interface StoredWords extends Omit<TemplateDraft, 'spec'> {
  /**
   * The same marker whatever sendsAs says, so a regular email's draft carries it too. storedWords
   * rejects anything without it.
   */
  kind: 'secure'
}

export const wordsOf = ({ spec: _spec, ...words }: TemplateDraft): StoredWords => ({ kind: 'secure', ...words })

/**
 * Reads back what wordsOf produced, treating it as unknown data. The marker, title and secure text
 * must be there, or the result is null. The name, subject and kind of sending may be absent and
 * are then taken from the other draft.
 */
export function storedWords(stored: unknown, otherwise: TemplateDraft): StoredWords | null {
  const { kind, pageTitle, secureText, name, subject, sendsAs } = recordOf(stored)
  if (kind !== 'secure' || typeof pageTitle !== 'string' || typeof secureText !== 'string') return null
  // These bounds are wider than those of a save, so a draft that is somewhat too long can still be
  // restored and shortened. The text gets more room because its marks include braces and field
  // names.
  if (pageTitle.length > 2 * TEMPLATE_LIMITS.pageTitleChars) return null
  if (secureText.length > 4 * TEMPLATE_LIMITS.secureBodyChars) return null
  return {
    kind,
    pageTitle,
    secureText,
    name: textOr(name, otherwise.name),
    subject: textOr(subject, otherwise.subject),
    sendsAs: oneOf(['regular', 'secure'], sendsAs) ?? otherwise.sendsAs,
  }
}

export type ParsedSecure = { ok: true; content: SecureContent } | { ok: false; error: string }

/**
 * Turns the typed marks into content that can be saved, or gives the first error found: syntax,
 * then fields, then emptiness, then length, then number of runs.
 */
export function parseSecure(title: string, marks: string, allowed: readonly BlockField[]): ParsedSecure {
  const read = parseMarks(marks, 'label')
  if (!read.ok) return read
  // An empty list means no restriction beyond the known block fields, not that all fields are
  // forbidden.
  const fields = allowed.length > 0 ? allowed : BLOCK_FIELDS
  const { runs } = read
  if (runs.some((run) => run.t === 'field' && !fields.includes(run.name))) {
    return { ok: false, error: 'That field can’t go in a secure message. Use Insert a field.' }
  }
  if (runs.length === 0) return { ok: false, error: 'Add the words of the secure message.' }
  // A field counts by the length of its fallback, as the name that will replace it isn't known
  // here.
  const chars = runs.reduce((sum, run) => sum + (run.t === 'field' ? run.fallback : run.value).length, 0)
  if (chars > TEMPLATE_LIMITS.secureBodyChars) {
    return { ok: false, error: 'A secure message can be up to 5000 characters.' }
  }
  // Runs of plain text count as well as fields, so text between the fields uses up part of the
  // 200.
  if (runs.length > 200) return { ok: false, error: 'This secure message has too many fields.' }
  return { ok: true, content: { page_title: title.trim(), body: runs } }
}

interface Checked {
  secureOnly: boolean
  secure: ParsedSecure
  /** The editor marks no block. */
  specOk: boolean
}

/** A field's first problem: it is empty, or longer than `most`, counted as people count. */
function lineProblem(text: string, most: number, blank: string, long: string): string | null {
  // Array.from splits by code point, so an emoji stored as two UTF-16 units counts as one
  // character.
  const { length } = Array.from(text.trim())
  if (length === 0) return blank
  return length > most ? long : null
}

/**
 * Gathers the problems of the name and of the chosen kind, so the other kind's unfinished words
 * never block a save. An empty result means that the draft can be saved.
 */
export function draftProblems(draft: TemplateDraft, { secureOnly, secure, specOk }: Checked): string[] {
  const { name, sendsAs, subject, pageTitle, secureText } = draft
  const { nameChars, subjectChars, pageTitleChars } = TEMPLATE_LIMITS
  const ofName = lineProblem(name, nameChars, 'Give the template a name.', 'A name can be up to 80 characters.')
  const ofKind =
    sendsAs === 'regular'
      ? [
          secureOnly && `${TEMPLATES_COPY.secureOnly}.`,
          lineProblem(subject, subjectChars, 'Add a subject.', 'A subject can be up to 150 characters.'),
          !specOk && 'Fix the blocks marked in the email first.',
        ]
      : [
          lineProblem(
            pageTitle,
            pageTitleChars,
            'Add a title for the secure page.',
            'The title can be up to 120 characters.',
          ),
          !secureText.trim() && 'Add the words of the secure message.',
          !!secureText.trim() && !secure.ok && 'Check the fields in the message words.',
          !!secureText.trim() && !secure.ok && secure.error,
        ]
  // Checks that passed left null or false in the list, and this keeps just the messages, in the
  // order of the fields.
  return [ofName, ...ofKind].filter((problem) => typeof problem === 'string')
}

/**
 * Without an existing template the spread of null adds nothing, so the input has no id or version
 * and stands for a new one.
 */
export function saveInputOf(
  draft: TemplateDraft,
  secure: SecureContent | null,
  existing: { id: string; version: number } | null,
): TemplateInput {
  const { name, sendsAs, subject, spec } = draft
  const common = { name: name.trim(), sends_as: sendsAs, ...existing }
  return sendsAs === 'regular' ? { ...common, subject: subject.trim(), spec } : { ...common, secure }
}
