/*
 * Checks how a pointer position becomes a slot and an indicator line, using hand-written boxes
 * instead of a drawn page. Expected lines sit 1 before the computed position, because a line is 2
 * thick and centred on it.
 */
import { expect, test } from 'vitest'

import type { Box } from '#renderer/formBuilder/page/dragging.ts'
import { MSG, type DragSubject } from '#renderer/formspec/edit/refusal.ts'
import { field, formOf, row, section } from '#renderer/formspec/edit/testForms.ts'

import { clipToFrame, dropTargetAt, emptyFormTarget } from './dropTargetAt.ts'

const box = (left: number, top: number, width: number, height: number): Box => ({ left, top, width, height })

/** a, a section with b, a row of three, and an empty section; all 400 wide. */
const form = formOf(
  field('a'),
  ...section('s', field('b')),
  ...row('r', field('x'), field('y'), field('z')),
  ...section('empty'),
)
/**
 * The form has four top-level entries, a, s, r and empty, so index 4 is its end. Children's boxes
 * use the same origin as their containers'.
 */
const RECTS = new Map([
  ['a', box(0, 100, 400, 50)],
  ['s', box(0, 160, 400, 120)],
  ['b', box(10, 190, 380, 50)],
  ['r', box(0, 300, 400, 60)],
  ['x', box(0, 300, 120, 60)],
  ['y', box(140, 300, 120, 60)],
  ['z', box(280, 300, 120, 60)],
  ['empty', box(0, 380, 400, 80)],
])
const added: DragSubject = { add: [field('new')], roots: ['new'] }
const PAGE = { top: 80, bottom: 500 }

// Above the first: midway between the title's end at 80 and a's top at 100 is 90, so the line
// starts at 89. Below the last: 460 and 500 give 480, so 479. At y 165 the pointer is within 12 of
// the section's top at 160, so the drop goes beside it. Moving x out of its row leaves y and z,
// both passed at 390, hence index 2, counted without x.
test.each<[string, number, number, DragSubject, object]>([
  ['above the first, halfway to the title', 200, 101, added, { slot: { parent: null, index: 0 }, line: { top: 89 } }],
  ['below the last, halfway to the send button', 200, 490, added, { slot: { index: 4 }, line: { top: 479 } }],
  ['near a section’s edge, beside it', 200, 165, added, { slot: { parent: null, index: 1 } }],
  ['inside a section, below its question', 200, 230, added, { slot: { parent: 's', index: 1 }, container: 's' }],
  [
    'an empty section',
    200,
    420,
    added,
    { slot: { parent: 'empty', index: 0 }, line: { orientation: 'box', top: 380 } },
  ],
  ['a full row', 130, 330, added, { slot: { parent: 'r', index: 1 }, error: MSG.rowFull }],
  ['its own row, left of the first', 20, 330, { move: 'z' }, { slot: { parent: 'r', index: 0 }, line: { left: -5 } }],
  ['its own row, right of the rest', 390, 330, { move: 'x' }, { slot: { index: 2 }, line: { left: 403 }, error: null }],
  ['a section onto itself', 200, 230, { move: 's' }, { slot: { parent: null, index: 1 }, error: null }],
])('a drop target: %s', (_where, x, y, subject, expected) => {
  expect(dropTargetAt(form, RECTS, { x, y }, subject, PAGE)).toMatchObject(expected)
})

test('a row whose fields have wrapped takes drops as a column', () => {
  const stacked = new Map(RECTS)
  // With x taken out, y spans 360 to 410 and z 420 to 470. They share no height, so the row counts
  // as a column; 400 is past y's centre at 385 but above z, which gives index 1.
  stacked.set('r', box(0, 300, 400, 180))
  for (const [place, id] of ['x', 'y', 'z'].entries()) stacked.set(id, box(0, 300 + place * 60, 400, 50))
  expect(dropTargetAt(form, stacked, { x: 5, y: 400 }, { move: 'x' })).toMatchObject({
    slot: { parent: 'r', index: 1 },
    line: { orientation: 'horizontal', width: 400 },
  })
})

test('an empty form takes a drop between its title and its send button', () => {
  const header = box(20, 10, 300, 40)
  const target = { slot: { parent: null, index: 0 }, container: null, error: null }
  // Only 2 is free between 54 and 56, so the height rises to 48. Centring that would start at 31,
  // over the title, so the top is held at 51, just below it.
  expect(emptyFormTarget(box(20, 60, 300, 200), header, { width: 400 })).toEqual({
    ...target,
    line: { orientation: 'box', top: 51, left: 14, width: 312, height: 48 },
  })
  expect(emptyFormTarget(null, null, { width: 10 }).line).toMatchObject({ top: 8, left: 8, width: 0, height: 48 })
})

test('a line on the frame’s edge keeps its width, and what lies outside is not drawn', () => {
  const frame = { viewWidth: 300, viewHeight: 200 }
  // Only 1 of the line's height is visible, and it is raised back to 2; the width is cut at the
  // frame's right edge, 300 - 10 = 290.
  expect(clipToFrame(box(10, -1, 500, 2), frame)).toEqual(box(10, 0, 290, 2))
  expect(clipToFrame(box(10, 210, 500, 2), frame)).toBeNull()
})
