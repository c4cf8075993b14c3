import { BaseSequencer } from 'vitest/node'

/** The end-to-end tests that take longest, in this order. Started late, one of them would run on when all else is done. */
const LONGEST = [
  'threeComputers',
  'liveCalls',
  'today',
  'newsletters',
  'keyChanges',
  'settings',
  'lines',
  'tour',
  'keys',
  'signOut',
  'damage',
  'texts',
  'callCard',
  'gallery',
]
const placeOf = ({ moduleId }) => LONGEST.findIndex((name) => moduleId.endsWith(`/e2e/${name}.test.ts`))

/** A new copy of the project knows no times yet, and would start with the largest files. */
export class LongestFirst extends BaseSequencer {
  async sort(files) {
    const sorted = await super.sort(files)
    const long = sorted.filter((file) => placeOf(file) !== -1).toSorted((a, b) => placeOf(a) - placeOf(b))
    return [...long, ...sorted.filter((file) => placeOf(file) === -1)]
  }
}
