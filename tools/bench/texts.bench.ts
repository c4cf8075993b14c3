/*
 * Measures how texts get from a line's feed into the database, using the application's own feed,
 * message and call code over a feed held in memory. Each computer has its own database file and
 * stubs for the world around it. One measure compares storing with merely opening the texts and
 * inserting finished rows, one watches how long the event loop is held up, and one compares a
 * repeated pass with the first. The feed's processors belong to the whole process, so a computer
 * registers its own before each sync, and two computers must not read at the same time.
 */
import { randomBytes } from 'node:crypto'
import { join } from 'node:path'

import { createCallProcessors } from '#main/calls/feed/callProcessors.ts'
import { createCallsStore } from '#main/calls/feed/callsStore.ts'
import { generateLineKeypair, openSealedPayload, sealPayload } from '#main/core/crypto/lineSealedBox.ts'
import { createDatabase } from '#main/core/database/databaseStore.ts'
import { createFieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { processFeedItems, processFeedRuns } from '#main/lines/feed/feedProcessors.ts'
import { createFeedStore } from '#main/lines/feed/feedStore.ts'
import { createLineSync } from '#main/lines/feed/lineSyncCore.ts'
import { createOpenSealed } from '#main/lines/feed/openSealed.ts'
import { createTextFeed } from '#main/messages/textFeedCore.ts'
import { createTextFeedStore } from '#main/messages/textFeedStore.ts'

import { type Ratio, sideBySide } from './measure.ts'
import { withFolder } from './withFolder.ts'

const TEXTS = 5000
const RECORDING_BYTES = 800_000
const silent = () => {}
/**
 * All items are sealed to this one pair and all computers open them with it. Its version has to
 * agree with keyVersions below.
 */
const pair = { ...generateLineKeypair(), version: 1 }

interface Item {
  envelope_id: string
  type: string
  ciphertext_b64: string
}

function sealedText(at: number): Item {
  // The numbers repeat after 400 texts: text 401 comes from +15035551001, as text 1 does. So 5000
  // texts make 400 senders with 12 or 13 texts each.
  const text = { direction: 'inbound', from_number: `+1503555${1000 + (at % 400)}`, body: `Can we move visit ${at}?` }
  return { envelope_id: `m${at}`, type: 'sms_message', ...sealPayload(text, pair.publicKey) }
}

function sealedRecording(at: number): Item & { call_id: string; contact_sealed_b64: string } {
  const numbers = { from_number: '+15035551000', to_number: '+15035550110' }
  // As base64 the sound grows by a third, to about 1.07 million characters, before it is sealed.
  const sound = { ...numbers, audio_b64: randomBytes(RECORDING_BYTES).toString('base64') }
  return {
    envelope_id: `r${at}`,
    type: 'recording',
    call_id: `c${at}`,
    contact_sealed_b64: sealPayload(numbers, pair.publicKey).ciphertext_b64,
    ...sealPayload(sound, pair.publicKey),
  }
}

/** A computer whose line has this feed, newest first; it has read the feed while that was empty. */
async function computer(folder: string, feed: Item[]) {
  const database = createDatabase({
    // A random name keeps computers in the same folder from sharing a file.
    file: () => join(folder, `${randomBytes(8).toString('hex')}.db`),
    info: silent,
    warn: silent,
    error: silent,
  })
  const { getDb } = database
  const key = randomBytes(32).toString('base64')
  const { openSealedForLine, openAll } = createOpenSealed({ getKeypair: () => pair, getAllKeypairs: () => [pair] })
  const { processSmsMessages } = createTextFeed({
    fetchAgain: silent,
    openedHere: () => new Set(),
    store: createTextFeedStore(getDb),
    openSealedForLine,
    openAll,
    fields: createFieldEncryption({
      keychain: { getSecret: async () => Buffer.from(key), setSecret: async () => {} },
      practiceWritesAreClosed: () => false,
      info: silent,
    }),
    events: () => null,
    written: silent,
    notifyStored: silent,
    announceText: silent,
    sentAnyway: async () => {},
    isPartOfGroupText: () => false,
    refused: async () => {},
    refusedInGroup: silent,
    now: Date.now,
    warn: silent,
  })
  const callProcessors = createCallProcessors({
    store: createCallsStore(getDb),
    open: openSealedForLine,
    sealToLine: () => null,
    // Runs the write at once, with nothing around it.
    announcing: (_id, _context, write) => write(),
    contactEvents: () => null,
    voicemailArrived: silent,
    warn: silent,
  })
  // While this is false the feed looks empty, whatever it holds.
  let come = false
  const { sync } = createLineSync({
    request: async (path) => {
      // The cursor is an index into the feed, with 50 items to a page. With 100 items, cursor 0
      // gives the first 50 and says there are more; cursor 50 gives the rest and says there are
      // none. The base address only makes the path parseable.
      const from = Number(new URL(path, 'http://x').searchParams.get('cursor') ?? 0)
      const items = come ? feed.slice(from, from + 50) : []
      const data = { items, has_more: come && from + 50 < feed.length, next_cursor: String(from + 50) }
      return { status: 200, outcome: 'done', data }
    },
    practiceId: async () => 'willow',
    store: createFeedStore(getDb),
    lineIds: () => ['l1'],
    keyVersions: () => [1],
    noteFirstRead: silent,
    onBackgroundPass: silent,
    onState: silent,
    epochGuard: () => () => true,
    now: Date.now,
    info: silent,
    warn: silent,
  })
  const read = async () => {
    // Every process has one computer's features; here they take turns.
    processFeedRuns({ sms_message: processSmsMessages })
    processFeedItems(callProcessors)
    await sync('l1')
  }
  await read()
  come = true
  const stored = () => getDb().prepare<[], number>('SELECT COUNT(*) FROM messages').pluck().get() ?? 0
  // Counts rows of messages, so it ends only if each item of the feed becomes one. An empty feed
  // ends it at once.
  const readAll = async () => {
    while (stored() < feed.length) await read()
  }
  return { getDb, read, readAll, close: database.close }
}

/**
 * Newest first: m5000 leads and m1 comes last. They are sealed once, when the module loads, and so
 * outside the timed runs.
 */
const texts = Array.from({ length: TEXTS }, (_, at) => sealedText(TEXTS - at))

function storing(): Promise<number> {
  return withFolder(async (folder) => {
    // This computer isn't timed. It supplies the finished rows that the bare side inserts, so both
    // sides store the same kind of data.
    const first = await computer(folder, texts)
    await first.readAll()
    const rowsOf = (table: string) => first.getDb().prepare<[], Record<string, unknown>>(`SELECT * FROM ${table}`).all()
    // Conversations come first, because messages refer to them.
    const tables = ['conversations', 'messages'].map((name) => ({ name, rows: rowsOf(name) }))

    let [ours, bare] = [await computer(folder, texts), await computer(folder, [])]
    const [oursMs, bareMs] = await sideBySide(
      7,
      async () => {
        await ours.readAll()
        // A computer that has read everything has nothing left to store, so the next run needs a
        // new one.
        return async () => {
          ours.close()
          ours = await computer(folder, texts)
        }
      },
      () => {
        // The opened texts are dropped; what counts is the time that opening takes.
        for (const text of texts) openSealedPayload(text, pair)
        const db = bare.getDb()
        db.transaction(() => {
          for (const { name, rows } of tables) {
            const columns = Object.keys(rows[0] ?? {})
            const insert = db.prepare(`INSERT INTO ${name} VALUES (${columns.map((column) => `@${column}`).join()})`)
            for (const row of rows) insert.run(row)
          }
        })()
        return async () => {
          bare.close()
          bare = await computer(folder, [])
        }
      },
    )
    for (const one of [first, ours, bare]) one.close()
    return bareMs / oursMs
  })
}

/** How long another call waits at worst while the texts come in: the median of several nights' texts. */
function waiting(): Promise<number> {
  return withFolder(async (folder) => {
    const longest: number[] = []
    for (let round = 0; round < 7; round += 1) {
      const { readAll, close } = await computer(folder, texts)
      let last = performance.now()
      let worst = 0
      // The timer asks for a tick each millisecond. Work that holds the event loop for 30 ms
      // delays the next tick by as much, and that gap is what another call would have waited.
      const timer = setInterval(() => {
        worst = Math.max(worst, performance.now() - last)
        last = performance.now()
      }, 1)
      await readAll()
      clearInterval(timer)
      // Adds the stretch since the last tick, which would otherwise go unseen if the last work ran
      // up to the end.
      longest.push(Math.max(worst, performance.now() - last))
      close()
    }
    // Index 3 is the middle of seven. Infinity would fail the limit rather than pass it.
    return longest.toSorted((a, b) => a - b)[3] ?? Number.POSITIVE_INFINITY
  })
}

function reading(): Promise<number> {
  return withFolder(async (folder) => {
    // Ten recordings and the 90 newest texts make 100 items, which are two pages of the feed.
    const feed = [...Array.from({ length: 10 }, (_, at) => sealedRecording(at)), ...texts.slice(0, 90)]
    let { read, close } = await computer(folder, feed)
    // Both functions use the same computer: the first stores the items, the second finds them
    // known. This relies on the first running before the second in each round. Afterwards a new
    // computer takes its place.
    const [firstMs, againMs] = await sideBySide(
      15,
      () => read(),
      async () => {
        await read()
        return async () => {
          close()
          ;({ read, close } = await computer(folder, feed))
        }
      },
    )
    close()
    // 10 ms for the repeated pass against 200 ms for the first gives 0.05, within the limit of
    // 0.1.
    return againMs / firstMs
  })
}

export const ratios: Ratio[] = [
  { what: `${TEXTS} texts from feed to stored, bare cost to ours`, atLeast: 0.75, measure: storing },
  { what: 'longest wait of another call meanwhile, in ms', atMost: 50, measure: waiting },
  { what: 'a pass over 100 known items, ten recordings among them, to its first read', atMost: 0.1, measure: reading },
]
