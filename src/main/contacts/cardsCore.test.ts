/*
 * Plays several computers that share contact cards over the feeds of their lines, and checks that
 * they end up with the same cards. Each computer has its own database and the real cards code,
 * while the feed and the clock are shared by all computers of a test. Nothing travels by itself:
 * `sendChanges` puts changes on the feed, and `read` takes them in on another computer.
 */
import { expect, test } from 'vitest'

import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { FieldUnreadableError } from '#main/core/secrets/fieldEncryptionCore.ts'
import { envelopeFromApi } from '#main/lines/feed/feedRecords.ts'

import { createCardProcessors } from './cardProcessors.ts'
import { createCards } from './cardsCore.ts'
import { createCardsStore } from './cardsStore.ts'
import { createDeletionNotes } from './deletionNotes.ts'

const ANA = '+15125550143'
const BEN = '+15125550144'

/** Computers whose lines' feeds keep what they send to each other. */
function practice() {
  // An item without a line counts as one on `l1`. The sealed text is plain JSON here, so tests can
  // write items by hand and look into them.
  const feed: { line?: string | undefined; type: string; ciphertext_b64: string }[] = []
  // `refuses` is the status with which the service turns a request down; 0 lets it through.
  // `isOffline` comes first if both are set.
  const clock = { now: 1000, refuses: 0, isOffline: false, hasRead: true }
  function computer(name: string, lines = ['l1']) {
    const { getDb } = createTestDatabase()
    const meta = createMetaStore(getDb)
    const logged: string[] = []
    let linesBefore: string[] | null = null
    let ids = 0
    let told = 0
    const cards = createCards({
      store: createCardsStore(getDb),
      fields: {
        encryptField: async (_practice, text) => Buffer.from(text),
        decryptField: async (_practice, sealed) => {
          // A leading zero byte means damage. The texts in these tests never start with one, but
          // what `damage` writes does.
          if (sealed[0] === 0) throw new FieldUnreadableError('damaged')
          return Buffer.from(sealed)
        },
      },
      readAgain: async () => {
        // False makes a change to a damaged card fail instead of going ahead with empty fields.
        if (clock.isOffline) return false
        await read()
        return true
      },
      deletions: createDeletionNotes({ meta, masterKey: async () => Buffer.alloc(32) }),
      // The array itself is handed out, so a test that pushes to it later puts this computer on
      // another line.
      lineIds: () => lines,
      hasRead: () => clock.hasRead,
      linesBefore: { get: () => linesBefore, set: (_practice, now) => void (linesBefore = [...now]) },
      // Changes stay unsent until a test calls `sendChanges`, which lets it look at the state in
      // between.
      startSending: () => {},
      request: async (path, call) => {
        if (clock.isOffline) return { status: 0, outcome: 'notSent', data: null }
        if (clock.refuses) return { status: clock.refuses, outcome: 'refused', data: { error: {} } }
        feed.push({ line: path.split('/')[2], ...(call?.body as { type: string; ciphertext_b64: string }) })
        return { status: 200, outcome: 'done', data: {} }
      },
      sealToLine: (_lineId, payload) => JSON.stringify(payload),
      epochGuard: () => () => true,
      // Ids carry the computer's name, as in `a1`, so a test can tell where a card was first
      // stored.
      newId: () => `${name}${(ids += 1)}`,
      now: () => clock.now,
      info: (event) => void logged.push(event),
      warn: (event) => void logged.push(event),
    })
    const process = createCardProcessors({
      cards,
      open: (_line, sealed) => JSON.parse(sealed.ciphertext_b64),
      changed: () => void (told += 1),
      warn: () => {},
    })
    /** Newest first, as the feed comes, and all of it each time. */
    async function read() {
      // The entries are numbered before they are reversed, so an item keeps its envelope id
      // however much the feed grows.
      for (const [at, { line = 'l1', type, ciphertext_b64 }] of [...feed.entries()].toReversed()) {
        if (!lines.includes(line)) continue
        // The item dates from 500, before the clock's 1000. A card that brings no time of its own
        // takes this one, and so ranks as older than what is edited in a test.
        const item = envelopeFromApi(
          { envelope_id: `${at}`, ciphertext_b64, created_at: new Date(500).toISOString() },
          line,
          0,
        )
        const run = type === 'contact_card' ? process.contact_card : process.contact_delete
        if (item) await run(item, { practiceId: 'p', announce: false, isCurrent: () => true })
      }
    }
    const damage = () => getDb().exec('UPDATE contacts SET display_name_enc = zeroblob(9)')
    return { ...cards, read, logged, damage, told: () => told }
  }
  return { feed, clock, computer }
}

test('the computers of a line agree on each card, in whatever order updates arrive', async () => {
  const { feed, clock, computer } = practice()
  const [one, two] = [computer('a'), computer('b')]
  const social = { site: 'x' }
  // Neither a name nor a time: the least that a colleague's card may bring.
  feed.push({ type: 'contact_card', ciphertext_b64: JSON.stringify({ phone_norm: ANA, email: 'a@x.org', social }) })
  await one.read()
  // The number already has a card from the feed, stored as `a1`. Creating it again keeps that id
  // and the email, and adds the name.
  const made = await one.create('p', { phoneNorm: ANA, displayName: 'Ana', label: '' })
  expect(made).toMatchObject({ id: 'a1', email: 'a@x.org', display_name: 'Ana' })
  clock.now += 1000
  await one.update('p', made.id, { notes: 'call late' })
  // An empty patch saves nothing, so it neither dates the card anew nor sends it.
  await one.update('p', made.id, {})
  await one.sendChanges('p')
  await two.read()
  // Its screens go on showing the number, or a former owner's name, until they hear of it.
  expect(two.told()).toBeGreaterThan(0)
  const seen = await two.getByPhone('p', ANA)
  expect(seen).toMatchObject({ display_name: 'Ana', notes: 'call late', email: 'a@x.org', social: '{"site":"x"}' })
  // The second number lacks its country code, matches no card and gets no entry.
  expect(await two.batchLookupNames('p', [ANA, '5125550143'])).toEqual(new Map([[ANA, 'Ana']]))

  clock.now += 1000
  await two.remove('p', seen?.id ?? '')
  await two.sendChanges('p')
  // The third computer meets the deletion before the older cards, as the feed comes newest first.
  // Its note of the deletion has to keep them out, and the second read has to change nothing.
  for (const each of [one, two, computer('c')]) {
    await each.read()
    await each.read()
    expect(await each.listAll('p')).toEqual([])
  }
  clock.now += 1000
  await one.create('p', { phoneNorm: ANA, displayName: 'Ana again' })
  await one.sendChanges('p')
  for (const each of [one, two]) {
    await each.read()
    // The new card dates from 4000, after the deletion at 3000, so it stays. The email belonged to
    // the deleted card and must not return with it.
    expect(await each.listAll('p')).toMatchObject([{ display_name: 'Ana again', email: '' }])
  }
})

test('a card with a damaged name gets it back from the feed, and nobody loses it by a change made meanwhile', async () => {
  const { clock, computer } = practice()
  const [one, two] = [computer('a'), computer('b')]
  const { id } = await one.create('p', { phoneNorm: ANA, displayName: 'Ana' })
  await one.sendChanges('p')
  one.damage()
  // Only the feed still has the name. Without it, saving the note would send a card with an empty
  // name to the others, so the change is refused.
  clock.isOffline = true
  await expect(one.update('p', id, { notes: 'call late' })).rejects.toThrow('CONTACT_DAMAGED')
  clock.isOffline = false
  // The damaged copy was dated 0 when the damage was found, so the feed's version now counts as
  // newer and brings the name back before the note is added.
  await one.update('p', id, { notes: 'call late' })
  await one.sendChanges('p')
  await two.read()
  for (const each of [one, two])
    expect(await each.getByPhone('p', ANA)).toMatchObject({ display_name: 'Ana', notes: 'call late' })
})

test('a change that the service refuses is given up; one that didn’t arrive is sent later, in its newest version', async () => {
  const { feed, clock, computer } = practice()
  const one = computer('a')
  // A 401 is no decision about the card itself, so the change is kept.
  clock.refuses = 401
  await one.create('p', { phoneNorm: ANA, displayName: 'Ana' })
  // The session had ended, and the next one sends it.
  expect([await one.sendChanges('p'), one.countUnsent()]).toEqual([false, 1])
  // A 403 is final: the change is dropped and counts as dealt with, though nothing reached the
  // feed. The card stays on this computer.
  clock.refuses = 403
  expect([await one.sendChanges('p'), one.countUnsent(), feed]).toEqual([true, 0, []])
  expect(await one.pushAll('p', 'l1')).toBe(0)
  expect(await one.listAll('p')).toHaveLength(1)

  Object.assign(clock, { refuses: 0, isOffline: true })
  await one.create('p', { phoneNorm: ANA, displayName: 'Ana Ruiz' })
  expect([await one.sendChanges('p'), one.countUnsent()]).toEqual([false, 1])
  // Only the number is noted as changed, and the card is read when it is sent. Two edits made
  // offline therefore become one item with the later name.
  await one.create('p', { phoneNorm: ANA, displayName: 'Ana Ruiz-Lee' })
  clock.isOffline = false
  expect([await one.sendChanges('p'), one.countUnsent()]).toEqual([true, 0])
  expect(feed.map(({ ciphertext_b64 }) => JSON.parse(ciphertext_b64) as unknown)).toMatchObject([
    { display_name: 'Ana Ruiz-Lee' },
  ])
})

test('a change reaches colleagues on each line, and undoes nothing that its writer didn’t know of', async () => {
  const { clock, computer } = practice()
  const [dana, nora, sam] = [computer('d', ['l1', 'l2']), computer('n', ['l2']), computer('s', ['l2', 'l1'])]
  await dana.create('p', { phoneNorm: ANA, displayName: 'Ana', notes: 'Call her sister first' })
  clock.now += 1000
  // Nora doesn't know of Dana's card. Hers is newer, 2000 against 1000, but she gave no notes, so
  // they keep an older edit time and Dana's survive the merge.
  await nora.create('p', { phoneNorm: ANA, displayName: 'Ana Ruiz' })
  for (const each of [dana, nora]) await each.sendChanges('p')
  for (const each of [dana, nora, sam]) {
    await each.read()
    expect(await each.getByPhone('p', ANA)).toMatchObject({ display_name: 'Ana Ruiz', notes: 'Call her sister first' })
  }
  // Two change the card at the same time, one of them offline.
  clock.now += 1000
  await dana.update('p', (await dana.getByPhone('p', ANA))?.id ?? '', { notes: 'Call her sister Eva first' })
  clock.now += 1000
  // Nora's card dates from 4000 and Dana's from 3000. The newer one wins as a whole, except for
  // the notes, which Dana edited later than the version Nora has.
  await nora.update('p', (await nora.getByPhone('p', ANA))?.id ?? '', { email: 'ana@x.org' })
  for (const each of [nora, dana]) await each.sendChanges('p')
  for (const each of [dana, nora, sam, computer('new', ['l1', 'l2'])]) {
    await each.read()
    const expected = { display_name: 'Ana Ruiz', notes: 'Call her sister Eva first', email: 'ana@x.org' }
    expect(await each.getByPhone('p', ANA)).toMatchObject(expected)
  }
  // Once somebody knows of the notes, they can be deleted.
  clock.now += 1000
  // Nora has read the notes by now, so emptying them is an edit of its own, dated 5000, and beats
  // Dana's from 3000.
  await nora.update('p', (await nora.getByPhone('p', ANA))?.id ?? '', { notes: '' })
  await nora.sendChanges('p')
  await dana.read()
  expect(await dana.getByPhone('p', ANA)).toMatchObject({ notes: '' })
})

test('colleagues on a line that somebody joins get the contacts that its feed doesn’t have', async () => {
  const { feed, clock, computer } = practice()
  const lines = ['l1']
  const [dana, sam, lee] = [computer('d', lines), computer('s', ['l1', 'l2']), computer('l', ['l2'])]
  await sam.create('p', { phoneNorm: BEN, displayName: 'Ben' })
  await sam.sendChanges('p')
  await dana.read()
  await dana.create('p', { phoneNorm: ANA, displayName: 'Ana', notes: 'Call her sister first' })
  // The first look only remembers the lines. Without it, `l2` would later be among the lines known
  // from the start, and nothing would be sent there.
  dana.noteNewLines('p')
  await dana.sendChanges('p')

  lines.push('l2')
  // As long as the feed of `l2` hasn't been read, it isn't known which cards it already has, so
  // they are held back. They don't count as unsent, because they are unchanged.
  clock.hasRead = false
  dana.noteNewLines('p')
  // Nobody loses anything if Dana signs out now.
  expect([await dana.sendChanges('p'), dana.countUnsent()]).toEqual([false, 0])
  // Ben's card comes in on `l2` in the version known here, which crosses it off. Only Ana's is
  // left to send.
  await dana.read()
  clock.hasRead = true
  expect(await dana.sendChanges('p')).toBe(true)
  // Ben's from Sam and Ana's from Dana. A third would mean that Ben's was sent again.
  expect(feed.filter(({ line }) => line === 'l2')).toHaveLength(2)
  await lee.read()
  expect(await lee.getByPhone('p', ANA)).toMatchObject({ display_name: 'Ana', notes: 'Call her sister first' })
})

test('what somebody saves who is on no line counts as unsent, and reaches the colleagues of their first one', async () => {
  const { computer } = practice()
  const lines: string[] = []
  const [lee, dana] = [computer('l', lines), computer('d')]
  for (const phoneNorm of [ANA, BEN]) await lee.create('p', { phoneNorm, notes: 'Call her sister first' })
  // Without a line there is nothing to try again, so sending reports that it is done, while the
  // two contacts still count as unsent.
  expect([await lee.sendChanges('p'), lee.countUnsent()]).toEqual([true, 2])
  // The next `sendChanges` finds a line and moves both changes to it before it sends them.
  lines.push('l1')
  expect([await lee.sendChanges('p'), lee.countUnsent()]).toEqual([true, 0])
  await dana.read()
  for (const phone of [ANA, BEN])
    expect(await dana.getByPhone('p', phone)).toMatchObject({ notes: 'Call her sister first' })
})

test('a note on a number whose name hasn’t arrived yet leaves the name as it is', async () => {
  const { clock, computer } = practice()
  const [dana, nora] = [computer('d'), computer('n')]
  await dana.create('p', { phoneNorm: ANA, displayName: 'Ana Ruiz' })
  clock.now += 1000
  // No name is given here, so the name gets no new edit time. Dana's from 1000 therefore wins,
  // although Nora's card is the newer one.
  await nora.create('p', { phoneNorm: ANA, notes: 'Call late' })
  for (const each of [dana, nora]) await each.sendChanges('p')
  for (const each of [dana, nora]) {
    await each.read()
    expect(await each.getByPhone('p', ANA)).toMatchObject({ display_name: 'Ana Ruiz', notes: 'Call late' })
  }
})
