/*
 * Wires follow-ups and standings to the stores of one database, so that a test can write calls
 * there and then ask who still waits. Standings read through the same follow-ups object that is
 * handed back beside them, while contacts, blocked numbers and the clock come in as plain
 * functions.
 */
import type { Database } from 'better-sqlite3'

import type { IsBlocked } from '#main/calls/blocked/blockedNumbersCore.ts'
import { createCallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import type { ClientAt } from '#main/contacts/contactLookupsCore.ts'
import { knownSince } from '#main/lines/feed/settledStore.ts'

import { createFollowUps } from './followUpsCore.ts'
import { createLaterCallsStore } from './laterCallsStore.ts'
import { createRepliesStore } from './repliesStore.ts'
import { createStandings } from './standingsCore.ts'

const strangers: ClientAt = () => ({ id: null, isShared: false })

/** Who waits, by the calls and texts in a test's database. Without `clientAt`, nobody is a contact. */
export function createTestStandings(
  getDb: () => Database,
  now: () => number,
  clientAt = strangers,
  isBlocked: IsBlocked = () => false,
) {
  // The lookup is a plain function, but follow-ups ask for it through a promise.
  const followUps = createFollowUps({ laterCalls: createLaterCallsStore(getDb), clients: async () => clientAt })
  const standings = createStandings({
    followUps,
    replies: createRepliesStore(getDb),
    callbacks: createCallbacksStore(getDb),
    knownBlocked: () => isBlocked,
    // The database is fetched at each lookup, not once here.
    knownSince: (lineId) => knownSince(getDb(), lineId),
    now,
    warn: () => {},
  })
  return { followUps, standings }
}
