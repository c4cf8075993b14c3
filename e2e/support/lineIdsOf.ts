import { lineRecords, releasedLines } from '#standin/lines.ts'

import type { Service } from './steps.ts'

/** The lines of the demo practice that have a key: also those that it gave up, because their texts stay readable. */
export const lineIdsOf = ({ world }: Service): string[] =>
  [...lineRecords(world), ...releasedLines(world)]
    .filter(({ practiceId }) => practiceId === 'willow')
    .map(({ id }) => id)
