/*
 * Checks which line a text leaves from, and that past lines and colleagues' lines are told apart
 * both at run time and by the type checker.
 */
import { expect, test } from 'vitest'

import { currentLines, lineToTextFrom, myLines, type KnownLine, type LineRecord, type MyLine } from './lines.ts'

/**
 * Without `created_at`, the sort by age compares NaN, which counts as equal, so the lines keep the
 * order listed.
 */
const line = (id: string, mine: boolean, sms_enabled: 0 | 1 = 1) => ({ id, mine, sms_enabled }) as LineRecord

test.each([
  { why: 'the one asked for', lines: [line('desk', true), line('sam', true)], from: 'sam' },
  {
    why: 'the writer’s own, since only Sam would read the answers',
    lines: [line('sam', false), line('desk', true)],
    from: 'desk',
  },
  {
    why: 'the one asked for, if none of the writer’s own can text',
    lines: [line('desk', true, 0), line('sam', false)],
    from: 'sam',
  },
])('a text to Sam’s clients goes from $why', ({ lines, from }) => expect(lineToTextFrom(lines, 'sam')?.id).toBe(from))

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
  // The length is 2 whatever the lines hold: the real checks are the two expected errors above,
  // which only a type check sees.
  expect([current, own]).toHaveLength(2)
})
