// Today in the real application, with 100,000 texts and 10,000 calls.
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { PASSWORD } from '#e2e/support/portal.ts'
import { textFromClient } from '#standin/messages.ts'

import { storeCalls } from './callHistory.bench.ts'
import { figuresOf, median, type Ratio } from './measure.ts'
import { blocksDuring, fill, HELPERS } from './messagesPage.bench.ts'
import { UNLOCK } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

/**
 * An odd number gives the median a middle value. The round also ends a phone number below as its
 * last digit, so it has to stay under ten.
 */
const ROUNDS = 5

/** Counts from when the password screen goes, so that deriving the key is left out. */
const UNLOCK_TO_ROWS = `(async () => {
  await until(() => document.activeElement?.matches('input:enabled'))
  document.execCommand('insertText', false, ${JSON.stringify(PASSWORD)})
  await new Promise((later) => setTimeout(later, 1000))
  const field = document.activeElement
  field.form.requestSubmit()
  await until(() => !field.isConnected)
  const start = performance.now()
  await until(() => document.querySelector('.kivo-spine-row'))
  await painted()
  return performance.now() - start
})()`

/**
 * Looks for rows at the moment Today is back, without waiting for them: 1 means that it came back
 * without any.
 */
const LOADERS_ON_RETURN = `(async () => {
  location.hash = '/help'
  await until(() => !document.querySelector('.kivo-today'))
  location.hash = '/dashboard'
  await until(() => document.querySelector('.kivo-today'))
  return document.querySelector('.kivo-spine-row') ? 0 : 1
})()`

const measureAll = () =>
  withSignedIn(async (start, folder, { world }) => {
    const file = join(folder, 'Kivo', 'kivo-line.db')
    const first = start()
    try {
      await first.inPage(UNLOCK)
      await fill(world, first, file)
    } finally {
      await first.end()
    }
    // Writes to the file after the application has ended, so that the next start finds the calls
    // there.
    storeCalls(file)

    const rounds: { rows: number; loaders: number; block: number }[] = []
    for (let round = 0; round < ROUNDS; round += 1) {
      // A new start for each round, because the unlock can be timed just once in each.
      const kivo = start()
      try {
        // Has to come before the next script, which uses until and painted.
        await kivo.inPage(HELPERS)
        const rows = await kivo.inPage<number>(UNLOCK_TO_ROWS)
        // Lets the loading after the unlock finish, so that it doesn't disturb what follows.
        await wait(3000)
        const loaders = await kivo.inPage<number>(LOADERS_ON_RETURN)
        await wait(2000)
        const { main, page } = await blocksDuring(kivo, () => {
          textFromClient(world, 'willow-front', { from: `+1541555020${round}`, body: `Round ${round}` })
          // Looks at the first row only, so the wait ends when the new text stands at the top.
          return kivo.inPage(
            `until(() => document.querySelector('.kivo-spine-row').textContent.includes('Round ${round}'))`,
          )
        })
        rounds.push({ rows, loaders, block: Math.max(main, page) })
      } finally {
        await kivo.end()
      }
    }
    // Takes the median for each figure by itself, so the three can stem from different rounds.
    // Loaders of 0, 1, 0, 0, 1 give 0, which passes; three rounds with a loader would fail.
    const middle = (name: keyof (typeof rounds)[number]) => median(rounds.map((round) => round[name]))
    return { rows: middle('rows'), loaders: middle('loaders'), block: middle('block') }
  })

const figure = figuresOf(measureAll)

export const ratios: Ratio[] = [
  { what: 'ms from the unlock until Today shows its rows', atMost: 300, measure: figure('rows') },
  { what: 'loaders shown on coming back to Today', atMost: 0, measure: figure('loaders') },
  { what: 'longest block of either process for an incoming text, in ms', atMost: 50, measure: figure('block') },
]
