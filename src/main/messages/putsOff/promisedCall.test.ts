/*
 * Checks which sentences from a client count as asking for a call, by way of callPromisedIn. Each
 * sentence plays the only thing the client has said, stored as plain bytes that the open function
 * just turns back into text. A result other than null means that the request was recognised.
 */
import { expect, test } from 'vitest'

import { callPromisedIn } from './promisedCall.ts'

// Many of the false rows hold a call word that must be cut out first: "Please don’t call me at
// work" shrinks to "Please do me at work", which no longer asks for anything.
test.each([
  ['Could you call me tomorrow morning?', true],
  ['Please call.', true],
  ['I can’t talk now, please call me at 3', true],
  ['Hi Dana, call me', true],
  ['Do you have time for a call?', true],
  ['Can we talk before my session?', true],
  ['I’d like to speak to Dana', true],
  ['Are you free to talk?', true],
  ['Can I have a call back?', true],
  ['Hi, I’d like to schedule a free 15-minute call', true],
  ['Are you able to call me tomorrow?', true],
  ['Thanks for taking the time to talk today!', false],
  ['I’ll give you a call later', false],
  ['Can we do 3 instead? I need to move it, I have a work call at 2', false],
  ['Can you call in my refill?', false],
  ['I’d like to talk about my dad next week', false],
  ['Please don’t call me at work', false],
  ['No need to call me back', false],
  ['Can I call you at 3?', false],
  ['Did you just try to call me?', false],
  ['My insurance said they’ll call me', false],
  ['Can I come at 8:30? I have a call at 8', false],
  ['I need to talk to my boss first', false],
  ['Can we talk about it on Thursday?', false],
  ['Can we talk about my mom in my next session?', false],
])('whether “%s” asks for a call: %s', async (body, asks) => {
  const said = [{ body_enc: Buffer.from(body) }]
  // Both answers speak only of a time, which callPromisedIn requires before it reads the client's
  // words at all. "Ana" gets through as a name.
  for (const answer of ['Yes, 8:30.', 'Hi Ana, sure, what time?'])
    expect(
      (await callPromisedIn(
        answer,
        () => said,
        async (sealed) => sealed.toString(),
      )) !== null,
    ).toBe(asks)
})
