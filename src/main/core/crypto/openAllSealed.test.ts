/*
 * Reads 300 payloads in order through `openAllSealed`, a few of them sealed to a second key and
 * one damaged. `alone` notes what the caller had to open, and the run is repeated until the
 * threads have taken a share.
 */
import { expect, test } from 'vitest'

import { generateLineKeypair, openSealedPayload, sealPayload } from './lineSealedBox.ts'
import { openAllSealed } from './openAllSealed.ts'

test('many payloads are read as they were sealed, whoever opens them', async () => {
  const [pair, former] = [generateLineKeypair(), generateLineKeypair()]
  // Indexes 7, 57, 107, 157, 207 and 257 go to the former key, which the threads aren't given.
  const pairFor = (index: number) => (index % 50 === 7 ? former : pair)
  const items = Array.from({ length: 300 }, (_, index) => ({
    index,
    ...sealPayload({ index, name: 'Zoë 🌱' }, pairFor(index).publicKey),
  }))
  // Too short for a sealed box, so `openAlone` throws, and only this read may fail.
  items[290] = { index: 290, ciphertext_b64: 'damaged' }

  const alone = new Set<number>()
  const found: unknown[] = []
  // A thread that has yet to start leaves everything to the caller.
  do {
    // Each round starts afresh, or the sizes and results of two rounds would mix.
    alone.clear()
    found.length = 0
    const read = openAllSealed(items, pair, (item) => {
      alone.add(item.index)
      return openSealedPayload(item, pairFor(item.index))
    })
    for (const item of items) found.push(await read(item).catch(String))
  } while (alone.size === items.length)

  expect(found).toEqual(
    items.map(({ index }) => (index === 290 ? 'Error: sealed_open_failed' : { index, name: 'Zoë 🌱' })),
  )
  // 257 % 50 = 7, so it needs the former key and falls to the caller even if a thread got to it
  // first.
  expect(alone, 'what its key doesn’t open').toContain(257)
})
