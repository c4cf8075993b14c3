import { expect, test } from 'vitest'

import { asksForCall } from './promisedCall.ts'

test.each([
  ['Could you call me tomorrow morning?', true],
  ['Please call.', true],
  ['I can’t talk now, please call me at 3', true],
  ['Hi Dana, call me', true],
  ['Do you have time for a call?', true],
  ['Can we talk before my session?', true],
  ['I’d like to speak to Dana', true],
  ['Please don’t call me at work', false],
  ['No need to call me back', false],
  ['Can I call you at 3?', false],
  ['Did you just try to call me?', false],
  ['My insurance said they’ll call me', false],
  ['Can I come at 8:30? I have a call at 8', false],
  ['I need to talk to my boss first', false],
  ['Can we talk about it on Thursday?', false],
  ['Can we talk about my mom in my next session?', false],
])('whether “%s” asks for a call: %s', (body, asks) => expect(asksForCall(body)).toBe(asks))
