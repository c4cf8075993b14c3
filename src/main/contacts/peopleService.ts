/*
 * Connects the contacts store to the local database, the practice keys and the signed-in requests,
 * and offers it as one lasting `people` object. Its methods ask `current()` for the store, which
 * is kept while its session lasts and is otherwise retired and replaced at the next call.
 * Requests, storage and screen notices of a store all depend on the same `isCurrent`, so a retired
 * one falls silent together.
 */
import { keepTrying } from '#main/core/async/keepTrying.ts'
import { oneRun } from '#main/core/async/oneRun.ts'
import { getDb, meta } from '#main/core/database/db.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptField, encryptField, ensureDbMasterKey } from '#main/core/secrets/fieldEncryption.ts'
import { currentPracticeId } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest, type ApiRequest } from '#main/core/signedInRequest.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { practiceKeys } from '#main/keys/keysService.ts'
import { notifyRenderer } from '#main/lines/signal/screenEvents.ts'

import { createDeletionNotes } from './deletionNotes.ts'
import { createMoveFaxes } from './moveFaxes.ts'
import { createPeopleStore, type PeopleStore } from './peopleCore.ts'
import { createPeopleRowsStore } from './peopleRowsStore.ts'
import { createPeopleStorage } from './peopleStorage.ts'

/**
 * Created once, outside `makeStore`, so successive stores share it.
 */
export const deletionNotes = createDeletionNotes({ meta, masterKey: ensureDbMasterKey })

/** A store for the current keys and person. Once either changes, its pending work writes nothing. */
function makeStore() {
  const sameSession = sessionEpoch.guard()
  let retired = false
  const isCurrent = () => !retired && sameSession()

  const request: ApiRequest = async (path, call) => {
    // Checked before sending and again after the answer: a reply that arrives once the session has
    // changed is dropped, and the caller gets a 401 refusal in its place.
    const answer = isCurrent() ? await signedInRequest(path, call) : null
    return answer && isCurrent() ? answer : { status: 401, outcome: 'refused', data: null }
  }
  /** No contact can be shown until the practice key has arrived from a colleague's computer. */
  const bringKey = oneRun(() => keepTrying(async () => (await practiceKeys.sync()).state !== 'waiting', isCurrent))

  const store = createPeopleStore({
    request,
    keys: { ...practiceKeys, ready: () => isCurrent() && practiceKeys.ready() },
    needsKey: () => void bringKey(),
    storage: createPeopleStorage({
      rows: createPeopleRowsStore(getDb),
      meta,
      fields: { encryptField, decryptField },
      deletions: deletionNotes,
      practiceId: currentPracticeId,
      isCurrent,
      warn: logger.warn,
    }),
    moveFaxes: createMoveFaxes(request),
    now: () => runtime().now(),
    info: logger.info,
    changed: () => {
      if (isCurrent()) notifyRenderer({ type: 'people' })
    },
  })
  return {
    store,
    isCurrent,
    // The flag is set before the reset, so work that is still under way already counts as outdated
    // when the store is emptied. It is never cleared: a retired store can't come back.
    retire: () => {
      retired = true
      store.reset()
    },
  }
}

let held: ReturnType<typeof makeStore> | null = null

/**
 * The change of session is noticed here, at the next call, and not when it happens. On the first
 * call there is nothing to retire.
 */
function current(): PeopleStore {
  if (!held?.isCurrent()) {
    held?.retire()
    held = makeStore()
  }
  return held.store
}

/** The contacts of the signed-in practice, whichever it is. */
export const people: PeopleStore = {
  // The store is looked up at each call, so importers can hold on to `people` across a change of
  // practice.
  sync: () => current().sync(),
  list: () => current().list(),
  changes: (cursor) => current().changes(cursor),
  get: (personId) => current().get(personId),
  find: (personId) => current().find(personId),
  findByPhone: (...given) => current().findByPhone(...given),
  findByVisit: (visitId) => current().findByVisit(visitId),
  findAllByPhone: (phone) => current().findAllByPhone(phone),
  findAllByEmail: (email) => current().findAllByEmail(email),
  pastOwners: () => current().pastOwners(),
  clients: () => current().clients(),
  findByEmail: (email) => current().findByEmail(email),
  isComplete: () => current().isComplete(),
  create: (...given) => current().create(...given),
  update: (...given) => current().update(...given),
  remove: (...given) => current().remove(...given),
  merge: (...given) => current().merge(...given),
  applyEvent: (...given) => current().applyEvent(...given),
  applyConsent: (...given) => current().applyConsent(...given),
  // Doesn't go through `current()`, which could build a new store just to empty it. The next call
  // to another method builds one.
  reset: () => {
    held?.retire()
    held = null
  },
}

onDecryptedViewsReset(() => people.reset())
