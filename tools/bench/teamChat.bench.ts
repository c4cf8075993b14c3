// Team chat in the real application, with 20,000 messages in ten channels.
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import Sqlite from 'better-sqlite3'

import { DAY_MS } from '#shared/time/day.ts'
import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { createTeamChannel, postTeamMessage } from '#standin/teamChat.ts'
import type { World } from '#standin/world.ts'

import { figuresOf, FRAME_MS, median, type Ratio } from './measure.ts'
import { blocksDuring, HELPERS } from './messagesPage.bench.ts'
import { PRESS_MS, UNLOCK } from './pageSteps.ts'
import { withSignedIn, type StartedKivo } from './startedKivo.ts'

const CHANNELS = 10
/**
 * Spread over ten channels, this makes 2,000 for each.
 */
const MESSAGES = 20_000
const PRACTICE = 'willow'
const SAM = { id: 'kivo:sam', name: 'Sam Okafor' }

const write = (world: World, channelId: string, body: string) =>
  postTeamMessage(world, PRACTICE, SAM, { channelId }, { body })

/** One message comes the real way; the rest are copies of its row, from before the time that is checked for deletions. */
async function fill(world: World, { inPage }: StartedKivo, file: string): Promise<string[]> {
  // Nothing is posted until the service holds a current key for the practice. The application
  // brings that about after its unlock, so this polls.
  while (!currentVersion(keyOf(world, { scope_type: 'practice', scope_id: PRACTICE }))) await wait(50)
  const channels = Array.from({ length: CHANNELS }, (_, index) => {
    const channel = { name: `channel-${index}`, visibility: 'general' as const, created_by: SAM.id, members: [] }
    return createTeamChannel(world, PRACTICE, channel).id
  })
  write(world, channels[0] ?? '', 'The new chairs come on Thursday morning. Can someone let them in?')
  // The copies below need a row to copy, so this waits until the application itself lists the
  // message.
  while ((await inPage<number>(`kivo.teamChat.messages('').then((all) => all.length)`)) < 1) await wait(100)

  const db = new Sqlite(file)
  // The encrypted payload is copied as it is; id, thread and time are new. From an empty table the
  // SELECT would give no row, and the INSERT would add nothing without an error.
  const copy = db.prepare(`INSERT INTO team_chat_messages (id, practice_id, thread, sender_id, mentions_me, payload_enc,
    created_at) SELECT @id, practice_id, @thread, sender_id, 0, payload_enc, @at FROM team_chat_messages LIMIT 1`)
  // Copy 0 is 40 days old and each further one a minute older, so the last is almost 54 days old.
  // Copy 12 goes to channels[2], and neighbours within a channel are ten minutes apart.
  const newest = Date.now() - 40 * DAY_MS
  db.transaction(() => {
    for (let index = 0; index < MESSAGES; index += 1)
      copy.run({ id: `copy-${index}`, thread: `channel:${channels[index % CHANNELS]}`, at: newest - index * 60_000 })
  })()
  db.close()
  return channels
}

/**
 * Needs HELPERS in the page, for until and painted. The row is found by a part of its text, which
 * is unambiguous while the numbers have one digit: with eleven channels, channel-1 would also
 * match channel-10. Time counts from the click, after the focus and the length of a press.
 */
const open = (channel: number) => `(async () => {
  const pressed = [...document.querySelectorAll('.kivo-conversation-column__row')]
    .find((row) => row.textContent.includes('channel-${channel}'))
  await new Promise(requestAnimationFrame)
  await painted()
  pressed.focus()
  await new Promise((release) => setTimeout(release, ${PRESS_MS}))
  const start = performance.now()
  pressed.click()
  await until(() => document.querySelector('[role=log][aria-label="Messages in channel-${channel}"]'))
  await painted()
  return performance.now() - start
})()`

/**
 * The application starts twice: once to get its key and its messages, then again for the
 * measuring, so that it reads the filled file from the beginning.
 */
const measureAll = () =>
  withSignedIn(async (start, folder, { world }) => {
    const first = start()
    let channels: string[]
    try {
      await first.inPage(UNLOCK)
      channels = await fill(world, first, join(folder, 'Kivo', 'kivo-line.db'))
    } finally {
      await first.end()
    }

    const kivo = start()
    const { inPage } = kivo
    try {
      await inPage(UNLOCK)
      await inPage(HELPERS)
      // The script's value is that of its last expression, so inPage waits until a message log is
      // there.
      await inPage(`dispatchEvent(new CustomEvent('kivo-navigate', { detail: '/team-chat' }))
        until(() => document.querySelector('[role=log]'))`)
      // Lets the work of opening the page die down, so that it doesn't count as a block of the
      // counting.
      await wait(3000)
      const counting = await blocksDuring(kivo, () => inPage('kivo.teamChat.counts()'))

      const opening: number[] = []
      // Goes from channel 9 down to 1. Channel 1 is then the open one, which the arriving messages
      // below rely on: they go to channels[1] and are looked for in the log on the page.
      for (let channel = CHANNELS - 1; channel > 0; channel -= 1) {
        opening.push(await inPage<number>(open(channel)))
        await wait(400)
      }

      const arriving: { main: number; page: number }[] = []
      for (let round = 0; round < 5; round += 1) {
        const arrive = async () => {
          // The round's number keeps the wait below from being satisfied by the message of an
          // earlier round.
          write(world, channels[1] ?? '', `News ${round}`)
          await inPage(`until(() => document.querySelector('[role=log]').textContent.includes('News ${round}'))`)
        }
        arriving.push(await blocksDuring(kivo, arrive))
      }
      return {
        counting: counting.main,
        opening: median(opening) / FRAME_MS,
        arrivingMain: median(arriving.map(({ main }) => main)),
        arrivingPage: median(arriving.map(({ page }) => page)),
      }
    } finally {
      await kivo.end()
    }
  })

/**
 * The names asked for below have to be keys of what measureAll returns.
 */
const figure = figuresOf(measureAll)

export const ratios: Ratio[] = [
  { what: 'longest block while unread messages are counted, in ms', atMost: 50, measure: figure('counting') },
  { what: 'frames until a channel is open', atMost: 3, measure: figure('opening') },
  { what: 'longest block of the main process for a new message, in ms', atMost: 40, measure: figure('arrivingMain') },
  { what: 'longest block of the page for a new message, in ms', atMost: 40, measure: figure('arrivingPage') },
]
