/*
 * Exercises the edits that move, add, remove and copy elements, mostly on one shared form that no
 * test changes. Results are compared as outline strings, in which brackets hold a container's
 * children and ½ or ⅓ marks a field's width, so a single string checks order, nesting and the
 * re-fitting of rows. Refused moves are compared with the MSG constants. The remaining tests cover
 * a damaged form, the rewriting of references, and edits that must return the very object they
 * were given.
 */
import { expect, test } from 'vitest'

import { duplicateElement, removeElementWithRules, setFollowUp } from './elementEdits.ts'
import { elementOf } from './elements.ts'
import { copySubtree, insertNodes, moveNode, removeNode, slotForAdd, stepSlot } from './placement.ts'
import { MSG } from './refusal.ts'
import { field, formOf, outline, row, section, shownIf } from './testForms.ts'
import { describePlace } from './tree.ts'

/**
 * Six top-level entries, two levels of nesting: R is full with three fields, P has room for one
 * more, T is empty, and f depends on q. The expected indexes below rely on this order.
 */
const form = formOf(
  field('q'),
  field('f', 'text', shownIf('q')),
  section('S', row('R', field('a'), field('b'), field('c')), field('d')),
  row('P', field('x'), field('y')),
  section('T'),
  field('book', 'scheduling'),
)

// Slot indexes count siblings without the moved element. Moving q to index 1 therefore puts it
// after f, which must stay below it. Index 9 in the empty T is past the end and lands last.
test.each([
  ['d', 'R', 0, MSG.rowFull],
  ['P', 'R', 0, MSG.rowContainers],
  ['book', 'P', 0, MSG.rowBooking],
  ['T', 'S', 0, MSG.sectionInSection],
  ['S', 'R', 0, MSG.intoItself],
  ['d', 'q', 0, MSG.notAContainer],
  ['gone', null, 0, MSG.notAContainer],
  ['q', null, 1, MSG.followUp],
  ['c', 'R', 0, 'q f S[R[c⅓ a⅓ b⅓] d] P[x½ y½] T[] book'],
  ['b', null, 0, 'b q f S[R[a½ c½] d] P[x½ y½] T[] book'],
  ['b', 'P', 1, 'q f S[R[a½ c½] d] P[x⅓ b⅓ y⅓] T[] book'],
  ['P', 'T', 9, 'q f S[R[a⅓ b⅓ c⅓] d] T[P[x½ y½]] book'],
])('moving %s into %s at %i gives %s', (id, parent, index, gives) => {
  const { spec, error } = moveNode(form, id, { parent, index })
  expect(error ?? outline(spec)).toBe(gives)
})

// Three faults at once: f stands above the question it follows, both S and T claim "twice", and
// T's list of elements is cut to the container alone.
test('a damaged form is repaired by a move, and its faults block only what adds to them', () => {
  const twice = field('twice')
  const damaged = formOf(
    field('f', 'text', shownIf('q')),
    field('q'),
    section('S', twice, section('U')),
    section('T', twice).slice(0, 1),
    row('R'),
  )
  // U sits at depth 1 and an empty row counts as height 2, so 1 + 1 + 2 = 4 exceeds the limit of
  // 3.
  expect(moveNode(damaged, 'R', { parent: 'U', index: 0 }).error).toBe(MSG.tooDeep)
  const { spec } = moveNode(damaged, 'R', { parent: null, index: 0 })
  // The wrong order of f and q stays, while "twice" remains only in S.
  expect(spec?.elements.map(({ id }) => id).join(' ')).toBe('R f q S twice U T')
  expect(spec?.elements.at(-1)).toMatchObject({ children: [] })
})

// Children of a removed row become full width, but R keeps its thirds when S goes, because only
// the removed container's own row layout ends. With x gone, y is alone in P and fills it.
test.each([
  ['P', 'q f S[R[a⅓ b⅓ c⅓] d] x y T[] book'],
  ['S', 'q f R[a⅓ b⅓ c⅓] d P[x½ y½] T[] book'],
  ['x', 'q f S[R[a⅓ b⅓ c⅓] d] P[y] T[] book'],
])('removing %s leaves %s', (id, gives) => expect(outline(removeNode(form, id))).toBe(gives))

test.each([
  { why: 'the first element stays', id: 'q', direction: -1, gives: null },
  { why: 'a follow-up stays below its question', id: 'f', direction: -1, gives: null },
  { why: 'a section is entered', id: 'f', direction: 1, gives: { parent: 'S', index: 0 } },
  { why: 'a full row is skipped', id: 'd', direction: -1, gives: { parent: 'S', index: 0 } },
  { why: 'a row is left', id: 'y', direction: 1, gives: { parent: null, index: 4 } },
] as const)('stepSlot: $why', ({ id, direction, gives }) => expect(stepSlot(form, id, direction)).toEqual(gives))

// A full R refuses the new field, so the search climbs to S and lands between R and d.
test.each([
  ['P', 'smart', 'P[x⅓ y⅓ new⅓]'],
  ['P', 'after', 'P[x½ y½] new'],
  ['R', 'smart', 'c⅓] new d]'],
  ['a', 'after', 'c⅓] new d]'],
  [null, 'smart', 'book new'],
] as const)('a field added with %s selected (%s) lands at %s', (selected, mode, gives) => {
  const add = [field('new')]
  expect(outline(insertNodes(form, add, ['new'], slotForAdd(form, add, ['new'], selected, mode)).spec)).toContain(gives)
})

test.each([
  { why: 'goes after the other follow-ups', child: 'book', question: 'q', gives: 'q f book S[' },
  { why: 'goes below a full row', child: 'f', question: 'a', gives: 'c⅓] f d]' },
  { why: 'joins a row that has room', child: 'd', question: 'x', gives: 'P[x⅓ d⅓ y⅓]' },
  { why: 'moves down among its siblings', child: 'a', question: 'b', gives: 'R[b⅓ a⅓ c⅓]' },
])('a follow-up $why', ({ child, question, gives }) => {
  // The question may sit in a row, so the result depends on whether that row can take one more
  // field.
  const spec = setFollowUp(form, child, question, 'yes')
  expect(outline(spec)).toContain(gives)
  expect(elementOf(spec, child)).toMatchObject(shownIf(question, 'equals', 'yes'))
})

test('an edit that has nothing to do, or would hide two questions for good, returns its input', () => {
  const unchanged = [
    moveNode(form, 'f', { parent: null, index: 1 }).spec,
    removeElementWithRules(form, 'gone').spec,
    duplicateElement(form, 'gone').spec,
    setFollowUp(form, 'f', 'f', 'yes'),
    setFollowUp(form, 'q', 'f', 'yes'),
    setFollowUp(form, 'S', 'a', 'yes'),
  ]
  // Identity is checked, not equality: an equal copy would fail here.
  for (const spec of unchanged) expect(spec).toBe(form)
})

test('conditions and sign-ups follow a copied question, and never name a removed one', () => {
  const signUp = field('join', 'subscribe', { email_field_id: 'mail', ...shownIf('mail') })
  const spec = formOf(field('other', 'email'), section('S', field('mail', 'email', shownIf('other')), signUp))
  // Ids are handed out in document order, so S, mail and join become n1, n2 and n3. "other" lies
  // outside the copied section and keeps its name.
  let count = 0
  expect(copySubtree(spec, 'S', () => `n${++count}`)?.add).toMatchObject([
    { id: 'n1', children: ['n2', 'n3'] },
    { id: 'n2', ...shownIf('other') },
    { id: 'n3', email_field_id: 'n2', ...shownIf('n2') },
  ])
  const copy = duplicateElement(spec, 'mail')
  expect(outline(copy.spec)).toBe(`other S[mail ${copy.newId} join]`)

  const removed = removeElementWithRules(spec, 'mail')
  // Only join had a condition on mail.
  expect(removed.pruned).toBe(1)
  // The sign-up falls back to the remaining email field; once that is removed too, the key itself
  // must be absent.
  expect(elementOf(removed.spec, 'join')).toEqual(field('join', 'subscribe', { email_field_id: 'other' }))
  expect(elementOf(removeElementWithRules(removed.spec, 'other').spec, 'join')).not.toHaveProperty('email_field_id')
})

test('describePlace counts within the nearest container', () => {
  expect(['f', 'b', 'd', 'gone'].map((id) => describePlace(form, id))).toEqual([
    'place 2 of 6 in the form',
    'in a row, 2 of 3',
    'in a section, 2 of 2',
    '',
  ])
})
