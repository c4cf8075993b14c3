/*
 * Checks the reducer and the rules for the steps e-mail without rendering anything. State tests
 * replay a list of actions from the initial state and look at what is left, while the tables pair
 * typed text with the address or problem it should give.
 */
import { expect, test } from 'vitest'

import { canSendSteps, fieldErrors, initialSteps, stepsReducer, type StepsAction } from './sendStepsReducer.ts'
import { noteProblem, stepsAddress, stepsRequest } from './sendStepsRules.ts'

/**
 * With no actions this is initialSteps itself.
 */
const after = (...actions: StepsAction[]) => actions.reduce(stepsReducer, initialSteps)
const edit = (field: 'to' | 'note', value: string) => ({ type: 'edit', field, value }) as const
const refused = (code: 'RECIPIENT_REFUSED' | 'RATE_LIMITED') =>
  ({ type: 'result', result: { ok: false, code } }) as const

test('a refusal keeps what was typed, and its field’s error goes with the next edit', () => {
  const typed = [edit('to', 'a@b.example'), edit('note', 'Hi'), { type: 'busy' } as const]
  // The edit to 'x' comes while busy and is dropped, so the address that was sent is still there
  // after the refusal.
  expect(after(...typed, edit('to', 'x'), refused('RECIPIENT_REFUSED'))).toMatchObject({
    to: 'a@b.example',
    note: 'Hi',
    busy: false,
    error: 'RECIPIENT_REFUSED',
  })
  expect(after(...typed, refused('RECIPIENT_REFUSED'), edit('note', 'Ho')).error).toBe('RECIPIENT_REFUSED')
  expect(after(...typed, refused('RECIPIENT_REFUSED'), edit('to', 'c')).error).toBeNull()
  // RATE_LIMITED belongs to no field, so no edit clears it.
  expect(after(...typed, refused('RATE_LIMITED'), edit('to', 'c')).error).toBe('RATE_LIMITED')
})

test('the address is checked once a sending was tried, the note always', () => {
  expect(fieldErrors(after(edit('to', 'a')))).toEqual({ to: null, note: null })
  expect(fieldErrors(after({ type: 'tried' }, edit('to', 'a'))).to).toBe('INVALID_ADDRESS')
  // An empty form can be sent as far as canSendSteps is concerned; the missing address only shows
  // up at the attempt.
  expect(canSendSteps(after())).toBe(true)
  expect(canSendSteps(after(edit('note', 'see www.a')))).toBe(false)
})

// The last address has 262 characters with a local part of exactly 64, so it is the total length
// that rules it out.
test.each([
  [' Pat@Web.example ', 'Pat@Web.example'],
  ['a@b', null],
  ['a@b.example,c@d.example', null],
  ['a b@c.example', null],
  ['"a"@b.example', null],
  [`${'a'.repeat(64)}@${'b.'.repeat(95)}example`, null],
])('the recipient %o is read as %o', (typed, address) => expect(stepsAddress(typed)).toBe(address))

// The leaf is one code point but two UTF-16 units, so 280 of them pass only if code points are
// counted. Full-width letters and stops must be caught like plain ones, and the last row is a note
// of exactly 280 characters that holds no link.
test.each([
  ['Hi,\r\ncan you & Pat add these? Thanks.\nDana', null],
  ['🌿'.repeat(280), null],
  ['🌿'.repeat(281), 'note_too_long'],
  ['tab\there', 'note_html'],
  ['right\u202eto left', 'note_html'],
  ['<b>', 'note_html'],
  ['&lt', 'note_html'],
  ['me@', 'note_link'],
  ['me＠home', 'note_link'],
  ['evil.example', 'note_link'],
  ['evil。example', 'note_link'],
  ['ｅｖｉｌ．ｃｏｍ', 'note_link'],
  ['10.0.0.1', 'note_link'],
  ['javascript:alert', 'note_link'],
  ['//x', 'note_link'],
  ['a-'.repeat(140), null],
])('the note %o has the problem %o', (note, problem) => expect(noteProblem(note)).toBe(problem))

test('an empty note isn’t sent, and line breaks reach the service as one character', () => {
  expect(stepsRequest('d', 'a@b.example', ' \n')).toMatchObject({ note: null })
  expect(stepsRequest('d', 'a@b.example', 'a\r\nb')).toMatchObject({ note: 'a\nb' })
})
