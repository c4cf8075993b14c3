/*
 * Checks which thrown messages `errText` passes on to the reader and which it replaces with the
 * caller's sentence.
 */
import { expect, test } from 'vitest'

import { errText } from './errText.ts'

/**
 * Passed as the fallback in each case, so a row that reads `OURS` is one whose own text was
 * withheld.
 */
const OURS = 'The line couldn’t be saved. Try again.'

// The second row loses two prefixes in turn: the bridge's, leaving "LAST_OWNER: The practice needs
// an owner.", then the code. "Failed to fetch" has a capital and spaces but no closing
// punctuation, so it doesn't count as a sentence.
test.each([
  {
    why: 'a sentence from the main process',
    error: new Error('That code has expired.'),
    reads: 'That code has expired.',
  },
  {
    why: 'the bridge’s prefix and a code are cut',
    error: new Error("Error invoking remote method 'x:y': Error: LAST_OWNER: The practice needs an owner."),
    reads: 'The practice needs an owner.',
  },
  {
    why: 'a sentence that ends with the field at fault',
    error: new Error('That isn’t a website. (allowed_domains.3)'),
    reads: 'That isn’t a website. (allowed_domains.3)',
  },
  {
    why: 'the service’s own words',
    error: new Error('kivo_api_error|save|409|TAKEN|That name is taken'),
    reads: 'That name is taken',
  },
  { why: 'a refusal without words', error: new Error('kivo_api_error|save|500||'), reads: OURS },
  { why: 'a code', error: new Error('line_remove_member_failed:403'), reads: OURS },
  { why: 'the network’s wording', error: new TypeError('Failed to fetch'), reads: OURS },
  { why: 'nothing', error: undefined, reads: OURS },
])('errText: $why', ({ error, reads }) => expect(errText(error, OURS)).toBe(reads))
