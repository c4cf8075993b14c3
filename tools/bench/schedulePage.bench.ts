/*
 * Measures how fast the schedule shows a week with 300 visits, as a share of three frames. The
 * visits are booked into the week after the current one, then the page opens on the current week.
 * Each round steps forward under the clock and back again outside it, so every round starts from
 * the same empty week. The first round fills the cache and is not counted.
 */
import { setTimeout as wait } from 'node:timers/promises'

import { addDays, MINUTE_MS, startOfWeek } from '#shared/time/day.ts'
import { DEMO } from '#standin/demo/demoPractice.ts'
import { keyOf } from '#standin/keyRecords.ts'
import { enableBooking } from '#standin/schedule/calendars.ts'
import { book, lineById } from '#standin/schedule/records.ts'

import { FRAME_MS, type Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

/**
 * CHANGE_WEEK waits for exactly this number of blocks, so one visit more or fewer in that week
 * would keep it waiting.
 */
const VISITS = 300
const ROUNDS = 7
const BUDGET_MS = 3 * FRAME_MS

/** Steps to the full week, whose data is cached after the first round, and gives the time until it is painted. */
const CHANGE_WEEK = `(async () => {
  ${UNTIL}
  const blocks = () => document.querySelectorAll('.kivo-hour-grid__block').length
  const rest = () => new Promise((later) => setTimeout(later, 500))
  await new Promise(requestAnimationFrame)
  const start = performance.now()
  document.querySelector('[aria-label="Next week"]').click()
  await until(() => blocks() === ${VISITS})
  await new Promise((painted) => setTimeout(painted))
  const took = performance.now() - start
  await rest()
  document.querySelector('[aria-label="Previous week"]').click()
  await until(() => blocks() === 0)
  await rest()
  return took
})()`

/**
 * The last button under View has to be the one that shows the hour grid, since the script then
 * waits until that grid is no longer busy.
 */
const OPEN_WEEK = `(async () => {
  ${UNTIL}
  location.hash = '/schedule'
  ;(await until(() => document.querySelector('[aria-label="View"] > :last-child'))).click()
  await until(() => document.querySelector('.kivo-hour-grid[aria-busy="false"]'))
})()`

const measure = () =>
  withSignedIn(async (start, _folder, { world }) => {
    const { inPage, end } = start()
    try {
      await inPage(UNLOCK)
      // Booking starts only once the front desk's line has a key.
      while (!keyOf(world, { scope_type: 'line', scope_id: DEMO.frontDesk })) await wait(50)
      const line = lineById(world, DEMO.frontDesk)
      if (line) enableBooking(line)
      for (let index = 0; index < VISITS; index++) {
        const day = addDays(startOfWeek(world.now()), 7 + (index % 5))
        // Every day gets 60 visits, ten minutes apart, from 8:00 to 17:50. Visit 7, for example,
        // falls on the third day at 8:10.
        const startsAt = new Date(day + (8 * 60 + Math.floor(index / 5) * 10) * MINUTE_MS).toISOString()
        book(world, DEMO.frontDesk, startsAt, { from_number: `+1512${2_000_000 + index}`, name: `Client ${index}` })
      }
      await inPage(OPEN_WEEK)
      // Its time is thrown away, because the week's data is still being fetched.
      await inPage(CHANGE_WEEK)
      const times: number[] = []
      for (let round = 0; round < ROUNDS; round++) times.push(await inPage<number>(CHANGE_WEEK))
      // The fourth of seven times over 50 ms; the limit of 1.2 allows 60 ms.
      return (times.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)] ?? Infinity) / BUDGET_MS
    } finally {
      await end()
    }
  })

export const ratios: Ratio[] = [
  // Two thirds of it are the browser's layout and painting of 300 names.
  { what: 'showing a week of 300 visits once its data is there, against 3 frames', atMost: 1.2, measure },
]
