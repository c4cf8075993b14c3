/*
 * Feeds `fromB64Loose` groups of texts, where every text of a group must give the same result.
 */
import { expect, test } from 'vitest'

import { fromB64Loose } from './base64.ts'

// `AAAAA` is impossible because 5 % 4 = 1 leaves a single letter of 6 bits, too few for a byte.
test.each([
  { why: 'either alphabet, padded or not', texts: ['+/8=', '-_8'], gives: Buffer.from('fbff', 'hex') },
  { why: 'letters that the decoder would cut to ASCII', texts: ['ŁAAA', 'AAAŁ', 'AAÁA'], gives: null },
  { why: 'other characters and impossible lengths', texts: ['AA?A', 'AA A', 'AAAAA', ''], gives: null },
])('fromB64Loose: $why', ({ texts, gives }) => expect(texts.map(fromB64Loose)).toEqual(texts.map(() => gives)))
