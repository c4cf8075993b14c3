/*
 * Checks that the schemas and the builders of defaults agree, and which damaged or older specs are
 * refused, trimmed or completed. Most cases put elements into an otherwise empty form and run
 * validateFormSpec, so a failure points at the elements.
 */
import { expect, test } from 'vitest'

import { buildElement, elementCatalog } from './elementTypes.ts'
import { buildDefaultTheme, buildEmptyForm, completeFormSpec } from './formDefaults.ts'
import { validateFormSpec } from './formSpecSchema.ts'
import { specForService } from './olderShapes.ts'
import { themeSpecSchema } from './themeSpecSchema.ts'

const formWith = (...elements: object[]) => ({ ...buildEmptyForm().spec, elements })
/**
 * Merges into the default config by hand, because buildElement would replace scheduling_config as
 * a whole.
 */
const booking = (config: object) => {
  const step = buildElement('scheduling')
  return { ...step, scheduling_config: { ...step.scheduling_config, ...config } }
}

test('a form of all 29 types with their defaults, and the default theme, pass unchanged', () => {
  const spec = formWith(...elementCatalog.map(({ type }) => buildElement(type)))
  expect(spec.elements).toHaveLength(29)
  // Equality with the input shows more than a pass: a default key that the schema doesn't know
  // would be missing from the checked copy.
  expect(validateFormSpec(spec).data).toEqual(spec)
  expect(themeSpecSchema.parse(buildDefaultTheme())).toEqual(buildDefaultTheme())
})

test('new elements share no nested value', () => {
  buildElement('radio').options.pop()
  expect(buildElement('radio').options).toHaveLength(2)
})

test.each([
  { why: 'an unknown type', element: { type: 'slider' }, path: ['type'] },
  { why: 'null for an optional key', element: { type: 'text', label: null }, path: ['label'] },
  { why: 'a document without a label', element: { type: 'pdf_document', file_name: 'a.pdf' }, path: ['label'] },
  { why: 'one segment', element: { type: 'segmented', options: [{ value: '' }] }, path: ['options'] },
  { why: 'no rules', element: { type: 'text', visibility: { logic: 'AND', rules: [] } }, path: ['visibility'] },
  { why: 'a 50-minute visit', element: booking({ slot_duration_minutes: 50 }), path: ['scheduling_config'] },
  { why: 'an http video link', element: booking({ video_link: 'http://a.example' }), path: ['scheduling_config'] },
])('the first issue names the element with $why', ({ element, path }) => {
  // The valid booking in front puts the tested element at index 1, so the path shows that the
  // right element is named. It also shows that a null video_link passes.
  const { error } = validateFormSpec(formWith(booking({ video_link: null }), { id: 'x', ...element }))
  // Only three parts are compared, since an issue may lie deeper, such as inside one option.
  expect(error?.issues[0]?.path.slice(0, 3)).toEqual(['elements', 1, ...path])
})

test('the checked copy drops unknown keys and fills in a signature; only `show` refuses unknown keys', () => {
  const { data } = validateFormSpec(formWith({ id: 's', type: 'signature', signature_config: {}, extra: 1 }))
  // toEqual treats an undefined key as absent, so `label: undefined` takes the default label out
  // of the expected element. `required` and the config values must come from the check itself.
  expect(data?.elements).toEqual([buildElement('signature', { id: 's', label: undefined })])
  expect(themeSpecSchema.parse({ schema_version: 1, extra: 1 })).toEqual({ schema_version: 1 })
  expect(themeSpecSchema.safeParse({ schema_version: 1, show: { extra: true } }).success).toBe(false)
})

test('an older, partial spec is completed and rewritten into one that passes, and is itself left alone', () => {
  const group = { id: 'g', type: 'checkbox_group', options: [{ value: 'a' }], format: 'inline', selection: 'multiple' }
  const stored = { elements: [group], states: { success: { title: 'Done' } } }
  const { data } = validateFormSpec(specForService(completeFormSpec(stored, { kind: 'contact', name: 'Intake' })))
  expect(data).toMatchObject({
    name: 'Intake',
    elements: [{ options_layout: 'horizontal', selection: 'multi' }],
    states: { success: { title: 'Done', message: 'Your answers were sent.' } },
  })
  // Completion copies elements shallowly, so a rewrite done in place would show up here.
  expect(group.format).toBe('inline')
})
