/*
 * Checks which word and which missing item sendingOf gives for a message, from its own settings
 * and the facts about sending. Rows that leave out the facts show that unknown facts don't count
 * against a message. Something can be missing while the word is still “On”, as when email is
 * paused but texts can go out.
 */
import { expect, test } from 'vitest'

import { sendingOf } from './sending.ts'

/**
 * Used in two rows: a message that is off stays “Off” despite it, while one that is on becomes
 * “Not working”.
 */
const BROKEN = { text: 'Its packet was deleted', detail: '' }
/**
 * The email flag comes first and the text flag second.
 */
const message = (email: boolean, sms: boolean) => ({ on: true, channels: { email, sms } })

test.each([
  { why: 'it is off', given: { ...message(true, false), on: false, broken: BROKEN }, word: 'Off' },
  { why: 'nobody can tell what is missing', given: message(true, true), word: 'On' },
  {
    why: 'its only channel is paused',
    given: message(true, false),
    facts: { emailPaused: true, canText: true },
    word: 'Not working',
    missing: 'Email is paused',
  },
  {
    why: 'it waits for email to be set up',
    given: { ...message(true, false), key: 'client_journey' as const },
    facts: { needEmailSetup: ['client_journey' as const] },
    word: 'Not working',
    missing: 'Needs email set up',
  },
  {
    why: 'the other channel still works',
    given: message(true, true),
    facts: { emailPaused: true, canText: true },
    word: 'On',
    missing: 'Email is paused',
  },
  {
    why: 'no line can text',
    given: message(false, true),
    facts: { canText: false },
    word: 'Not working',
    missing: 'Texting isn’t on yet',
  },
  {
    why: 'the line of some visits can’t text yet',
    given: { ...message(false, true), key: 'appointment_emails' as const },
    facts: { canText: true, silentCalendars: ['Main line'] },
    word: 'On',
    missing: 'Not every line can text yet',
  },
  { why: 'nothing is picked', given: message(false, false), word: 'Not working', missing: 'Nothing picked' },
  { why: 'it also tags', given: { ...message(false, false), doesMore: true }, word: 'On' },
  {
    why: 'its link leads nowhere',
    given: { ...message(true, true), broken: BROKEN },
    word: 'Not working',
    missing: BROKEN.text,
  },
])('a message is called "$word" when $why', ({ given, facts = {}, word, missing }) => {
  const sending = sendingOf(given, facts)
  // A row without a missing text expects undefined, so it also proves that nothing is reported.
  expect([sending.word, sending.missing?.text]).toEqual([word, missing])
})
