/*
 * Checks how the layout tree treats damaged specs and how the top level is grouped. Trees are
 * compared as short text, where brackets hold the children.
 */
import { expect, test } from 'vitest'

import { buildElement } from './elementTypes.ts'
import { buildSections, documentOrder, treeOf, type LayoutNode } from './layoutTree.ts'

const field = (id: string) => buildElement('text', { id })
const section = (id: string, ...children: string[]) => buildElement('section', { id, children })
/**
 * A section without children still prints brackets, as in 'T()', which tells it from a field.
 */
const outline = (tree: LayoutNode[]): string =>
  tree.map(({ id, children }) => (children ? `${id}(${outline(children)})` : id)).join(' ')

test.each([
  { why: 'itself and a missing id are skipped', elements: [section('S', 'S', 'gone', 'a'), field('a')], gives: 'S(a)' },
  { why: 'the first owner wins', elements: [field('a'), section('S', 'a'), section('T', 'a')], gives: 'S(a) T()' },
  { why: 'a circle comes last', elements: [section('S', 'T'), section('T', 'S'), field('a')], gives: 'a S(T())' },
])('a damaged spec: $why', ({ elements, gives }) => expect(outline(treeOf({ elements }))).toBe(gives))

test('sections nested thousands deep are cut, and none is lost', () => {
  // Each section holds the next. Depths 0 to 20 fit in one tree, so section 21 starts a new one at
  // the top, and so on.
  const elements = Array.from({ length: 9000 }, (_, index) => section(`${index}`, `${index + 1}`))
  expect(documentOrder(treeOf({ elements }))).toHaveLength(9000)
})

test('sections split the top level into runs', () => {
  // Only the second run gets a number, hence 'remaining' and then 'remaining-1'.
  const groups = buildSections({ elements: [field('a'), section('S'), field('b'), field('c'), section('T')] })
  expect(groups.map(({ id, nodes }) => `${id} ${nodes.length}`)).toEqual(['remaining 1', 'S 0', 'remaining-1 2', 'T 0'])
})
