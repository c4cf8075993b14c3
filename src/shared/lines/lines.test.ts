import { expect, test } from 'vitest'

import { lineToTextFrom, type LineRecord } from './lines.ts'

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
