// The Messages page in the real application, with 100,000 texts in 5,000 conversations.
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import Sqlite from 'better-sqlite3'
import sharp from 'sharp'

import type { DeskOperations } from '#e2e/support/desk.ts'
import { PASSWORD } from '#e2e/support/portal.ts'
import { remoteOf } from '#e2e/support/remote.ts'
import { currentVersion, keyOf } from '#standin/keyRecords.ts'
import { textFromClient } from '#standin/messages.ts'
import type { World } from '#standin/world.ts'

import { figuresOf, FRAME_MS, median, type Ratio } from './measure.ts'
import { PRESS_MS } from './pageSteps.ts'
import { withSignedIn, type StartedKivo } from './startedKivo.ts'

const LINE = 'willow-front'
/**
 * Nine threads of 200 and 4,991 of 20 make 101,620 texts.
 */
const CONVERSATIONS = 5000
/** The newest conversations have 200 texts each, and the one after them 20 pictures. */
const LONG_THREADS = 9
/**
 * Conversation 7 gets +15035550007. Numbers from 5000 up belong to no conversation that fill adds,
 * which the bursts use for new senders.
 */
const phoneOf = (conversation: number) => `+1503555${String(conversation).padStart(4, '0')}`

/**
 * The timer measures the gap between two of its own runs, so a block shows up only when the timer
 * runs again after it. Whoever reads longestBlock has to wait a moment first. The other scripts of
 * this benchmark take until, painted, row and lastBubble from window, so this one must run before
 * them.
 */
export const HELPERS = `
  window.until = (look) => new Promise((done) => {
    const check = () => look() ? done() : requestAnimationFrame(check)
    check()
  })
  // Resolves once the frame that is being prepared has been laid out and painted.
  window.painted = () => new Promise((done) => setTimeout(done))
  window.row = (phone) => [...document.querySelectorAll('.kivo-message-row')].find((row) => row.textContent.includes(phone))
  window.lastBubble = () => document.querySelector('.kivo-chat-log__row:last-child')?.textContent ?? ''
  window.longestBlock = 0
  let last = performance.now()
  setInterval(() => {
    longestBlock = Math.max(longestBlock, performance.now() - last)
    last = performance.now()
  })`

/**
 * The password goes in through insertText, so the field gets input events as it does from typing.
 * painted lets the page deal with them before the form is submitted.
 */
const UNLOCK = `(async () => {
  await until(() => document.activeElement?.matches('input:enabled'))
  document.execCommand('insertText', false, ${JSON.stringify(PASSWORD)})
  await painted()
  document.activeElement.form.requestSubmit()
  await until(() => document.querySelector('nav'))
})()`

/**
 * The value of the script is the promise of until, so inPage resolves when the row is there.
 * 555-0000 is conversation 0, the newest one.
 */
const SHOW_PAGE = `dispatchEvent(new CustomEvent('kivo-navigate', { detail: '/messages' }))
  until(() => row('555-0000'))`

/**
 * The clock starts at the click, PRESS_MS after the focus, so work that the focus sets off has a
 * head start that is not counted. The thread counts as open when its last row contains the number,
 * which tells it from the thread shown before. The row must already be in the list.
 */
const open = (conversation: number) => `(async () => {
  const number = '555-${phoneOf(conversation).slice(-4)}'
  await new Promise(requestAnimationFrame)
  await painted()
  const pressed = row(number)
  pressed.focus()
  await new Promise((release) => setTimeout(release, ${PRESS_MS}))
  const start = performance.now()
  pressed.click()
  await until(() => lastBubble().includes(number))
  await painted()
  return performance.now() - start
})()`

/** How much longer a letter takes to show in the composer than in a bare field, in milliseconds. */
const TYPING = `(async () => {
  const bare = document.body.appendChild(document.createElement('textarea'))
  bare.style.cssText = 'position: fixed; top: 0'
  const fields = [document.querySelector('.kivo-composer-field'), bare]
  const extra = []
  for (let round = 0; round < 41; round++) {
    const times = []
    for (const field of fields) {
      field.focus()
      await new Promise(requestAnimationFrame)
      await new Promise(requestAnimationFrame)
      const start = performance.now()
      document.execCommand('insertText', false, 'a')
      await painted()
      times.push(performance.now() - start)
    }
    extra.push(times[0] - times[1])
  }
  bare.remove()
  return extra
})()`

/** One text and one picture come the real way; the rest are copies of their rows. */
export async function fill(world: World, { inPage }: StartedKivo, file: string): Promise<void> {
  // Polls without a limit of its own until the line's key has a current version; the texts are
  // sent only after that.
  while (!currentVersion(keyOf(world, { scope_type: 'line', scope_id: LINE }))) await wait(50)
  const noise = sharp(randomBytes(900 * 700 * 3), { raw: { width: 900, height: 700, channels: 3 } })
  const picture = await noise.jpeg({ quality: 88 }).toBuffer()
  const media = [{ mime: 'image/jpeg', size: picture.length, data_b64: picture.toString('base64'), filename: 'a.jpg' }]
  const body = 'Could we move Thursday’s visit to the afternoon? Any time after two works for me.'
  // The ids words and picture matter: copyText looks up the rows to copy by them.
  textFromClient(world, LINE, { envelope_id: 'words', from: '+15415550100', body })
  textFromClient(world, LINE, { envelope_id: 'picture', from: '+15415550100', body: '', media })
  // Asks for the sync itself and repeats it until a conversation is listed. Both texts have the
  // same sender, so one conversation is all there is to wait for.
  while (
    (await inPage<number>('kivo.lineSync.syncAll().then(kivo.conversations.listAll).then((all) => all.length)')) < 1
  )
    await wait(200)

  // Writes straight into the application's database file while the application is still running.
  const db = new Sqlite(file)
  const addConversation = db.prepare(`INSERT INTO conversations (id, line_id, contact_phone, contact_phone_norm,
    last_message_at) VALUES (@id, '${LINE}', @phone, @phone, @at)`)
  const copyText = db.prepare(`INSERT INTO messages (id, conversation_id, direction, body_enc, status, created_at,
    attachments_enc, attachments_count) SELECT @id || @text, @id, @direction, body_enc, 'read', @at - @text * 200000,
    attachments_enc, attachments_count FROM messages WHERE id = @like`)
  // One transaction spares a commit for each of the more than 100,000 inserts, and a failure
  // leaves none of them behind. The call at the end runs it.
  db.transaction(() => {
    for (let conversation = 0; conversation < CONVERSATIONS; conversation += 1) {
      const phone = phoneOf(conversation)
      // Conversations lie a minute apart: number 0 is one minute old, number 4999 is 5,000 minutes
      // old. The list's order therefore follows the numbers.
      const row = { id: `${LINE}::${phone}`, phone, at: Date.now() - (conversation + 1) * 60_000 }
      // Only conversation 9 copies the picture; it has 20 texts, as it is past the long threads.
      const like = conversation === LONG_THREADS ? 'picture' : 'words'
      addConversation.run(row)
      // Texts 0, 3, 6 and so on are inbound, so the newest of every thread comes from the client.
      for (let text = 0; text < (conversation < LONG_THREADS ? 200 : 20); text += 1)
        copyText.run({ ...row, text, like, direction: text % 3 ? 'outbound' : 'inbound' })
    }
  })()
  db.close()
}

/** The longest time for which the main process and the page were each held up during the work. */
export async function blocksDuring(
  kivo: StartedKivo,
  work: () => Promise<unknown>,
): Promise<{ main: number; page: number }> {
  // The main process is asked over the remote, while the page keeps its own counter. The first
  // answer of the main process is dropped, and the page's counter is set to 0.
  const desk = remoteOf<DeskOperations>(kivo.process)
  await Promise.all([desk.longestBlock(), kivo.inPage('longestBlock = 0')])
  await work()
  // Work that goes on after the promise has resolved still counts, and the page's timer gets to
  // note a block at the very end.
  await wait(600)
  return { main: await desk.longestBlock(), page: await kivo.inPage<number>('longestBlock') }
}

/**
 * Starts the application twice on the same folder: once to receive and copy the texts, and once to
 * measure. The steps of the second part build on each other, so their order matters.
 */
const measureAll = () =>
  withSignedIn(async (start, folder, { world }) => {
    // The list is read at the unlock, so the texts have to be there before it.
    const first = start()
    try {
      await first.inPage(HELPERS)
      await first.inPage(UNLOCK)
      await fill(world, first, join(folder, 'Kivo', 'kivo-line.db'))
    } finally {
      await first.end()
    }

    const kivo = start()
    const { inPage } = kivo
    try {
      await inPage(HELPERS)
      // UNLOCK would wait for the field too, but here the wait and the two seconds after it keep
      // the start of the application out of the unlock's figure.
      await inPage(`until(() => document.activeElement?.matches('input:enabled'))`)
      await wait(2000)
      // The three seconds belong to the measured work, so what the unlock sets off afterwards is
      // included.
      const unlocking = await blocksDuring(kivo, () => inPage(UNLOCK).then(() => wait(3000)))
      const firstLoad = await blocksDuring(kivo, () => inPage(SHOW_PAGE))
      const pictures = await blocksDuring(kivo, () => inPage(open(LONG_THREADS)))

      const opening: number[] = []
      // Counts down so that conversation 0 is the one left open. The steps below type into its
      // composer and watch its last bubble.
      for (let conversation = LONG_THREADS - 1; conversation >= 0; conversation -= 1) {
        opening.push(await inPage<number>(open(conversation)))
        await wait(400)
      }
      const typing = await inPage<number[]>(TYPING)

      // Gives the time of day in the page. performance.now would not do, because its zero differs
      // between the page and this process.
      const shown = (body: string) =>
        inPage<number>(`until(() => lastBubble().includes('${body}')).then(painted).then(Date.now)`)
      const arriving: number[] = []
      for (let round = 0; round < 9; round += 1) {
        // The watch begins before the text is sent, so the wait for the call into the page is not
        // part of the figure.
        const shownAt = shown(`Text ${round}`)
        await wait(500)
        const sentAt = Date.now()
        textFromClient(world, LINE, { from: phoneOf(0), body: `Text ${round}` })
        arriving.push((await shownAt) - sentAt)
      }

      const bursts: { main: number; page: number }[] = []
      for (let round = 0; round < 5; round += 1) {
        // Sends 49 texts and then one more. In round 0, text 1 comes from number 101 and text 10
        // from the new number 6010. Rounds are 50 apart, so no sender in this loop comes up twice.
        const burst = async () => {
          // Every tenth comes from a new number, so the names are looked up again too.
          for (let text = 1; text < 50; text += 1)
            textFromClient(world, LINE, { from: phoneOf(round * 50 + text + (text % 10 ? 100 : 6000)), body: 'Yes' })
          // Goes to the open conversation and is sent last, so its bubble marks the end of the
          // burst.
          textFromClient(world, LINE, { from: phoneOf(0), body: `Burst ${round}` })
          await shown(`Burst ${round}`)
        }
        bursts.push(await blocksDuring(kivo, burst))
      }

      // The main process is judged by the worse of the unlock and the first showing, the page by
      // the showing alone. Times are divided by the length of a frame: 50 ms give 3.
      return {
        firstLoadMain: Math.max(unlocking.main, firstLoad.main),
        firstLoadPage: firstLoad.page,
        burstMain: median(bursts.map(({ main }) => main)),
        burstPage: median(bursts.map(({ page }) => page)),
        pictures: Math.max(pictures.main, pictures.page),
        opening: median(opening) / FRAME_MS,
        arriving: median(arriving) / FRAME_MS,
        typing: median(typing) / FRAME_MS,
      }
    } finally {
      await kivo.end()
    }
  })

/**
 * All ratios below share one run, as it takes long to fill the database.
 */
const figure = figuresOf(measureAll)

export const ratios: Ratio[] = [
  { what: 'longest block of the page while it first opens, in ms', atMost: 50, measure: figure('firstLoadPage') },
  {
    what: 'longest block of the main process from the unlock until the list shows, in ms',
    atMost: 50,
    measure: figure('firstLoadMain'),
  },
  { what: 'longest block of the main process for 50 texts at once, in ms', atMost: 40, measure: figure('burstMain') },
  { what: 'longest block of the page for 50 texts at once, in ms', atMost: 40, measure: figure('burstPage') },
  {
    what: 'longest block of either while a thread of 20 pictures opens, in ms',
    atMost: 40,
    measure: figure('pictures'),
  },
  { what: 'frames from the service’s signal until a text is on screen', atMost: 6, measure: figure('arriving') },
  { what: 'frames until a thread of 200 is open', atMost: 3, measure: figure('opening') },
  { what: 'frames by which a typed letter shows later than in a bare field', atMost: 1, measure: figure('typing') },
]
