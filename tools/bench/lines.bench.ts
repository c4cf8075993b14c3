import { nextChange } from '#shared/lines/lineRouting.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { DEMO } from '#standin/demo/demoPractice.ts'
import { DEMO_HOURS } from '#standin/demo/linesDemo.ts'
import { controlRecords } from '#standin/lineControls.ts'
import { lineRecords } from '#standin/lines.ts'

import { FRAME_MS, type Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const LINES = 50
/**
 * Three frames are 50 ms, so the limit of 0.8 below allows 40 ms.
 */
const BUDGET_MS = 3 * FRAME_MS

/** The median time from opening the page until the frame after all rows are there. The first opening loads its code. */
const DRAW = `(async () => {
  ${UNTIL}
  const rows = () => document.querySelectorAll('.kivo-lines-list__row').length
  const times = []
  for (let round = 0; round < 8; round++) {
    location.hash = '/help'
    await until(() => rows() === 0)
    await new Promise((later) => setTimeout(later, 500))
    await new Promise(requestAnimationFrame)
    const start = performance.now()
    location.hash = '/lines'
    await until(() => rows() === ${LINES})
    await new Promise((painted) => setTimeout(painted))
    times.push(performance.now() - start)
  }
  return times.slice(1).sort((a, b) => a - b)[3]
})()`

/**
 * DRAW opens the list eight times, drops the first time and returns the fourth of the other seven
 * in order.
 */
const drawList = () =>
  withSignedIn(async (start, _folder, { world }) => {
    const { inPage, end } = start()
    try {
      await inPage(UNLOCK)
      controlRecords(world).hours[DEMO.practiceId] = DEMO_HOURS
      const lines = lineRecords(world)
      // Counts on from the practice's existing lines. With 2 there, it adds line-2 to line-49. The
      // total must be exactly LINES, as DRAW waits for that number of rows without a time limit.
      for (
        let index = lines.filter(({ practiceId }) => practiceId === DEMO.practiceId).length;
        index < LINES;
        index++
      ) {
        lines.push({
          id: `line-${index}`,
          practiceId: DEMO.practiceId,
          displayName: `Line ${index}`,
          number: `+1512555${1000 + index}`,
          members: [DEMO.colleague],
          fields: { forwarding_rule: { hours: 'practice', closed_mode: 'voicemail' } },
        })
      }
      return await inPage<number>(DRAW)
    } finally {
      await end()
    }
  })

/** From a Friday evening, when the next opening is furthest away. */
function findChanges(): number {
  // The offset is written out, so the moment is the same in every time zone.
  const now = Date.parse('2026-03-06T18:00-08:00')
  // Takes the cost of a first call out of the timing, with a moment one minute off the timed one.
  nextChange(DEMO_HOURS, now - MINUTE_MS)
  const start = performance.now()
  for (let line = 0; line < LINES; line++) nextChange(DEMO_HOURS, now)
  return performance.now() - start
}

export const ratios: Ratio[] = [
  {
    what: 'drawing the list of 50 lines and finding each one’s next change, against 3 frames',
    atMost: 0.8,
    // The left side is awaited first, so the two never run at once. For example, 35 ms of drawing
    // and 1 ms of calls give 36 / 50 = 0.72.
    measure: async () => ((await drawList()) + findChanges()) / BUDGET_MS,
  },
]
