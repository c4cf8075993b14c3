/*
 * Checks that blocksOf keeps rows in their blocks between two runs, by passing the owners of the
 * first run to the second.
 */
import { expect, test } from 'vitest'

import { blocksOf, type Owners } from './blocksOf.ts'

const rowsOf = (...keys: (string | number)[]) => keys.map((key) => <p key={key} />)
/**
 * The end is left out: range(0, 120) stops at 119.
 */
const range = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => from + index)
const sizes = (list: ReturnType<typeof blocksOf>) => list.blocks.map(({ rows }) => rows.length)
const homes = (owners: Owners, keys: number[]) => keys.map((key) => owners.get(String(key)))

test('rows stay in their block while others come and go', () => {
  const first = blocksOf(rowsOf(...range(0, 120)), new Map())
  expect(sizes(first)).toEqual([50, 50, 20])

  // Takes out 0, 50 and 99, which stood at the edges of their blocks.
  const kept = range(1, 120).filter((key) => key !== 50 && key !== 99)
  const next = blocksOf(rowsOf('newest', 'newer', ...kept, ...range(120, 160)), first.owners)
  expect(homes(next.owners, kept)).toEqual(homes(first.owners, kept))
  // Two new rows join 1 to 49, making 51, as the limit of 50 only holds back rows without a block.
  // Rows 120 to 149 fill the third block, and the last 10 open a fourth.
  expect(sizes(next)).toEqual([51, 48, 50, 10])
  expect(new Set(next.blocks.map(({ id }) => id)).size).toBe(4)
})

test('a new order keeps every row once', () => {
  const first = blocksOf(rowsOf(...range(0, 120)), new Map())
  const turned = blocksOf(rowsOf(...range(0, 120).toReversed()), first.owners)
  expect(turned.blocks.flatMap(({ rows }) => rows)).toHaveLength(120)
  expect(new Set(turned.blocks.map(({ id }) => id)).size).toBe(turned.blocks.length)
})
