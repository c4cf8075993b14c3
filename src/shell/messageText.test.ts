/*
 * Sends values through pack, JSON text and unpack, and checks that they come back equal and
 * whether they were marked. Files go from one packer to a second one, since pieces gather inside
 * the packer that receives them. The last test cuts a long string without any packer.
 */
import { randomBytes } from 'node:crypto'

import { expect, test } from 'vitest'

import { createPacker, piecesOf, type Base64 } from './messageText.ts'

const base64: Base64 = {
  encode: (bytes) => Buffer.from(bytes).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
}
const { pack, unpack } = createPacker(base64)

test.each([
  { why: 'plain records travel unmarked', value: { a: [1, null, true, 'ü'], b: { c: '' } }, marked: false },
  { why: 'bytes stay bytes, also deep inside', value: [{ photo: new Uint8Array([0, 255, 7]) }], marked: true },
  { why: 'a missing value in a list is not null', value: ['answer', undefined, null], marked: true },
  { why: 'numbers that JSON turns to null', value: { a: NaN, b: -Infinity }, marked: true },
  { why: 'a record that looks like a mark', value: { $: 'bytes', is: 'AAAA' }, marked: true },
  { why: 'such a record around bytes', value: { $: 'x', is: new Uint8Array([1]) }, marked: true },
])('$why', ({ value, marked }) => {
  const packed = pack(value)
  expect(packed.marked).toBe(marked)
  expect(unpack(JSON.parse(JSON.stringify(packed)))).toEqual(value)
})

test('packing leaves the sender’s own value alone, and refuses what would arrive empty', () => {
  const bytes = new Uint8Array([1])
  const value = { list: [bytes] }
  pack(value)
  expect(value.list[0]).toBe(bytes)
  expect(() => pack([new Map()])).toThrow('A Map can’t cross the bridge')
})

test('files arrive whole and apart, though their pieces mix', async () => {
  const [sender, receiver] = [createPacker(base64), createPacker(base64)]
  // A piece holds 49,152 bytes, so these files leave in three pieces, four and none; the empty one
  // must still arrive as a blob.
  const contents = [100_000, 150_001, 0].map((length) => randomBytes(length))
  const files = contents.map((bytes) => new Blob([bytes], { type: 'image/png' }))
  const packed = sender.pack({ files })
  await Promise.all(packed.files.map((file) => sender.sendFile(file, receiver.takePiece)))
  const arrived = receiver.unpack(JSON.parse(JSON.stringify(packed))) as { files: Blob[] }
  expect(arrived.files.map(({ type }) => type)).toEqual(['image/png', 'image/png', 'image/png'])
  expect(await Promise.all(arrived.files.map(async (file) => Buffer.from(await file.arrayBuffer())))).toEqual(contents)
})

test('a long string is never split inside a character', () => {
  // The 'x' puts the first half of each surrogate pair at an odd index, so a cut at 65,536 would
  // split one; the first piece ends at 65,535 and leaves 14,466 units to the second.
  const text = 'x' + '😀'.repeat(40_000)
  const pieces = piecesOf(text)
  expect(pieces.length).toBe(2)
  // Half a pair would turn into a replacement character in UTF-8 and no longer match.
  expect(pieces.every((piece) => Buffer.from(piece).toString() === piece)).toBe(true)
  expect(pieces.join('')).toBe(text)
})
