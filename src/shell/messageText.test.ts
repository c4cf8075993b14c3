import { expect, test } from 'vitest'

import { createPacker, piecesOf } from './messageText.ts'

const { pack, unpack } = createPacker({
  encode: (bytes) => Buffer.from(bytes).toString('base64'),
  decode: (text) => new Uint8Array(Buffer.from(text, 'base64')),
})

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

test('a long string is never split inside a character', () => {
  const text = 'x' + '😀'.repeat(40_000)
  const pieces = piecesOf(text)
  expect(pieces.length).toBe(2)
  expect(pieces.every((piece) => Buffer.from(piece).toString() === piece)).toBe(true)
  expect(pieces.join('')).toBe(text)
})
