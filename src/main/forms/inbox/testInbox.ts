/*
 * Builds a forms inbox for tests, with real encryption and a test database, while the service is
 * played in memory. `arrive` seals a submission and puts it in front of `world.envelopes`; the
 * inbox fetches it through `serve`, opens it with the same key pair and stores it. The members of
 * `world` are read at the time of a call, so a test can move the clock, take the key away or
 * change the owner between two steps. What the inbox asked for and acknowledged is collected there
 * for assertions.
 */
import { randomBytes } from 'node:crypto'

import type { ApiResponse } from '#main/core/api/makeClient.ts'
import { gives, refuses } from '#main/core/api/testRequest.ts'
import { generateLineKeypair, openSealedMessage, sealMessage } from '#main/core/crypto/lineSealedBox.ts'
import { openAllSealed } from '#main/core/crypto/openAllSealed.ts'
import { readJson } from '#main/core/crypto/secretBytes.ts'
import { createMetaStore } from '#main/core/database/metaStore.ts'
import { createTestDatabase } from '#main/core/database/testDatabase.ts'
import { createFieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { createSignedInRequest } from '#main/core/signedInRequest.ts'
import { recordOf } from '#shared/values/read.ts'

import { createFormsInbox } from './formsInboxCore.ts'
import type { InboxDeps } from './inboxContext.ts'
import { createInboxSyncStore } from './inboxSyncStore.ts'
import { createSubmissionsStore } from './submissionsStore.ts'

const silent = () => {}

/** An inbox with real keys and a real database, over a service that the test plays. */
export function createTestInbox(database = createTestDatabase(), given: Partial<InboxDeps> = {}) {
  const pair = generateLineKeypair()
  const masterKey = randomBytes(32).toString('base64')
  const world = {
    now: Date.parse('2026-03-04T18:00:00Z'),
    owner: { practiceId: 'willow', sub: 'dana' },
    epoch: 0,
    /** While false, nothing opens. */
    holdsKey: true,
    /** Newest first. */
    envelopes: [] as { envelope_id: string; ciphertext_b64: string; [more: string]: unknown }[],
    requests: [] as string[],
    acknowledged: [] as unknown[],
    /** The submissions that the client journeys heard of. */
    journeysTold: [] as string[],
    /** How many they hear of at a time. */
    journeysAtOnce: Infinity,
    /** Answers in place of the service, unless it gives nothing. */
    intercept: (_path: string): ApiResponse | undefined | Promise<ApiResponse | undefined> => undefined,
  }

  async function serve(path: string, body: unknown): Promise<ApiResponse> {
    // Noted before the interception, so that requests answered by a test are listed as well.
    world.requests.push(path)
    const intercepted = await world.intercept(path)
    if (intercepted) return intercepted
    if (path === '/envelopes/ack') return gives(world.acknowledged.push(recordOf(body).envelope_id))
    if (!path.startsWith('/envelopes/inbox')) return refuses(404)
    // The cursor is the id of the last envelope served, and it must be the last parameter of the
    // path, as the pattern takes everything after it. With 120 envelopes the pages start at 0, 50
    // and 100, and the third says that there are no more since 150 isn't below 120. An unknown
    // cursor starts over, because -1 + 1 is 0.
    const cursor = /cursor=(.*)/.exec(path)?.[1]
    const start = cursor ? world.envelopes.findIndex(({ envelope_id }) => envelope_id === cursor) + 1 : 0
    const items = world.envelopes.slice(start, start + 50)
    return gives({ items, has_more: start + 50 < world.envelopes.length, next_cursor: items.at(-1)?.envelope_id })
  }

  const openBytes = (ciphertext_b64: string) =>
    openSealedMessage({ ciphertext_b64: world.holdsKey ? ciphertext_b64 : '' }, pair)
  // `given` is spread last and replaces whole members: a test that passes `keys` has to bring all
  // of its methods.
  const deps: InboxDeps = {
    available: true,
    owner: async () => world.owner,
    // The guard remembers the epoch at which work began. A test raises `world.epoch` in the middle
    // of it to make the guard turn false.
    epochGuard: () => {
      const { epoch } = world
      return () => epoch === world.epoch
    },
    practiceTimeZone: async () => 'Asia/Tokyo',
    request: createSignedInRequest({ token: async () => 'token', client: (path, call) => serve(path, call?.body) }),
    download: async () => ({ status: 404, bytes: Buffer.alloc(0) }),
    keys: {
      ready: () => true,
      sync: async () => deps.keys.status(),
      status: () => ({ state: 'ready', sub: 'dana', keyVersion: 1, versionsHeld: [1] }),
      sub: () => 'dana',
      openBytes,
      // Takes the key pair at each call, so a change of `holdsKey` shows in the next batch.
      openAll: (envelopes) =>
        openAllSealed(envelopes, world.holdsKey ? pair : undefined, ({ ciphertext_b64 }) =>
          readJson(openBytes(ciphertext_b64)),
        ),
    },
    fields: createFieldEncryption({
      keychain: { getSecret: async () => Buffer.from(masterKey), setSecret: async () => {} },
      practiceWritesAreClosed: () => false,
      info: silent,
    }),
    submissions: createSubmissionsStore(database.getDb),
    syncStore: createInboxSyncStore(database.getDb),
    recipientsOf: async () => new Map(),
    changed: silent,
    // Gives back the ids that weren't told. With `journeysAtOnce` at 2, the ids a, b and c lead to
    // a and b being told and c being returned; with Infinity nothing is left over.
    tellClientJourneys: async (ids) => {
      world.journeysTold.push(...ids.slice(0, world.journeysAtOnce))
      return ids.slice(world.journeysAtOnce)
    },
    meta: createMetaStore(database.getDb),
    now: () => world.now,
    info: silent,
    warn: silent,
    ...given,
  }

  /** A string in place of the answers is sealed as it is. */
  function arrive(
    id: string,
    fields: object | string = {},
    { meta = {}, ...more }: Record<string, unknown> = {},
  ): void {
    // The first envelope is e0 and each further one is dated a millisecond later, which keeps the
    // order by date in line with the list. Ids come from the length, so removing envelopes between
    // arrivals could give one out twice. `more` comes last and can override anything, even the
    // sealed content.
    world.envelopes.unshift({
      envelope_id: `e${world.envelopes.length}`,
      ...sealMessage(typeof fields === 'string' ? fields : JSON.stringify({ fields }), pair.publicKey),
      created_at: new Date(world.now + world.envelopes.length).toISOString(),
      meta: { submission_id: id, form_title: 'Intake', ...recordOf(meta) },
      ...more,
    })
  }

  return { inbox: createFormsInbox(deps), world, arrive, pair, deps, database }
}
