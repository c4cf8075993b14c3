// The search palette in the real application, with 10,000 contacts and 5,000 conversations.
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import Sqlite from 'better-sqlite3'

import { savePerson } from '#standin/contacts/people.ts'
import { contactOf } from '#standin/demo/contactsDemo.ts'
import { DEMO } from '#standin/demo/demoPractice.ts'
import { keyOf } from '#standin/keyRecords.ts'
import type { World } from '#standin/world.ts'

import { figuresOf, FRAME_MS, median, type Ratio } from './measure.ts'
import { UNLOCK, UNTIL } from './pageSteps.ts'
import { withSignedIn } from './startedKivo.ts'

const CONTACTS = 10_000
const CONVERSATIONS = 5000
/**
 * The queries in MEASURE rely on these names: elodie, for one, is typed without the accent. Each
 * of the 18 goes to 555 or 556 contacts.
 */
const FIRST_NAMES = 'Ana Ben Cleo Dev Élodie Finn Grace Hugo Imani Jo Kai Lena Maya Noah Priya Sam Theo Zoe'.split(' ')

/**
 * Contacts and conversations share these numbers, so the first 5,000 contacts have a conversation
 * each. All of them begin with +1512200, which the query 512200 matches.
 */
const phoneOf = (index: number) => `+1512${2_000_000 + index}`

/**
 * Each query is typed into the palette and then into a bare field, and the largest difference for
 * one key is kept: 20 and 18 ms against 4 and 5 give 16. Between the two, the script waits until
 * both Contacts and Conversations appear, so every query must find some of each. The first opening
 * is followed by a longer pause than the others.
 */
const MEASURE = `(async () => {
  ${UNTIL}
  const pause = (ms) => new Promise((later) => setTimeout(later, ms))
  const field = () => document.querySelector('.kivo-search__input')
  const toggle = () => dispatchEvent(new KeyboardEvent('keydown', { key: 'k', code: 'KeyK', ctrlKey: true }))
  // From the start of a frame until the one that shows the result has been painted.
  async function timed(act, isShown) {
    await new Promise(requestAnimationFrame)
    const start = performance.now()
    act()
    await null
    await until(isShown)
    await pause(0)
    return performance.now() - start
  }
  async function typed(input, text) {
    input.focus()
    const times = []
    for (const key of text) {
      await pause(120)
      times.push(await timed(() => document.execCommand('insertText', false, key), () => true))
    }
    return times
  }

  const [opening, typing] = [[], []]
  for (const text of ['maya', 'a', 'call noah', '512200', 'elodie', 'e', 'text theo']) {
    opening.push(await timed(toggle, () => field()?.checkVisibility({ opacityProperty: true })))
    await pause(opening.length === 1 ? 4000 : 600)
    const times = await typed(field(), text)
    await until(() => ['Contacts', 'Conversations'].every((group) => field().closest('.kivo-search').textContent.includes(group)))
    toggle()
    await pause(300)
    const bare = document.body.appendChild(document.createElement('input'))
    const bareTimes = await typed(bare, text)
    bare.remove()
    typing.push(Math.max(...times.map((time, index) => time - bareTimes[index])))
  }
  return { opening, typing }
})()`

function addContacts(world: World): void {
  // A shallow copy, so the contacts land in the same records, but saving them sends no signal. One
  // signal for all follows at the end.
  const quiet = { ...world, signal: () => {} }
  for (let index = 0; index < CONTACTS; index++) {
    // 7919 has no factor in common with 10,000, so the second part differs for every contact.
    // Contact 1 becomes Ben 63z.
    const name = `${FIRST_NAMES[index % FIRST_NAMES.length]} ${((index * 7919) % CONTACTS).toString(36)}`
    const client = { name, phone: phoneOf(index), email: `client${index}@example.com` }
    savePerson(quiet, DEMO.practiceId, contactOf(client, '2026-01-05T17:00:00Z', {}))
  }
  world.signal({ type: 'envelope:new', content_type: 'people' }, { practiceId: DEMO.practiceId })
}

/**
 * Adds only the conversations, without messages. Number 0 is the newest and each further one is a
 * minute older.
 */
function addConversations(file: string): void {
  const db = new Sqlite(file)
  const add = db.prepare(`INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm, last_message_at)
    VALUES (@line || '::' || @phone, @line, @phone, @phone, @at)`)
  db.transaction(() => {
    for (let index = 0; index < CONVERSATIONS; index++)
      add.run({ line: DEMO.frontDesk, phone: phoneOf(index), at: Date.now() - index * 60_000 })
  })()
  db.close()
}

/**
 * The first start serves to sync the contacts into the folder; the second one, on the same folder,
 * is measured.
 */
const measureAll = () =>
  withSignedIn(async (start, folder, { world }) => {
    // The contact saved last stands for all of them.
    const isSynced = `kivo.contacts.getByPhone('${phoneOf(CONTACTS - 1)}').then(Boolean)`
    const first = start()
    try {
      await first.inPage(UNLOCK)
      // The contacts are saved only once the practice has a key.
      while (!keyOf(world, { scope_type: 'practice', scope_id: DEMO.practiceId })) await wait(50)
      addContacts(world)
      while (!(await first.inPage<boolean>(isSynced))) await wait(200)
    } finally {
      // The application has ended before its database file is written to below.
      await first.end()
    }
    // Kivo notes only its own changes to the conversations, so these have to be there before it starts.
    addConversations(join(folder, 'Kivo', 'kivo-line.db'))

    const { inPage, end } = start()
    try {
      await inPage(UNLOCK)
      return await inPage<{ opening: number[]; typing: number[] }>(MEASURE)
    } finally {
      await end()
    }
  })

const figure = figuresOf(measureAll)
/**
 * MEASURE gives seven figures of each kind, one for every query; the median is taken here and
 * turned into frames.
 */
const frames = (name: 'opening' | 'typing') => async () => median(await figure(name)()) / FRAME_MS

export const ratios: Ratio[] = [
  { what: 'frames until the palette is open', atMost: 3, measure: frames('opening') },
  {
    what: 'frames by which results follow a query’s slowest key, against a bare field',
    atMost: 1,
    measure: frames('typing'),
  },
]
