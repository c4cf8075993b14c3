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

/** Computers of one line, whose feed keeps what they send to each other. */
function line() {
  const feed: { type: string; ciphertext_b64: string }[] = []
  const clock = { now: 1000, refuses: false, isOffline: false }
  function computer(name: string) {
    const { getDb } = createTestDatabase()
    const meta = createMetaStore(getDb)
    const logged: string[] = []
    let ids = 0
    const cards = createCards({
      store: createCardsStore(getDb),
      fields: {
        encryptField: async (_practice, text) => Buffer.from(text),
        decryptField: async (_practice, sealed) => {
          if (sealed[0] === 0) throw new FieldUnreadableError('damaged')
          return Buffer.from(sealed)
        },
      },
      readAgain: async () => {
        if (clock.isOffline) return false
        await read()
        return true
      },
      deletions: createDeletionNotes({ meta, masterKey: async () => Buffer.alloc(32) }),
      requestAs: () => async (_path, call) => {
        if (clock.isOffline) return { status: 0, outcome: 'notSent', data: null }
        if (clock.refuses) return { status: 403, outcome: 'refused', data: null }
        feed.push(call?.body as never)
        return { status: 200, outcome: 'done', data: {} }
      },
      sealToLine: (_lineId, payload) => JSON.stringify(payload),
      epochGuard: () => () => true,
      newId: () => `${name}${(ids += 1)}`,
      now: () => clock.now,
      info: (event) => void logged.push(event),
      warn: (event) => void logged.push(event),
    })
    const process = createCardProcessors({
      cards,
      open: (_line, sealed) => JSON.parse(sealed.ciphertext_b64),
      warn: () => {},
    })
    /** Newest first, as the feed comes, and all of it each time. */
    async function read() {
      for (const [at, { type, ciphertext_b64 }] of [...feed.entries()].toReversed()) {
        const item = envelopeFromApi(
          { envelope_id: `${at}`, ciphertext_b64, created_at: new Date(500).toISOString() },
          'l1',
          0,
        )
        const run = type === 'contact_card' ? process.contact_card : process.contact_delete
        if (item) await run(item, { practiceId: 'p', announce: false, isCurrent: () => true })
      }
    }
    const damage = () => getDb().exec('UPDATE contacts SET display_name_enc = zeroblob(9)')
    return { ...cards, read, logged, damage }
  }
  return { feed, clock, computer }
}

const target = { lineId: 'l1', token: 't' }

test('the computers of a line agree on each card, in whatever order updates arrive', async () => {
  const { feed, clock, computer } = line()
  const [one, two] = [computer('a'), computer('b')]
  const social = { site: 'x' }
  feed.push({ type: 'contact_card', ciphertext_b64: JSON.stringify({ phone_norm: ANA, email: 'a@x.org', social }) })
  await one.read()
  const made = await one.create('p', { phoneNorm: ANA, displayName: 'Ana', label: '' }, target)
  expect(made).toMatchObject({ id: 'a1', email: 'a@x.org', display_name: 'Ana' })
  clock.now += 1000
  await one.update('p', made.id, { notes: 'call late' }, target)
  await one.update('p', made.id, {}, target)
  await expect.poll(() => feed).toHaveLength(3)
  await two.read()
  const seen = await two.getByPhone('p', ANA)
  expect(seen).toMatchObject({ display_name: 'Ana', notes: 'call late', email: 'a@x.org', social: '{"site":"x"}' })
  expect(await two.batchLookupNames('p', [ANA, '5125550143'])).toEqual(new Map([[ANA, 'Ana']]))

  clock.now += 1000
  await two.remove('p', seen?.id ?? '', target)
  await expect.poll(() => feed).toHaveLength(4)
  for (const each of [one, two, computer('c')]) {
    await each.read()
    await each.read()
    expect(await each.listAll('p')).toEqual([])
  }
  clock.now += 1000
  await one.create('p', { phoneNorm: ANA, displayName: 'Ana again' }, target)
  await expect.poll(() => feed).toHaveLength(5)
  for (const each of [one, two]) {
    await each.read()
    expect(await each.listAll('p')).toMatchObject([{ display_name: 'Ana again', email: '' }])
  }
})

test('a card with a damaged name gets it back from the feed, and nobody loses it by a change made meanwhile', async () => {
  const { feed, clock, computer } = line()
  const [one, two] = [computer('a'), computer('b')]
  const { id } = await one.create('p', { phoneNorm: ANA, displayName: 'Ana' }, target)
  await expect.poll(() => feed).toHaveLength(1)
  one.damage()
  clock.isOffline = true
  await expect(one.update('p', id, { notes: 'call late' }, target)).rejects.toThrow('CONTACT_DAMAGED')
  clock.isOffline = false
  await one.update('p', id, { notes: 'call late' }, target)
  await expect.poll(() => feed).toHaveLength(2)
  await two.read()
  for (const each of [one, two])
    expect(await each.getByPhone('p', ANA)).toMatchObject({ display_name: 'Ana', notes: 'call late' })
})

test('a refused push is logged, and the card is kept; one without a connection is repeated', async () => {
  const { feed, clock, computer } = line()
  const one = computer('a')
  clock.refuses = true
  await one.create('p', { phoneNorm: ANA, displayName: 'Ana' }, target)
  await expect.poll(() => one.logged).toEqual(['contacts_push_failed'])
  expect(await one.pushAll('p', target)).toBe(0)
  expect(await one.listAll('p')).toHaveLength(1)

  Object.assign(clock, { refuses: false, isOffline: true })
  await one.create('p', { phoneNorm: ANA, displayName: 'Ana Ruiz' }, target)
  await expect.poll(() => one.logged.at(-1)).toBe('contacts_push_failed')
  clock.isOffline = false
  await expect.poll(() => feed).toHaveLength(1)
})
