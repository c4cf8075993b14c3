import type { Database } from 'better-sqlite3'

import type { IsBlocked } from '#main/calls/blocked/blockedNumbersCore.ts'
import { createCallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import type { ClientAt } from '#main/contacts/contactLookupsCore.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { knownSince } from '#main/lines/feed/settledStore.ts'

import { createFollowUps } from './followUpsCore.ts'
import { createLaterCallsStore } from './laterCallsStore.ts'
import { createStandings } from './standingsCore.ts'

const strangers: ClientAt = (phone) => ({ id: null, phones: [phone], isShared: false })

/** Who waits, by the calls in a test's database. Without `clientAt`, nobody has two numbers or shares one. */
export function createTestStandings(
  getDb: () => Database,
  now: () => number,
  clientAt = strangers,
  isBlocked: IsBlocked = () => false,
) {
  const lines = createLinesStore(getDb)
  const followUps = createFollowUps({
    laterCalls: createLaterCallsStore(getDb),
    clients: async () => clientAt,
    colleagues: async () => (lineId) => {
      const people = lines.members(lineId).map(({ user_id }) => user_id)
      return people.length > 0 ? people.filter((one) => one !== 'dana') : null
    },
  })
  const standings = createStandings({
    followUps,
    callbacks: createCallbacksStore(getDb),
    knownBlocked: () => isBlocked,
    knownSince: (lineId) => knownSince(getDb(), lineId),
    now,
    warn: () => {},
  })
  return { followUps, standings }
}
