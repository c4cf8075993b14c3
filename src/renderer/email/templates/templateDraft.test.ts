/*
 * Checks the rules of the template draft without rendering an editor: what can be opened, which
 * words are accepted, what blocks a save, and how stored drafts and list labels come out. The
 * factory below supplies a valid regular template, and each test overrides just the fields it is
 * about.
 */
import { expect, test } from 'vitest'

import type { EmailTemplate } from '#shared/email/emailTemplates.ts'

import { draftOf, draftProblems, isEditable, parseSecure, storedWords, wordsOf } from './templateDraft.ts'
import { editedLabel, visibleTemplates } from './templateWords.ts'

const template = (more: Partial<EmailTemplate> = {}): EmailTemplate => ({
  id: 't1',
  name: 'Parking',
  sends_as: 'regular',
  secure_only: false,
  subject: 'Where to park',
  spec: { v: 1, style: { font: 'sans', logo: true }, blocks: [{ type: 'divider' }] },
  secure: null,
  origin: 'practice',
  used_in: [],
  edited: false,
  version: 1,
  archived: false,
  updated_at: null,
  ...more,
})

// The last case changes the kind but leaves secure null, so there is no content to read and the
// template is refused.
test.each([
  { why: 'a regular e-mail', more: {}, editable: true },
  { why: 'blocks of a newer format', more: { spec: { v: 2, blocks: [] } }, editable: false },
  { why: 'a secure message without words', more: { sends_as: 'secure' as const }, editable: false },
])('a template with $why can be edited: $editable', ({ more, editable }) => {
  expect(isEditable(template(more))).toBe(editable)
})

// The last case counts 4990 letters plus the 11 characters of the fallback, 5001 in all. The
// braces and the field name don't count.
test.each([
  { words: 'Hi {{first_name|there}}', error: null },
  { words: 'Hi {{first_name', error: 'A field needs closing with }}.' },
  { words: '{{clinician_name|x}}', error: 'That field can’t go in a secure message. Use Insert a field.' },
  { words: `${'x'.repeat(4990)}{{first_name|12345678901}}`, error: 'A secure message can be up to 5000 characters.' },
])('the words of a secure message: $error', ({ words, error }) => {
  const parsed = parseSecure('Title', words, ['first_name'])
  expect(parsed.ok ? null : parsed.error).toBe(error)
})

// The blank words also make parseSecure fail, yet their problem is listed once, because the parse
// error is left out while the text is blank.
test('a new template says at once all that it lacks, and drafts of older versions keep its name', () => {
  const draft = draftOf(null)
  const secure = parseSecure('', '', [])
  expect(draftProblems(draft, { secureOnly: false, secure, specOk: true })).toEqual([
    'Give the template a name.',
    'Add a title for the secure page.',
    'Add the words of the secure message.',
  ])
  const named = draftOf(template())
  // This stored object has no name, subject or kind of sending, so those come from the draft given
  // as the fallback.
  expect(storedWords({ kind: 'secure', pageTitle: 'a', secureText: 'b' }, named)).toMatchObject({ name: 'Parking' })
  expect(storedWords(wordsOf(named), draft)).toEqual(wordsOf(named))
})

// Both times are built from local date parts, so they fall on the same day in whatever time zone
// the test runs.
test('the list sorts as people do, and tells a starter from a changed template', () => {
  const names = ['beta', 'Álamo', 'Alpha', 'gone'].map((name) => template({ name, archived: name === 'gone' }))
  expect(visibleTemplates(names).map(({ name }) => name)).toEqual(['Álamo', 'Alpha', 'beta'])
  const now = new Date(2026, 2, 4, 15).getTime()
  const updated_at = new Date(2026, 2, 4, 9, 5).toISOString()
  expect(editedLabel(template({ origin: 'starter:x', updated_at }), now)).toBe('Kivo’s starter')
  expect(editedLabel(template({ origin: 'starter:x', edited: true, updated_at }), now)).toBe('Today, 9:05 am')
})
