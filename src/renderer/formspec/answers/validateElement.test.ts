import { expect, test } from 'vitest'

import { buildElement } from '#shared/formspec/elementTypes.ts'
import type { ElementType } from '#shared/formspec/formSpec.ts'

import { applyPhoneMask } from './phoneRules.ts'
import { validateElement } from './validateElement.ts'

const REQUIRED = 'This field is required.'
const required = { required: true }
const rules = (validation: object, more = {}) => ({ validation: { kind: 'len', ...validation }, ...more })
const abroad = { parts: ['state', 'postal', 'country'] }

test.each<[type: ElementType, settings: object, values: Record<string, unknown>, message: string]>([
  ['text', required, { q: '  ' }, REQUIRED],
  ['text', rules({ min_len: 2 }), { q: ' 🙂 ' }, 'Use at least 2 characters.'],
  ['text', rules({ pattern: 'a|b' }), { q: 'ab' }, 'Check the format of this answer.'],
  ['text', rules({ pattern: '(' }), { q: 'ab' }, ''],
  ['number', required, { q: 0 }, ''],
  ['number', {}, { q: NaN }, 'Enter a valid number.'],
  ['number', { step: 0.1 }, { q: 0.3 }, ''],
  ['number', { step: 1 }, { q: 2.5 }, 'Enter a whole number.'],
  ['number', rules({ min: 5 }, { step: 2 }), { q: 6 }, 'Use steps of 2.'],
  ['number', rules({ min: 5, messages: { min: '{min} to {max}' } }), { q: 4 }, '5 to {max}'],
  ['email', {}, { q: 'maya@example' }, 'Enter a valid email.'],
  ['phone', {}, { q: '(503) 555-011' }, 'Enter a 10-digit phone number, or start with + and your country code.'],
  ['phone', {}, { q: '1 503 555 0111' }, ''],
  ['phone', {}, { q: '+47 22 33 44 55' }, ''],
  ['consent', required, { q: false }, REQUIRED],
  ['toggle', required, {}, ''],
  ['checkbox_group', required, { q: ['__other__'], q__other: ' ' }, REQUIRED],
  ['checkbox_group', required, { q: ['__other__'], q__other: 'Sleep' }, ''],
  ['checkbox_group', required, { q: ['a', '__other__'] }, ''],
  ['name', { ...required, parts: ['first', 'last', 'suffix'] }, { q__first: 'Maya', q__last: 'Chen' }, ''],
  ['name', required, { q__first: 'Maya' }, REQUIRED],
  ['address', {}, { q__postal: '9720', q__state: 'XX' }, 'Enter a 5-digit ZIP code, like 60601 or 60601-1234.'],
  ['address', abroad, { q__postal: '09012', q__state: 'ae', q__country: 'U.S.A.' }, ''],
  ['address', abroad, { q__postal: '100-0001', q__state: 'Tokyo', q__country: '日本' }, ''],
  ['signature', { required: undefined }, { q: { typed_name: ' ', signed_date: '2026-03-04' } }, REQUIRED],
  ['scheduling', required, { q: { modality: 'phone' } }, REQUIRED],
  ['pdf_document', { require_acknowledgment: true }, {}, 'Please confirm you have read this document.'],
  ['subscribe', { input: 'checkbox' }, {}, ''],
  ['subscribe', { input: 'phone' }, { q: '555 0199 123 ext 2' }, 'Enter a valid mobile number (10 to 15 digits).'],
])('%s with %j answered %j says "%s"', (type, settings, values, message) => {
  expect(validateElement(buildElement(type, { id: 'q', ...settings }), values.q, values)).toBe(message)
})

test.each([
  ['503', '(503'],
  ['15035550111', '(503) 555-0111'],
  ['503555011199', '(503) 555-011199'],
  ['+47 2233', '+47 2233'],
])('the phone mask turns %s into %s', (typed, shown) =>
  expect(applyPhoneMask(typed, '(###) ###-####', 'us')).toBe(shown),
)
