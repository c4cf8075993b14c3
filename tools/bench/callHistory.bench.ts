import { join } from 'node:path'

import Sqlite from 'better-sqlite3'

import { MINUTE_MS } from '#shared/time/day.ts'
import { logCall } from '#standin/calls/history/callLogs.ts'
import { DEMO } from '#standin/demo/demoPractice.ts'

import { figuresOf, median, type Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const CALLS = 10_000
/**
 * Odd, so that the sorted rounds have a middle one: index 3 of 7.
 */
const ROUNDS = 7
const FRAME_BUDGET_MS = 50
/**
 * Picked by index modulo 6, so calls 5, 11, 17 and so on are the voicemails: 1,666 of the 10,000,
 * or some 83 MB of audio text.
 */
const OUTCOMES = ['answered', 'missed', 'answered', 'ai_handled', 'answered', 'voicemail']

/** About fifty calls a day from 800 numbers; every sixth left a voicemail of 50 KB. */
export function storeCalls(file: string): void {
  // The file must already have both tables, since preparing a statement on a missing table throws.
  const db = new Sqlite(file)
  const call = db.prepare(
    `INSERT INTO calls (id, line_id, direction, from_number, to_number, duration_s, outcome, created_at)
     VALUES (?, 'willow-front', 'inbound', ?, '', 95, ?, ?)`,
  )
  const voicemail = db.prepare(
    `INSERT INTO voicemails (id, call_id, audio_path_enc, audio_path_nonce, duration_s) VALUES (?, ?, ?, '', 12)`,
  )
  // One transaction means one commit for all rows instead of one for each, and a row that fails
  // leaves none behind.
  db.transaction(() => {
    for (let index = 0; index < CALLS; index++) {
      const [id, outcome] = [`call_bench-${index}`, OUTCOMES[index % OUTCOMES.length]]
      // 7 and 800 share no factor, so the numbers run through all 800 endings before one repeats.
      // Call 1 gets +15035551007, the number that READ_ONE_AND_ALL asks for, and so does every
      // 800th call after it: 13 in all. Call 0 is the newest, and each next one is half an hour
      // older.
      call.run(id, `+1503555${1000 + ((index * 7) % 800)}`, outcome, Date.now() - index * 30 * MINUTE_MS)
      if (outcome === 'voicemail') voicemail.run(`audio-${index}`, id, 'A'.repeat(50_000))
    }
  })()
  db.close()
}

/** Opens the page, scrolls it to its end a screenful a frame, and gives the longest frame in milliseconds. */
const OPEN_AND_SCROLL = `(async () => {
  ${UNTIL}
  location.hash = '/help'
  await new Promise((later) => setTimeout(later, 1000))
  let [longest, last, measuring] = [0, performance.now(), true]
  requestAnimationFrame(function frame() {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
    if (measuring) requestAnimationFrame(frame)
  })
  location.hash = '/calls'
  const list = await until(() => document.querySelector('.kivo-listdetail__list-body'))
  await until(() => list.querySelectorAll('.kivo-spine-row').length >= 80)
  for (let step = 0; step < 40; step++) {
    list.scrollTop += list.clientHeight
    await new Promise(requestAnimationFrame)
  }
  measuring = false
  return longest
})()`

const openAndScroll = () =>
  withSignedIn(async (start, folder) => {
    // Stored before the start, so that the application finds the calls there when it opens its
    // database.
    storeCalls(join(folder, 'Kivo/kivo-line.db'))
    const { inPage, end } = start()
    try {
      await inPage(UNLOCK)
      const longest: number[] = []
      for (let round = 0; round < ROUNDS; round++) longest.push(await inPage<number>(OPEN_AND_SCROLL))
      // The middle of the seven longest frames, so one disturbed round does not decide. A median
      // of 40 ms gives 0.8, which passes; with no value, Infinity fails the limit.
      return (longest.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)] ?? Infinity) / FRAME_BUDGET_MS
    } finally {
      await end()
    }
  })

/**
 * Waits on the help page until the old rows are gone. Otherwise the last wait could be met by rows
 * still standing from the round before, and the list would not have been built anew.
 */
const FRESH_PAGE = `(async () => {
  ${UNTIL}
  location.hash = '/help'
  await until(() => !document.querySelector('.kivo-spine-row'))
  location.hash = '/calls'
  await until(() => document.querySelector('.kivo-listdetail__list-body .kivo-spine-row'))
})()`

/**
 * After each click it waits for the list to grow or the button to go, so that no second click
 * falls before the older calls have come.
 */
const SHOW_ALL = `(async () => {
  ${UNTIL}
  const older = () => [...document.querySelectorAll('button')].find((one) => one.textContent === 'Show older calls')
  const height = () => document.querySelector('.kivo-spine').scrollHeight
  while (older()) {
    const before = height()
    older().click()
    await until(() => height() > before || !older())
  }
})()`

const shows = (phone: string) => `(async () => {
  ${UNTIL}
  await until(() => document.querySelector('.kivo-spine-row')?.textContent.includes('${phone}'))
})()`

/** The calls with one number, and as many with anybody. */
const READ_ONE_AND_ALL = `(async () => {
  const timeOf = async (read) => {
    const start = performance.now()
    await read()
    return performance.now() - start
  }
  const phones = ['+15035551007']
  const { length: limit } = await kivo.calls.listWith(phones)
  const times = [[], []]
  for (let round = 0; round < 20; round++) {
    times[0].push(await timeOf(() => kivo.calls.listWith(phones)))
    times[1].push(await timeOf(() => kivo.calls.listAll({ limit })))
  }
  return times
})()`

/** A client's calls, and a new call, in a practice with many. */
const amongMany = figuresOf(() =>
  withSignedIn(async (start, folder, service) => {
    storeCalls(join(folder, 'Kivo/kivo-line.db'))
    const { inPage, end } = start()
    let calls = 0
    async function timeOfNewCall(): Promise<number> {
      const last = 1000 + calls++
      const began = performance.now()
      logCall(service.world, DEMO.frontDesk, { phone: `+1312555${last}`, outcome: 'missed' })
      await inPage(shows(`555-${last}`))
      return performance.now() - began
    }
    try {
      await inPage(UNLOCK)
      const [ofOne = [], ofAll = []] = await inPage<number[][]>(READ_ONE_AND_ALL)
      const [few, all]: [number[], number[]] = [[], []]
      // The short list has to be measured before SHOW_ALL lengthens it, and FRESH_PAGE makes it
      // short again for the next round.
      for (let round = 0; round < ROUNDS; round++) {
        await inPage(FRESH_PAGE)
        few.push(await timeOfNewCall())
        await inPage(SHOW_ALL)
        all.push(await timeOfNewCall())
      }
      // Medians of 3 ms for one number and 2 ms for anybody give 1.5, within the limit of 2.
      return { ofOne: median(ofOne) / median(ofAll), newCall: median(all) / median(few) }
    } finally {
      await end()
    }
  }),
)

export const ratios: Ratio[] = [
  {
    what: 'longest frame while the page opens and scrolls over 10,000 stored calls, against 50 ms',
    atMost: 1,
    measure: openAndScroll,
  },
  {
    what: 'reading all calls with one number, against reading as many of the newest',
    atMost: 2,
    measure: amongMany('ofOne'),
  },
  {
    what: 'time until a new call shows above 10,000 others, against above the newest 200',
    atMost: 3,
    measure: amongMany('newCall'),
  },
]
