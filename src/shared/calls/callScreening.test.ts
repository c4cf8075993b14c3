/*
 * Pins down how the screening module turns loose input into its fixed shapes: whole settings, one
 * stored result per call, and the text of the ringing card. The inputs mix valid values with
 * unknown ones, so each expected object also shows which fallback applies.
 */
import { expect, test } from 'vitest'

import {
  defaultScreeningConfig,
  normalizeScreeningConfig,
  parseScreeningColumn,
  ringingScreening,
  screeningFromLog,
  screeningResult,
} from './callScreening.ts'

test('settings come back whole, built-in categories first and in order', () => {
  // The name is over the 40 character limit and the action is unknown, so a cut and a fallback to
  // "ring" both show.
  const own = (at: number) => ({ id: `o${at}`, name: 'x'.repeat(60), action: 'shout' })
  const config = normalizeScreeningConfig({
    mode: 'quiz',
    unclear_action: 'end',
    categories: [
      ...Array.from({ length: 12 }, (_, at) => own(at)),
      { id: 'spam', name: '', action: '?' },
      { id: 'sales' },
    ],
  })
  expect(config).toMatchObject({ mode: 'basic', unclear_action: 'ring', whisper: true })
  expect(config.categories.map((one) => one.id).slice(0, 3)).toEqual(['sales', 'spam', 'o0'])
  expect(config.categories[1]).toMatchObject({ name: 'Robocalls and spam', action: 'end' })
  expect(config.categories[2]).toMatchObject({ name: 'x'.repeat(40), action: 'ring' })
  // Two built-in categories plus the first 10 of the 12 own ones.
  expect(config.categories).toHaveLength(12)
  expect(normalizeScreeningConfig({ categories: [] }).categories).toEqual([])
  expect(normalizeScreeningConfig({}).mode).toBe('ai')
  expect(normalizeScreeningConfig('x')).toEqual(defaultScreeningConfig())
})

test('a screening result arrives in two parts, is stored as one, and reads back unchanged', () => {
  const plain = { action: 'ring', seconds: 12.5 }
  const sealed = { label: 'Personal call', personal_for: 'Dana', whisper: 'For Dana', category_id: 'personal' }
  const result = screeningResult(plain, sealed, true)
  expect(result).toEqual({
    action: 'ring',
    seconds: 13,
    category_id: 'personal',
    label: 'Personal call for Dana',
    whisper: 'For Dana',
    caller_left: true,
  })
  // The name is already part of the stored label, so reading back must not add "for Dana" a second
  // time.
  expect(parseScreeningColumn(JSON.stringify(result))).toEqual(result)
  expect(screeningResult({ action: '?' }, null, false)).toBeNull()
  // Undefined leaves the stored value alone, while an explicit null counts as an answer and gives
  // null.
  expect(screeningFromLog({}, null)).toBeUndefined()
  expect(screeningFromLog({ screening: null }, null)).toBeNull()
})

test.each([
  [
    { label: 'Personal calls', whisper: true },
    { label: 'Personal calls', whisper: 'Personal calls' },
  ],
  [
    { label: 'Sales', whisper: true },
    { label: 'Sales', whisper: 'Sales calling' },
  ],
  [
    { mode: 'basic', method: 'say_name', action: 'ring' },
    { label: '', whisper: null, method: 'say_name' },
  ],
  [{ mode: 'basic', method: 'say_name', action: 'voicemail' }, null],
  [{ mode: 'basic', method: 'press_1' }, null],
])('the ringing card of %j says %j', (raw, shown) => expect(ringingScreening(raw)).toEqual(shown))
