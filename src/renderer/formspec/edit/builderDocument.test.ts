/*
 * Checks the parts behind the form builder together: counting unpublished changes, the edit
 * history, what the palette inserts, the titles of elements and the sample appointment times. Most
 * cases start from small forms made by the test helpers, or from the starter form, and compare
 * plain results. Nothing is drawn on a page.
 */
import { expect, test } from 'vitest'

import { elementCatalog } from '#shared/formspec/elementTypes.ts'
import type { FormElement } from '#shared/formspec/formSpec.ts'
import { validateFormSpec } from '#shared/formspec/formSpecSchema.ts'
import { timeLabel } from '#shared/time/day.ts'
import { historyOf, pushHistory, redo, undo } from '#shared/values/editHistory.ts'

import { countChanges, setSubmitLabel, starterSpec, type BuilderDocument } from './builderDocument.ts'
import { elementTitle } from './elementTitle.ts'
import { newElements, type PaletteItem } from './newElements.ts'
import { insertNodes } from './placement.ts'
import { sampleSlots } from './preview.ts'
import { field, formOf, outline } from './testForms.ts'

const [a, b] = [field('a'), field('b')]
/**
 * The state that the drafts are measured against. Each case below lays its own fields over a copy
 * of it.
 */
const published: BuilderDocument = {
  ...starterSpec('Intake'),
  spec: formOf(a, b),
  name: 'Intake',
  title: '',
  intro: '',
}
/**
 * The same element with its keys written the other way round, to show that key order is no change.
 */
const reversedKeys = (element: FormElement) => Object.fromEntries(Object.entries(element).reverse()) as FormElement

// The last case adds up to 4: `a` has a new type, `b` is gone, `c` is new and the button has
// another label. Title and intro count as one change between them.
test.each([
  { why: 'keys in another order', draft: { spec: formOf(reversedKeys(a), b) }, gives: 0 },
  { why: 'elements in another order', draft: { spec: formOf(b, a) }, gives: 1 },
  { why: 'title and intro together', draft: { title: 'Hi', intro: 'Welcome' }, gives: 1 },
  {
    why: 'a changed, a removed and a new element, and the button',
    draft: { spec: setSubmitLabel(formOf(field('a', 'date'), field('c')), 'Go') },
    gives: 4,
  },
])('countChanges: $why', ({ draft, gives }) => expect(countChanges(published, { ...published, ...draft })).toBe(gives))

test('the history keeps 100 steps, ignores an unchanged state and forgets the future at a new edit', () => {
  const states = Array.from({ length: 101 }, (_, step) => ({ step }))
  // Starts at step -1 and pushes steps 0 to 100. That leaves 101 earlier states, so the oldest,
  // -1, falls out and the past holds steps 0 to 99.
  const history = states.reduce((so, state) => pushHistory(so, state), historyOf({ step: -1 }))
  expect(history.past).toEqual(states.slice(0, 100))
  // Compares with toBe, since an unchanged state must give back the very same history object.
  expect(pushHistory(history, history.present)).toBe(history)
  expect(redo(undo(history))).toEqual(history)
  expect(pushHistory(undo(history), { step: 0 }).future).toEqual([])
})

/**
 * Puts a palette item at the top of a starter form, the way an insertion at index 0 without a
 * parent does.
 */
function added(item: PaletteItem) {
  const { add, roots } = newElements(item)
  return insertNodes(starterSpec('New').spec, add, roots, { parent: null, index: 0 }).spec
}

test('whatever the palette adds to a new form passes the check', () => {
  const invalid = elementCatalog.filter(({ type }) => !validateFormSpec(added({ key: type, type })).success)
  // A PDF is chosen afterwards.
  expect(invalid.map(({ type }) => type)).toEqual(['pdf_document'])
  // The new ids differ from run to run, so the pattern checks only their form: a row with two
  // elements marked ½, followed by one outside it.
  expect(outline(added({ key: 'visit', type: 'section', variant: 'block_appointment' }))).toMatch(
    /^row_\w{8}\[q_\w{8}½ q_\w{8}½\] q_\w{8}$/,
  )
})

// In the first case the entities are decoded only once: "&amp;lt;" ends as "&lt;", not as "<". The
// others show what stands in when a label is unfit or empty, or a section has no title.
test.each([
  [field('p', 'paragraph', { text: '<p><b>Terms &amp; fees</b>&nbsp;&amp;lt;</p>' }), 'Terms & fees &lt;'],
  [field('s', 'subscribe', { input: 'email', label: 'From {practice}' }), 'Subscribe by email'],
  [field('s', 'subscribe', { input: 'checkbox', label: '' }), 'Subscribe'],
  [field('r', 'section', { title: '', layout_mode: 'row' }), 'Row'],
])('elementTitle %#', (element, title) => expect(elementTitle(element)).toBe(title))

// Slots of 50 minutes with a 10 minute buffer start hourly, which gives 9, 10, 11, 1, 2 and 3
// o'clock. The second and the fifth are left out. The ranges are listed afternoon first, yet the
// times come out in order.
test('sample times skip every third candidate, counted across the day’s ranges', () => {
  const monday = (start_time: string, end_time: string) => ({ day: 1, start_time, end_time })
  const config = {
    slot_duration_minutes: 50,
    buffer_minutes: 10,
    weekly_hours: [monday('13:00', '16:00'), monday('09:00', '12:00')],
  }
  const times = (day: string) => sampleSlots(config, day).map(({ start }) => timeLabel(Date.parse(start)))
  expect(times('2026-03-09')).toEqual(['9:00 am', '11:00 am', '1:00 pm', '3:00 pm'])
  // The day after that Monday has no hours in the config, so it offers no times.
  expect(times('2026-03-10')).toEqual([])
})
