import { join } from 'node:path'

import Sqlite from 'better-sqlite3'

import { MINUTE_MS } from '#shared/day.ts'

import type { Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const CALLS = 10_000
const ROUNDS = 7
const FRAME_BUDGET_MS = 50
const OUTCOMES = ['answered', 'missed', 'answered', 'ai_handled', 'answered', 'voicemail']

/** About fifty calls a day from 800 numbers; every sixth left a voicemail of 50 KB. */
export function storeCalls(file: string): void {
  const db = new Sqlite(file)
  const call = db.prepare(
    `INSERT INTO calls (id, line_id, direction, from_number, to_number, duration_s, outcome, created_at)
     VALUES (?, 'willow-front', 'inbound', ?, '', 95, ?, ?)`,
  )
  const voicemail = db.prepare(
    `INSERT INTO voicemails (id, call_id, audio_path_enc, audio_path_nonce, duration_s) VALUES (?, ?, ?, '', 12)`,
  )
  db.transaction(() => {
    for (let index = 0; index < CALLS; index++) {
      const [id, outcome] = [`call_bench-${index}`, OUTCOMES[index % OUTCOMES.length]]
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
  await until(() => document.querySelectorAll('.kivo-spine-row').length >= 200)
  const list = document.querySelector('.kivo-listdetail__list-body')
  for (let step = 0; step < 40; step++) {
    list.scrollTop += list.clientHeight
    await new Promise(requestAnimationFrame)
  }
  measuring = false
  return longest
})()`

const openAndScroll = () =>
  withSignedIn(async (start, folder) => {
    storeCalls(join(folder, 'Kivo/kivo-line.db'))
    const { inPage, end } = start()
    try {
      await inPage(UNLOCK)
      const longest: number[] = []
      for (let round = 0; round < ROUNDS; round++) longest.push(await inPage<number>(OPEN_AND_SCROLL))
      return (longest.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 2)] ?? Infinity) / FRAME_BUDGET_MS
    } finally {
      await end()
    }
  })

export const ratios: Ratio[] = [
  {
    what: 'longest frame while the page opens and scrolls over 10,000 stored calls, against 50 ms',
    atMost: 1,
    measure: openAndScroll,
  },
]
