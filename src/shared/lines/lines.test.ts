import { expect, test } from 'vitest'

import { currentLines, myLines, type KnownLine, type LineRecord, type MyLine } from './lines.ts'

test('past lines, and those of other people, are told apart by their types too', () => {
  const front = { id: 'front', mine: true } as LineRecord
  const colleagues = { id: 'colleagues', mine: false } as LineRecord
  const known: KnownLine[] = [front, colleagues, { id: 'given up', gone: true } as KnownLine]

  expect(currentLines(known)).toEqual([front, colleagues])
  expect(myLines(currentLines(known))).toEqual([front])

  // @ts-expect-error Nothing can be sent from a past line.
  const current: LineRecord[] = known
  // @ts-expect-error A line of other people doesn't ring here.
  const own: MyLine[] = currentLines(known)
  expect([current, own]).toHaveLength(2)
})
