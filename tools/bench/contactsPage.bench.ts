import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises'

import { savePerson } from '#standin/contacts/people.ts'
import { contactOf } from '#standin/demo/contactsDemo.ts'
import { DEMO } from '#standin/demo/demoPractice.ts'
import { keyOf } from '#standin/keyRecords.ts'
import { textFromClient } from '#standin/messages.ts'

import { figuresOf, FRAME_MS, median, type Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const CONTACTS = 10_000
const ROUNDS = 5
const BUDGET_MS = 50
const SYNC_BUDGET_MS = 40
const FIRST_NAMES = 'Ana Ben Cleo Dev Élodie Finn Grace Hugo Imani Jo Kai Lena Maya Noah Priya Sam Theo Zoe'.split(' ')

/**
 * Index 0 gives +15122000000 and the last contact +15122009999. FIRST_SYNC asks for that last
 * number and the arriving text comes from the first.
 */
const phoneOf = (index: number) => `+1512${2_000_000 + index}`

/** Runs the steps in the page and gives the longest frame meanwhile, in milliseconds. */
const longestFrame = (steps: string) => `(async () => {
  ${UNTIL}
  let [longest, last, measuring] = [0, performance.now(), true]
  requestAnimationFrame(function frame() {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
    if (measuring) requestAnimationFrame(frame)
  })
  ${steps}
  await new Promise(requestAnimationFrame)
  measuring = false
  return longest
})()`

/** The longest that the main process kept a trivial request waiting until the last contact was stored. */
const FIRST_SYNC = `(async () => {
  let longest = 0
  for (let names = {}; Object.keys(names).length === 0; ) {
    const start = performance.now()
    names = await kivo.contacts.batchLookupNames(['${phoneOf(CONTACTS - 1)}'])
    longest = Math.max(longest, performance.now() - start)
    await new Promise((later) => setTimeout(later, 5))
  }
  return longest
})()`

/**
 * Waits for an entry that says it is one of 10,000, so the measuring lasts until the list counts
 * all contacts and not just until some rows show.
 */
const OPEN = longestFrame(`location.hash = '/contacts'
  await until(() => document.querySelector('[aria-setsize="${CONTACTS}"]'))`)

/**
 * Step 0 sets the list back to its top, so each round covers the same way: step 100 is halfway,
 * and the browser holds step 200 at the end.
 */
const SCROLL = longestFrame(`const list = document.querySelector('.kivo-windowed-list')
  for (let step = 0; step <= 200; step++) {
    list.scrollTop = (list.scrollHeight * step) / 200
    await new Promise(requestAnimationFrame)
  }`)

/** From a key until the frame that shows it in the search field, less the same for a bare field. */
const SEARCH = `(async () => {
  const bare = document.body.appendChild(document.createElement('input'))
  const times = []
  for (const field of [document.querySelector('[aria-label="Find a contact"]'), bare]) {
    field.focus()
    let total = 0
    for (const key of 'maya ') {
      await new Promise((later) => setTimeout(later, 150))
      await new Promise(requestAnimationFrame)
      const start = performance.now()
      document.execCommand('insertText', false, key)
      await new Promise(requestAnimationFrame)
      total += performance.now() - start
    }
    times.push(total / 5)
    field.select()
    document.execCommand('delete')
  }
  bare.remove()
  return times[0] - times[1]
})()`

const measureAll = () =>
  withSignedIn(async (start, _folder, { world }) => {
    const { inPage, end } = start()
    // The rounds run one after another in the same page. The sync and the first opening go without
    // them, since each happens only once in a run.
    const rounds = async (script: string) => {
      const times: number[] = []
      for (let round = 0; round < ROUNDS; round++) times.push(await inPage<number>(script))
      return median(times)
    }
    try {
      await inPage(UNLOCK)
      // The key's record appears only some time after the unlocking, so it is polled for; the
      // pause leaves this process free to answer the application.
      while (!keyOf(world, { scope_type: 'practice', scope_id: DEMO.practiceId })) await wait(50)
      // A shallow copy: the contacts land in the same stores as with the real world, but nothing
      // is announced until the one signal after the loop.
      const quiet = { ...world, signal: () => {} }
      for (let index = 0; index < CONTACTS; index++) {
        // 7919 shares no factor with 10,000, so each contact gets a last name of its own, and not
        // in the order of saving. Index 1 becomes "Ben 63z".
        const name = `${FIRST_NAMES[index % FIRST_NAMES.length]} ${((index * 7919) % CONTACTS).toString(36)}`
        const client = { name, phone: phoneOf(index), email: `client${index}@example.com` }
        savePerson(quiet, DEMO.practiceId, contactOf(client, '2026-01-05T17:00:00Z', { tags: [`Group ${index % 12}`] }))
        // The service answers meanwhile, or all that the first page asked for would arrive with the first contacts.
        if (index % 50 === 0) await nextTurn()
      }
      world.signal({ type: 'envelope:new', content_type: 'people' }, { practiceId: DEMO.practiceId })
      const sync = await inPage<number>(FIRST_SYNC)

      const open = await inPage<number>(OPEN)
      const [scroll, search] = [await rounds(SCROLL), await rounds(SEARCH)]
      await inPage(`document.querySelector('.kivo-windowed-list').scrollTop = 0`)
      // Left without an await on purpose: the page watches its frames for three seconds while the
      // text is sent half a second in. Awaited here, the measuring would be over before the text
      // came.
      const arriving = inPage<number>(longestFrame('await new Promise((later) => setTimeout(later, 3000))'))
      await wait(500)
      // Takes the real world, because the quiet copy would swallow a signal to the application.
      textFromClient(world, DEMO.frontDesk, { from: phoneOf(0), body: 'Running late' })
      return { sync, open, scroll, search, text: await arriving }
    } finally {
      await end()
    }
  })

const figureOf = figuresOf(measureAll)

const ratio = (what: string, figure: keyof Awaited<ReturnType<typeof measureAll>>, against = BUDGET_MS): Ratio => ({
  what: `${what} with 10,000 contacts, against ${Math.round(against)} ms`,
  atMost: 1,
  // A sync figure of 30 ms against 40 gives 0.75 and passes. The search figure is a difference and
  // can fall below zero, which passes too. Only the title rounds the budget, not the division.
  measure: async () => (await figureOf(figure)()) / against,
})

export const ratios: Ratio[] = [
  ratio('longest wait for the main process during the first sync', 'sync', SYNC_BUDGET_MS),
  ratio('longest frame while the page first opens', 'open'),
  ratio('longest frame while scrolling A to Z', 'scroll'),
  ratio('how much later than a bare field the search shows a key', 'search', FRAME_MS),
  ratio('longest frame when a text arrives', 'text'),
]
