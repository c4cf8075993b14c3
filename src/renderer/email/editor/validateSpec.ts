import {
  BLOCK_SPEC_LIMITS,
  BlockSpecSchema,
  LINK_ERROR,
  type BlockContext,
  type EmailBlockSpec,
} from '#shared/email/email.ts'
import { listOf, recordOf } from '#shared/values/read.ts'

export interface EmailBlockIssue {
  /** Field names and positions from the top of the e-mail: "blocks.0.href.url". */
  path: string
  code: string
}

const MAX_ISSUES = 50
/** What the format's own rules say, as opposed to those of the schema checker. */
const MESSAGE_CODES = ['unsafe_url', 'not_an_image_id', 'alt_required', 'too_long']

function schemaIssues(input: unknown): EmailBlockIssue[] {
  const { error } = BlockSpecSchema.safeParse(input)
  return (error?.issues ?? []).slice(0, MAX_ISSUES).map(({ path, code, message }) => ({
    path: path.join('.'),
    code: MESSAGE_CODES.includes(message) ? message : code,
  }))
}

function bytesOf(input: unknown): number {
  try {
    const text = JSON.stringify(input) as string | undefined
    return text === undefined ? Infinity : new TextEncoder().encode(text).length
  } catch {
    return Infinity
  }
}

export function validateEmailBlockSpec(input: unknown, context: BlockContext = 'template'): EmailBlockIssue[] {
  if (bytesOf(input) > BLOCK_SPEC_LIMITS.maxSpecBytes) return [{ path: '', code: 'spec_too_large' }]
  const pictures = listOf(recordOf(input).blocks).flatMap((block, place) =>
    context === 'one_off' && recordOf(block).type === 'image'
      ? { path: `blocks.${place}`, code: 'image_not_allowed' }
      : [],
  )
  return [...schemaIssues(input), ...pictures]
}

/** Lengths, counts and links go wrong while someone writes; the editor can draw all of these. */
const MID_EDIT_CODES = [...MESSAGE_CODES, 'too_big', 'too_small']

const isDrawable = (input: unknown): input is EmailBlockSpec =>
  schemaIssues(input).every(({ code }) => MID_EDIT_CODES.includes(code)) && listOf(recordOf(input).blocks).length > 0

/** A stored e-mail that the editor can open: also an unfinished one, but none that is malformed or newer than we know. */
export const editableSpec = (input: unknown): EmailBlockSpec | null => (isDrawable(input) ? input : null)

/** Why the service would refuse a block, for problems that don't show in the block itself. */
export function issueText(issues: readonly EmailBlockIssue[], block: number): string | null {
  const own = issues.find(({ path }) => path === `blocks.${block}` || path.startsWith(`blocks.${block}.`))
  if (!own) return null
  if (own.code === 'too_long' || own.code === 'too_big') return 'This is too long.'
  return own.code === 'unsafe_url' ? LINK_ERROR : 'This can’t be sent. Write it again or delete it.'
}
