import { setAccount } from '#standin/payments/payouts.ts'
import { addRequest } from '#standin/payments/requestRecords.ts'

import type { Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

/**
 * LOAD_ALL takes the list as whole at 60 pixels a request, which is 300,000 pixels. If rows
 * averaged less than that, it would wait for a further button that never comes.
 */
const REQUESTS = 5000
const ROUNDS = 7
const FRAME_BUDGET_MS = 50

/** Goes on loading pages until the list is whole. */
const LOAD_ALL = `(async () => {
  ${UNTIL}
  location.hash = '/payments'
  const list = await until(() => document.querySelector('.kivo-windowed-rows'))
  const more = () => [...document.querySelectorAll('.kivo-payreq__between button')].find((one) => !one.disabled)
  while (list.scrollHeight < ${REQUESTS} * 60) {
    list.scrollTop = list.scrollHeight
    const before = list.scrollHeight
    ;(await until(more)).click()
    await until(() => list.scrollHeight > before)
  }
})()`

/** Scrolls from top to bottom and gives the longest frame in milliseconds. */
const SCROLL = `(async () => {
  const list = document.querySelector('.kivo-windowed-rows')
  list.scrollTop = 0
  await new Promise((later) => setTimeout(later, 500))
  let [longest, last] = [0, performance.now()]
  for (let step = 1; step <= 200; step++) {
    list.scrollTop = (list.scrollHeight * step) / 200
    await new Promise(requestAnimationFrame)
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
  }
  return longest
})()`

const scroll = () =>
  withSignedIn(async (start, _folder, { world }) => {
    // The account is set to active before any request is added.
    setAccount(world, 'willow', 'active')
    const item = { service_id: null, label: 'Therapy session', amount_cents: 15_000, qty: 1, tip_allowed: false }
    for (let index = 0; index < REQUESTS; index++) addRequest(world, 'willow', { items: [item], channel: 'link' })
    const { inPage, end } = start()
    try {
      await inPage(UNLOCK)
      await inPage(LOAD_ALL)
      const longest: number[] = []
      // The passes run one after another on the page that LOAD_ALL left open.
      for (let round = 0; round < ROUNDS; round++) longest.push(await inPage<number>(SCROLL))
      // Takes the fourth of seven: a longest frame of 40 ms gives 0.8. Without any figure the
      // result is Infinity, which no limit lets through.
      return (longest.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)] ?? Infinity) / FRAME_BUDGET_MS
    } finally {
      await end()
    }
  })

export const ratios: Ratio[] = [
  { what: 'longest frame while scrolling 5,000 payment requests, against 50 ms', atMost: 1, measure: scroll },
]
