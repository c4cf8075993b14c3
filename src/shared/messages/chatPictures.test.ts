/*
 * Runs checkChatImageFile over a table of small file descriptions and compares each result with
 * the expected failure kind, or null for an accepted file.
 */
import { expect, test } from 'vitest'

import { CHAT_AVATAR_MAX_BYTES, checkChatImageFile } from './chatPictures.ts'

const MAX = CHAT_AVATAR_MAX_BYTES

// The HEIC row is also one byte too large and still gives 'heic', since that check comes before
// type and size. With an empty type, only the name's ending can reveal HEIC, in either case.
test.each([
  { why: 'the largest photo', kind: 'avatar', file: { type: 'image/webp', size: MAX }, gives: null },
  { why: 'one byte more', kind: 'logo', file: { type: 'image/png', size: MAX + 1 }, gives: 'too_large' },
  { why: 'a drawing as a logo', kind: 'logo', file: { type: 'image/svg+xml', size: 1 }, gives: null },
  { why: 'a drawing as a photo', kind: 'avatar', file: { type: 'image/svg+xml', size: 1 }, gives: 'wrong_type' },
  { why: 'an iPhone’s photo', kind: 'avatar', file: { type: 'image/HEIC', size: MAX + 1 }, gives: 'heic' },
  { why: 'one without a type', kind: 'logo', file: { type: '', name: 'me.HEIF', size: 1 }, gives: 'heic' },
  { why: 'no type at all', kind: 'logo', file: { type: '', name: 'me', size: 1 }, gives: 'wrong_type' },
] as const)('checkChatImageFile: $why', ({ kind, file, gives }) => expect(checkChatImageFile(kind, file)).toBe(gives))
