import {
  BLOCK_FIELD_LABELS,
  BLOCK_FIELDS,
  SAMPLE_CLIENT,
  type BlockContext,
  type BlockField,
  type EmailBlock,
  type EmailBlockSpec,
  type RichRun,
} from '#shared/email/email.ts'
import { oneOf } from '#shared/values/read.ts'

import { BLOCK_NAMES } from './blockDocument.ts'

/** `position` counts from 1. */
export const movedLine = ({ type }: EmailBlock, position: number, total: number): string =>
  `${BLOCK_NAMES[type]} moved to ${position} of ${total}`

/** What a block lacks. Lengths and links are the validator's. */
export function blockProblem(block: EmailBlock, context: BlockContext): string | null {
  if (block.type === 'image') {
    if (context === 'one_off') return 'Images can’t go in an email to one client.'
    if (!block.image_id) return 'Choose an image.'
    return block.alt.trim() ? null : 'Add a short description of the image.'
  }
  if (block.type === 'button') return block.label.length > 0 ? null : 'Add the button’s words.'
  return block.type === 'divider' || block.text.length > 0 ? null : 'Add some words.'
}

const runsOf = ({ blocks }: EmailBlockSpec): RichRun[][] =>
  blocks.map((block) => {
    if (block.type === 'heading' || block.type === 'text') return block.text
    return block.type === 'button' ? block.label : []
  })

/** What the e-mail says where a field is empty: the word before it and the fallback. Null when no block uses the field. */
function fallbackPhrase(spec: EmailBlockSpec, field: BlockField): string | null {
  for (const runs of runsOf(spec)) {
    const place = runs.findIndex((run) => run.t === 'field' && run.name === field)
    const run = runs[place]
    if (run?.t !== 'field') continue
    const before = runs[place - 1]
    const word = before?.t === 'text' ? (/(\S+)\s+$/.exec(before.value)?.[1] ?? '') : ''
    return [word, run.fallback].filter(Boolean).join(' ').trim()
  }
  return null
}

export function missingFieldLines(spec: EmailBlockSpec, missing: readonly string[]): string[] {
  return railFields(missing).flatMap((field) => {
    const phrase = fallbackPhrase(spec, field)
    if (phrase === null) return []
    const lacks = `${SAMPLE_CLIENT.firstName} has no ${BLOCK_FIELD_LABELS[field].toLowerCase()} on file.`
    return phrase ? `${lacks} The email will say "${phrase}".` : `${lacks} The email leaves it out.`
  })
}

/** Of the names that the service offers, those that this computer knows. */
export const railFields = (names: readonly string[]): BlockField[] =>
  names.flatMap((name) => oneOf(BLOCK_FIELDS, name) ?? [])
