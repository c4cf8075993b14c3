/*
 * Drives the block editor without any interface, through its own methods and its controller, and
 * reads the results from its state. A played panel stands for an open block's text box. The tests
 * cover when typed words reach the document, how deletion, selection and undo work together, and
 * what locked blocks refuse.
 */
import { expect, test, vi } from 'vitest'

import type { EmailBlock, EmailBlockSpec } from '#shared/email/email.ts'

import { createBlockEditor, type BlockEditorOptions } from './createBlockEditor.ts'

const words = (value: string) => ({ type: 'text' as const, text: [{ t: 'text' as const, value }] })
const specOf = (...blocks: EmailBlock[]): EmailBlockSpec => ({ v: 1, style: { font: 'sans', logo: true }, blocks })

/**
 * Starts with two text blocks and a divider. With `mac` false, the announcements name Ctrl+Z.
 */
function open(options: Partial<BlockEditorOptions> = {}) {
  const onChange = vi.fn<NonNullable<BlockEditorOptions['onChange']>>()
  const spec = specOf(words('one'), words('two'), { type: 'divider' })
  const editor = createBlockEditor(spec, { context: 'template', mac: false, onChange, ...options })
  const keys = () => editor.get().history.present.keys
  // Reads the current document on each call, so the same place can give another key after a
  // change.
  const key = (place: number) => keys()[place] ?? ''
  const shown = () =>
    editor.get().history.present.spec.blocks.map((block) => (block.type === 'text' ? block.text[0] : block.type))
  /** Types into the open panel; words that end in "*" can't be read. */
  const type = (value: string) =>
    editor.setPanel({ finish: () => (value.endsWith('*') ? null : words(value)), unfinished: () => words(value) }, true)
  return { editor, onChange, key, shown, type }
}

test('an open panel hands over its words before anything else happens, and keeps the ones it can’t read', () => {
  const { editor, key, shown, type } = open()
  const { controller } = editor
  editor.open(key(0))
  type('typed')
  // Opening another block first settles the panel, which puts its words into the first block.
  editor.open(key(1))
  expect(shown()[0]).toMatchObject({ value: 'typed' })
  expect(editor.get().editing).toBe(key(1))

  type('broken*')
  // Taken while the panel holds words it can't read; the add, undo and open that follow must leave
  // this history as it is.
  const refused = editor.get().history
  controller.addBlock('divider')
  editor.undo()
  editor.open(key(0))
  expect(controller.settle()).toBeNull()
  expect(editor.get()).toMatchObject({ editing: key(1), history: refused })
  // The document lacks these words, but they can still be had this way.
  expect(editor.unfinished().blocks[1]).toEqual(words('broken*'))

  // Replacing everything goes ahead despite the unreadable words; the undo shows that they were
  // kept in the history first.
  controller.replaceSpec(specOf({ type: 'divider' }))
  editor.undo()
  expect(shown()[1]).toMatchObject({ value: 'broken*' })
})

test('a deletion moves the selection on, says how to undo it, and never takes the last block', async () => {
  const { editor, key, shown, onChange } = open()
  await editor.remove(key(2))
  // The last block was deleted, so the selection moves to the one before it.
  expect(editor.get()).toMatchObject({ selected: key(1), toast: { text: 'Divider deleted' } })
  expect(editor.get().announcement.text).toBe('Divider deleted. Press Ctrl+Z to undo.')
  editor.undo()
  expect(shown()).toHaveLength(3)
  // Tries three deletions on three blocks; the third is refused.
  for (let left = 3; left > 0; left -= 1) await editor.remove(key(0))
  expect(shown()).toHaveLength(1)
  // The first deletion, the undo and two more deletions make four; the refused one reports
  // nothing.
  expect(onChange).toHaveBeenCalledTimes(4)
})

test('locked wording is neither changed nor moved, and goes only when the person agrees', async () => {
  // Rejects once and then agrees, so the first removal shows that a failed question counts as a
  // no.
  const confirmRemove = vi.fn<() => Promise<boolean>>().mockRejectedValueOnce(new Error()).mockResolvedValue(true)
  // Locks blocks that begin with plain text, which are both text blocks here. One that begins with
  // a field isn't locked.
  const includes = (block: EmailBlock) => block.type === 'text' && block.text[0]?.t === 'text'
  const { editor, key, shown } = open({ locked: { includes, reason: 'By law', confirmRemove } })
  const before = editor.get().history
  editor.open(key(0))
  editor.move(key(0), 1)
  editor.duplicate(key(0))
  await editor.remove(key(0))
  expect(editor.get()).toMatchObject({ editing: null, history: before })

  expect(editor.controller.insertField('first_name', 'there')).toBe('ok')
  // The field went into a new block after the locked one, whose words stay as they were.
  expect(shown()[1]).toEqual({ t: 'field', name: 'first_name', fallback: 'there' })
  await editor.remove(key(0))
  // Three blocks, one added for the field and one removed with consent, leave three.
  expect(shown()).toHaveLength(3)
})
