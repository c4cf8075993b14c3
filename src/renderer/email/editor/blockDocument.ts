// The e-mail that is being edited. Documents never change in place, and an operation that is refused returns its input.
import {
  BLOCK_SPEC_LIMITS,
  type BlockContext,
  type BlockField,
  type BlockType,
  type EmailBlock,
  type EmailBlockSpec,
  type RichRun,
} from '#shared/email/email.ts'

import type { StylePatch } from './editorController.ts'

/**
 * Blocks and keys run in parallel: the key at a place belongs to the block at that place. Whatever
 * inserts, moves or removes a block must do the same to its key.
 */
export interface BlockDoc {
  spec: EmailBlockSpec
  /** One for each block. They keep a block's identity while it moves, and are never stored. */
  keys: string[]
}

export const BLOCK_NAMES: Record<BlockType, string> = {
  heading: 'Heading',
  text: 'Text',
  image: 'Image',
  button: 'Button',
  divider: 'Divider',
}

export const UNDO_LIMIT = 50

const { maxBlocks, maxRunsPerBlock, fallbackChars } = BLOCK_SPEC_LIMITS

/**
 * Shared by all documents in this module, so keys don't repeat between them, and one that returns
 * through an undo can't clash with a newer one.
 */
let lastKey = 0
const newKey = () => `b${++lastKey}`

/**
 * Makes new keys on each call, so loading the same spec twice gives blocks with different
 * identities.
 */
export const fromSpec = (spec: EmailBlockSpec): BlockDoc => ({ spec, keys: spec.blocks.map(newKey) })

/**
 * Keeps the version and style. It doesn't compare the two lists, so the caller has to pass them in
 * step.
 */
const withBlocks = ({ spec }: BlockDoc, blocks: EmailBlock[], keys: string[]): BlockDoc => ({
  spec: { ...spec, blocks },
  keys,
})

export const blockTypesFor = (context: BlockContext): BlockType[] =>
  context === 'one_off' ? ['heading', 'text', 'button', 'divider'] : ['heading', 'text', 'image', 'button', 'divider']

/**
 * A full document refuses every type, and a type must also be offered in the context.
 */
export const canAdd = ({ spec }: BlockDoc, type: BlockType, context: BlockContext): boolean =>
  blockTypesFor(context).includes(type) && spec.blocks.length < maxBlocks
export const canDuplicate = ({ spec }: BlockDoc): boolean => spec.blocks.length < maxBlocks
/**
 * On arrays, `in` tests whether an index exists. With three blocks, moving index 2 by 1 asks for 3
 * and moving index 0 by -1 asks for -1; both are refused.
 */
export const canMove = ({ spec: { blocks } }: BlockDoc, index: number, delta: number): boolean =>
  index in blocks && index + delta in blocks
/**
 * A document keeps at least one block.
 */
const canDelete = ({ spec }: BlockDoc): boolean => spec.blocks.length > 1

/** With these, a new block begins. An open panel selects them, so that they go with the first letter typed. */
export const SAMPLE_WORDS = { heading: 'Heading', text: 'Write your message here.', button: 'Book a time' }

/**
 * Returns a fresh object each time. A new image has an empty id and description, which
 * `blockProblem` reports until they are filled in.
 */
function newBlock(type: BlockType): EmailBlock {
  switch (type) {
    case 'heading':
      return { type, text: [{ t: 'text', value: SAMPLE_WORDS.heading }], level: 1 }
    case 'text':
      return { type, text: [{ t: 'text', value: SAMPLE_WORDS.text }] }
    case 'image':
      return { type, image_id: '', alt: '' }
    case 'button':
      return { type, label: [{ t: 'text', value: SAMPLE_WORDS.button }], href: { kind: 'field', name: 'booking_link' } }
    case 'divider':
      return { type }
  }
}

/**
 * Gives the block its key in the same step. A position equal to the length appends.
 */
const insert = (doc: BlockDoc, at: number, block: EmailBlock) =>
  withBlocks(doc, doc.spec.blocks.toSpliced(at, 0, block), doc.keys.toSpliced(at, 0, newKey()))

/** After the block at `after`, else at the end. */
export function addBlock(doc: BlockDoc, type: BlockType, context: BlockContext, after = -1): BlockDoc {
  if (!canAdd(doc, type, context)) return doc
  const { length } = doc.spec.blocks
  // With three blocks, `after` 0 inserts at 1, while the default -1 isn't an index and inserts at
  // 3.
  return insert(doc, after in doc.spec.blocks ? after + 1 : length, newBlock(type))
}

export function moveBlock(doc: BlockDoc, index: number, delta: number): BlockDoc {
  if (!canMove(doc, index, delta)) return doc
  // Applied to blocks and keys alike to keep them in step. Blocks in between shift rather than
  // trade places: moving index 0 of [a, b, c] by 2 leaves [b, c] and then gives [b, c, a].
  const swapped = <Item>(items: readonly Item[]) => {
    const moved = items.slice(index, index + 1)
    return items.toSpliced(index, 1).toSpliced(index + delta, 0, ...moved)
  }
  return withBlocks(doc, swapped(doc.spec.blocks), swapped(doc.keys))
}

export function duplicateBlock(doc: BlockDoc, index: number): BlockDoc {
  const block = doc.spec.blocks[index]
  // The copy shares no nested runs with the original and gets a key of its own.
  return block && canDuplicate(doc) ? insert(doc, index + 1, structuredClone(block)) : doc
}

export function deleteBlock(doc: BlockDoc, index: number): BlockDoc {
  if (!(index in doc.spec.blocks) || !canDelete(doc)) return doc
  return withBlocks(doc, doc.spec.blocks.toSpliced(index, 1), doc.keys.toSpliced(index, 1))
}

export function updateBlock(doc: BlockDoc, index: number, block: EmailBlock): BlockDoc {
  const before = doc.spec.blocks[index]
  // Compares by identity, so an equal but newly built block counts as a change. The keys are
  // passed on, and the block stays the same one to whoever tracks it.
  return !before || before === block ? doc : withBlocks(doc, doc.spec.blocks.with(index, block), doc.keys)
}

/**
 * Keeps a field from sticking to the word before it: "Hello" becomes "Hello ". Runs that are
 * empty, end in a field or already end in whitespace come back as they are.
 */
function withSpace(runs: RichRun[]): RichRun[] {
  const last = runs.at(-1)
  if (last?.t !== 'text' || /\s$/.test(last.value)) return runs
  return runs.with(-1, { ...last, value: `${last.value} ` })
}

/** At the end of the block's words; a block without words gets a new text block after it. */
export function insertFieldAt(
  doc: BlockDoc,
  index: number,
  { name, fallback, asNewBlock }: { name: BlockField; fallback: string; asNewBlock: boolean },
  context: BlockContext,
): BlockDoc {
  const run = { t: 'field' as const, name, fallback: fallback.slice(0, fallbackChars) }
  // Undefined both when a new block is asked for and when the index doesn't exist; both cases fall
  // through to adding a text block.
  const block = asNewBlock ? undefined : doc.spec.blocks[index]
  if (block?.type === 'heading' || block?.type === 'text') {
    // A block that is full refuses the field instead of moving it to a new block.
    if (block.text.length >= maxRunsPerBlock) return doc
    return updateBlock(doc, index, { ...block, text: [...withSpace(block.text), run] })
  }
  if (block?.type === 'button') {
    if (block.label.length >= maxRunsPerBlock) return doc
    // Unlike headings and text, a label gets no space before the field.
    return updateBlock(doc, index, { ...block, label: [...block.label, run] })
  }
  const added = addBlock(doc, 'text', context, index)
  if (added === doc) return doc
  // The new block is found by the one key that the old document lacks, which works whether it went
  // after `index` or to the end.
  const place = added.keys.findIndex((key) => !doc.keys.includes(key))
  // Replaces the sample words, so the new block holds nothing but the field.
  return updateBlock(added, place, { type: 'text', text: [run] })
}

export function setStyle(doc: BlockDoc, { font, logo, button_color: color }: StylePatch): BlockDoc {
  // Taken out of the rest so that spreading the old style can't bring back a colour that is being
  // removed.
  const { button_color: before, ...style } = doc.spec.style
  // Undefined keeps the present colour. Any other falsy value removes it, since the key is then
  // left out of the new style.
  const next = color === undefined ? before : color
  return {
    ...doc,
    spec: {
      ...doc.spec,
      style: {
        ...style,
        ...(font && { font }),
        ...(logo !== undefined && { logo }),
        ...(next && { button_color: next }),
      },
    },
  }
}
