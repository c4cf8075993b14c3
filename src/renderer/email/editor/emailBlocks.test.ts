/*
 * Checks the rules behind the block editor: which links and specs pass, how marks are read and
 * written, what the document operations refuse, and which key does what. Small builders make the
 * runs, blocks and specs, so that a case shows only what matters to it. The functions are called
 * directly, with no editor, store or page in between.
 */
import { expect, test } from 'vitest'

import { isSafeLinkUrl, type EmailBlockSpec, type LabelRun, type RichRun } from '#shared/email/email.ts'

import { addBlock, deleteBlock, duplicateBlock, fromSpec, insertFieldAt, moveBlock } from './blockDocument.ts'
import { missingFieldLines } from './blockWords.ts'
import { checkButtonColour } from './buttonColours.ts'
import { editorKeyAction } from './editorKeyAction.ts'
import { parseMarks, runsToMarks } from './marks.ts'
import { editableSpec, validateEmailBlockSpec } from './validateSpec.ts'

const text = (value: string, style: object = {}) => ({ t: 'text' as const, value, ...style })
const field = (name: 'first_name' | 'clinician_name', fallback: string) => ({ t: 'field' as const, name, fallback })
const specOf = (...blocks: EmailBlockSpec['blocks']): EmailBlockSpec => ({
  v: 1,
  style: { font: 'sans', logo: true },
  blocks,
})
const words = (...runs: RichRun[]) => ({ type: 'text' as const, text: runs })
const button = (label: string) => ({
  type: 'button' as const,
  label: [text(label)],
  href: { kind: 'field' as const, name: 'booking_link' as const },
})

// Braces alone don't make a link unsafe: {1} passes, while a name in braces or an encoded pair of
// opening braces is refused.
test.each([
  { why: 'capitals', url: 'HTTPS://willow.example', safe: true },
  { why: 'a digit in braces', url: 'https://willow.example/{1}', safe: true },
  { why: 'plain http', url: 'http://willow.example', safe: false },
  { why: 'a login before the host', url: 'https://bank.example@evil.example', safe: false },
  { why: 'a script', url: 'javascript:alert(1)', safe: false },
  { why: 'a field', url: 'https://willow.example/{name}', safe: false },
  { why: 'an encoded field', url: 'https://willow.example/%7b%7bx', safe: false },
  { why: 'a hidden direction mark', url: 'https://willow.example/\u202egpj', safe: false },
])('a link with $why is safe: $safe', ({ url, safe }) => expect(isSafeLinkUrl(url)).toBe(safe))

/**
 * Puts each issue on one line. An issue of the whole spec has an empty path, so its line starts
 * with a space.
 */
const issues = (input: unknown, context?: 'one_off') =>
  validateEmailBlockSpec(input, context).map(({ path, code }) => `${path} ${code}`)

test('the validator names each problem by its place, and an e-mail that can still be drawn stays editable', () => {
  // One label of 41 characters gives two issues, one for the run and one for the label as a whole.
  // An alt text of a single space counts as none, and the image itself is refused only because of
  // the one_off context.
  const unfinished = specOf(button('x'.repeat(41)), { type: 'image', image_id: '', alt: ' ' })
  expect(issues(unfinished, 'one_off')).toEqual([
    'blocks.0.label.0.value too_big',
    'blocks.0.label too_long',
    'blocks.1.image_id not_an_image_id',
    'blocks.1.alt alt_required',
    'blocks.1 image_not_allowed',
  ])
  // 14 blocks of 5000 characters make 70,000. No block is reported by itself, only the sum.
  const long = specOf(...Array.from({ length: 14 }, () => words(text('x'.repeat(5000)))))
  expect(issues(long)).toEqual([' spec_too_large'])
  const newer = { ...specOf({ type: 'divider' }), v: 2 }
  const unknown = { ...specOf(), blocks: [{ type: 'video' }] }
  // Too long or incomplete can be put right in the editor, so those two specs open. Another
  // version, an unknown block type or no spec at all gives null.
  expect([unfinished, long, newer, unknown, null].map((spec) => editableSpec(spec) !== null)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})

test('marks and runs are exact inverses', () => {
  // Neighbouring text runs differ in style here, because two of the same style are written without
  // a mark between them and would come back as one. The values hold the very characters that marks
  // are made of, to prove the escapes.
  const rich: RichRun[] = [
    text('a\\*[]{}|', { bold: true }),
    text('both', { bold: true, italic: true }),
    field('first_name', 'a|}}\\'),
    { t: 'link', value: 'see ](here', href: { kind: 'url', url: 'https://willow.example/a)b' } },
    text('plain'),
    { t: 'link', value: 'book', href: { kind: 'field', name: 'booking_link' } },
    text('*', { italic: true }),
  ]
  // In a label, stars and square brackets are plain words and are written as they stand; only the
  // braces need escapes.
  const label: LabelRun[] = [text('**[x](y)** {{'), field('clinician_name', '')]
  expect(parseMarks(runsToMarks(rich), 'rich')).toEqual({ ok: true, runs: rich })
  expect(parseMarks(runsToMarks(label, 'label'), 'label')).toEqual({ ok: true, runs: label })
})

// Where two things are wrong, the order of the checks decides: "[](" has neither words nor an end,
// and the missing end is named.
test.each([
  ['a {{first_name', 'A field needs closing with }}.'],
  ['{{booking_link|x}}', 'That field isn’t one Kivo knows. Use Insert a field.'],
  [`{{first_name|${'x'.repeat(41)}}}`, 'A field’s fallback can be up to 40 characters.'],
  ['****x****', 'Use ** for bold and * for italic.'],
  ['[](', 'A link needs closing with ).'],
  ['[](booking_link)', 'A link needs words to click.'],
  ['[x](http://willow.example)', 'Use a link that starts with https://'],
])('"%s" is refused: %s', (marks, error) => expect(parseMarks(marks, 'rich')).toEqual({ ok: false, error }))

// toBe compares identity, not content: the editor's commit takes the very same document as a
// refusal, so an equal copy would become an undo step that changes nothing.
test('refused operations return the same document, and keys follow their blocks', () => {
  const one = fromSpec(specOf({ type: 'divider' }))
  expect(deleteBlock(one, 0)).toBe(one)
  expect(moveBlock(one, 0, 1)).toBe(one)
  expect(addBlock(one, 'image', 'one_off')).toBe(one)
  // With 60 blocks the document is full, so neither a copy nor a field inserted at a divider is
  // taken.
  const full = fromSpec(specOf(...Array.from({ length: 60 }, () => ({ type: 'divider' as const }))))
  expect(duplicateBlock(full, 0)).toBe(full)
  expect(insertFieldAt(full, 0, { name: 'first_name', fallback: '', asNewBlock: false }, 'template')).toBe(full)

  // With two blocks, moving the first one down must turn the order of the keys round. Selection
  // and open panel are held by key, so a key that stayed in its place would point to the other
  // block.
  const two = addBlock(fromSpec(specOf(words(text('Hi')))), 'divider', 'template')
  const moved = moveBlock(two, 0, 1)
  expect(moved.keys).toEqual(two.keys.toReversed())
  // A space is put between "Hi" and the field, so the words don't run together.
  const named = insertFieldAt(two, 0, { name: 'first_name', fallback: 'there', asNewBlock: false }, 'template')
  expect(named.spec.blocks[0]).toEqual(words(text('Hi '), field('first_name', 'there')))
})

// A date that the spec doesn't use and the unknown name "x" give no line. A fallback is shown
// together with the words before it; an empty one is said to be left out.
test('missing details are explained with the words that stand in for them', () => {
  const spec = specOf(words(text('Hi '), field('first_name', 'there'), text('!'), field('clinician_name', '')))
  expect(missingFieldLines(spec, ['first_name', 'clinician_name', 'appointment_date', 'x'])).toEqual([
    'Robin has no first name on file. The email will say "Hi there".',
    'Robin has no clinician on file. The email leaves it out.',
  ])
})

test('a typed button colour needs enough contrast', () => {
  // Spaces and one # are taken off before the digits are read, and the value comes back in
  // capitals. A second # stays and makes the next case fail.
  expect(checkButtonColour(' #2f6db5 ')).toEqual({ ok: true, value: '#2F6DB5' })
  expect(checkButtonColour('##2f6db5')).toMatchObject({ ok: false })
  expect(checkButtonColour('FFE000')).toMatchObject({ message: expect.stringContaining('it needs 4.5:1') })
})

test.each([
  { keys: 'Alt+Shift+ArrowUp', action: 'moveUp' },
  { keys: 'Shift+ArrowUp', action: null },
  { keys: 'Ctrl+D', action: 'duplicate' },
  { keys: 'Meta+z', action: null },
  { keys: 'Ctrl+Shift+Z', action: 'redo' },
  { keys: 'Shift+Delete', action: null },
  { keys: 'Enter', action: 'edit' },
])('away from a Mac, $keys does: $action', ({ keys, action }) => {
  // The modifiers are found by name with their plus sign, and the last part is the key as written:
  // "Ctrl+D" is a capital D without Shift, as Caps Lock would give.
  const [ctrlKey, metaKey, altKey, shiftKey] = ['Ctrl', 'Meta', 'Alt', 'Shift'].map((name) => keys.includes(`${name}+`))
  const press = { ctrlKey, metaKey, altKey, shiftKey, key: keys.split('+').at(-1) } as KeyboardEvent
  expect(editorKeyAction(press, false)).toBe(action)
})
