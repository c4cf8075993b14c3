/*
 * Builds the contact services of the main process and connects them to what sets them off: line
 * syncs, signals, opened keys and the end of a session. Importing it is enough to register all of
 * that. Cards flow in through the feed processors and out through `sendCards`, while practice
 * contacts are synced by `people` and completed by `reconcile`. Lookups and events draw on the
 * same instances, so they see the same state. Several parts refer to each other, which is why some
 * are passed as functions that run only later.
 */
import { randomUUID } from 'node:crypto'

import { bodyOrThrow, byStatus } from '#main/core/api/bodyOrThrow.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { getDb, meta } from '#main/core/database/db.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { contactEvents, contactNameFor } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptField, encryptField } from '#main/core/secrets/fieldEncryption.ts'
import { currentPracticeId, currentSub } from '#main/core/session/currentSession.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { untilDone } from '#main/core/session/untilDone.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { CONTACT_LINES_META_KEY } from '#main/core/wipeClasses.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { onKeysOpened } from '#main/keys/keysOpened.ts'
import { practiceKeys } from '#main/keys/keysService.ts'
import { currentLineIds } from '#main/lines/currentLineIds.ts'
import { processFeedItems } from '#main/lines/feed/feedProcessors.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { createFeedStore } from '#main/lines/feed/feedStore.ts'
import { openSealedForLine, sealToLine } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { notifyRenderer, notifyStored } from '#main/lines/signal/screenEvents.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { myLines } from '#shared/lines/lines.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'
import { listOf, recordOf } from '#shared/values/read.ts'

import { createCardProcessors } from './cardProcessors.ts'
import { createCardRepair } from './cardRepair.ts'
import { createCards } from './cardsCore.ts'
import { createCardsStore } from './cardsStore.ts'
import { createContactEvents } from './contactEventsCore.ts'
import { createContactLookups } from './contactLookupsCore.ts'
import { createPeopleApi } from './peopleApiCore.ts'
import { deletionNotes, people } from './peopleService.ts'
import { createReconcileContacts } from './reconcileContactsCore.ts'

const KEY_CHECK_MS = 120_000

/**
 * A function, so that the services ask at each call instead of keeping the value from when they
 * were built.
 */
const practiceScope = () => kivoConfig.practiceScope
const now = () => runtime().now()

const feedStore = createFeedStore(getDb)

/** The cards that the computers of a line share. */
export const contactsService = createCards({
  store: createCardsStore(getDb),
  fields: { encryptField, decryptField },
  deletions: deletionNotes,
  request: signedInRequest,
  lineIds: () => myLines(linesService.list()).map(({ id }) => id),
  // A line counts as read once the feed has a position for it and is no longer fetching its
  // history. A position alone isn't enough, as older cards may still be on their way.
  hasRead: (lineId) => feedStore.cursor(lineId) !== undefined && !feedStore.fetchesHistory(lineId),
  linesBefore: {
    // The ids are stored as one text with spaces between them, 'a b' for two lines, so an id must
    // not contain a space. Null means that nothing has been stored for the practice yet.
    get: (practiceId) => meta.get(CONTACT_LINES_META_KEY + practiceId)?.split(' ') ?? null,
    set: (practiceId, lineIds) => meta.set(CONTACT_LINES_META_KEY + practiceId, lineIds.join(' ')),
  },
  // `startSendingCards` is a constant declared further down, so naming it here without the arrow
  // would throw while the module loads. The same goes for `readCardsAgain` below.
  startSending: () => startSendingCards(),
  sealToLine,
  readAgain: () => readCardsAgain(),
  epochGuard: sessionEpoch.guard,
  newId: randomUUID,
  now,
  info: logger.info,
  warn: logger.warn,
})
onDecryptedViewsReset(contactsService.clear)

/** One run at a time, or each would send all. */
const sendCards = oneMoreRun(async () => {
  // Without a practice there is nothing to send, so the run reports that it is done.
  const practiceId = await currentPracticeId()
  return !practiceId || contactsService.sendChanges(practiceId)
})
/**
 * Here, after a line sync and when a session ends, the same `sendCards` is used. Wrapping the work
 * anew for one of them would let two runs overlap.
 */
const startSendingCards = untilDone('contacts_push_failed', sendCards)
onLineSync('last', 'contacts_push_failed', sendCards)
// Keys are looked for before a new line is read for the first time.
onLineSync('before', 'contacts_push_failed', async () => {
  const practiceId = await currentPracticeId()
  if (practiceId) contactsService.noteNewLines(practiceId)
})
onSessionEnd('leaving', 'contact cards', sendCards)

const cardProcessors = createCardProcessors({
  cards: contactsService,
  open: openSealedForLine,
  changed: () => notifyStored({ type: 'people' }),
  warn: logger.warn,
})
/**
 * Shares its processors with the feed, so a card that is read again is handled just like one that
 * arrives.
 */
const readCardsAgain = createCardRepair({
  request: signedInRequest,
  practiceId: currentPracticeId,
  lineIds: currentLineIds,
  processors: cardProcessors,
  epochGuard: sessionEpoch.guard,
  now,
})

export const contactLookups = createContactLookups({ practiceScope, people, cards: contactsService })

export const peopleApi = createPeopleApi({
  practiceScope,
  people,
  // The state is read whenever it is asked for, since the key may open long after this module has
  // loaded.
  keyState: () => practiceKeys.status().state,
  askForKey: practiceKeys.sync,
  mySub: currentSub,
  // The payments module is loaded by the first edit that needs it, not along with this one. Later
  // edits get the same loaded module.
  afterEdit: async (before, after) =>
    (await import('./payments/contactPaymentsService.ts')).contactPayments.afterEdit(before, after),
  now,
})

async function chatVisitors(): Promise<unknown[]> {
  const answer = await signedInRequest('/practice/chat-contacts')
  return listOf(recordOf(bodyOrThrow('chat_contacts_failed', answer, byStatus)).data)
}

const reconcile = createReconcileContacts({
  // Both conditions are checked when asked, so the same `reconcile` can be called before the key
  // is there and again once it is.
  isOpen: () => practiceScope() && practiceKeys.ready(),
  people,
  lineIds: currentLineIds,
  appointments: linesService.getSchedulingAppointments,
  chatVisitors,
  now,
  warn: logger.warn,
})

/** For visitors of the website, who become contacts only here. */
export const startReconciling = untilDone('contacts_reconcile_failed', reconcile)

// Code that knows only `lateBound.ts` reaches the lookups and events through these bindings,
// without importing this module.
contactNameFor.bind(contactLookups.nameFor)
const events = createContactEvents({ practiceScope, people, warn: logger.warn })
contactEvents.bind(() => events)

/**
 * No signal says that a colleague's computer waits for the practice key, or that it was handed to this one, and lines
 * aren't polled while the socket is up. While nobody is signed in, a check sends nothing.
 */
let keyChecks: NodeJS.Timeout | undefined
/**
 * Nobody awaits a timer's callback, so a failed check has to end in the log here.
 */
const checkKey = () => void attempt(practiceKeys.sync, warnOf(logger.warn, 'practice_key_sync_failed'))

onSignal('people', { run: async () => (await people.sync()).isDone, event: () => ({ type: 'people' }) })
// A new key may open contacts that were skipped, and those that are here can be shown from now on.
onKeysOpened('practice', 'contacts_reconcile_failed', () => {
  // The screen is told first, so that contacts which can now be read don't wait for the
  // reconciling.
  notifyRenderer({ type: 'people' })
  return reconcile()
})
onLineSync('beside', 'practice_key_sync_failed', async () => {
  // Only the first line sync starts the timer, as later ones find it set. `unref` keeps it from
  // holding the process open.
  keyChecks ??= setInterval(checkKey, KEY_CHECK_MS).unref()
  // Has to come before `reconcile`, which is open only once the practice key is ready: a key that
  // arrives here is used in the same run.
  await practiceKeys.sync()
  return reconcile()
})
// Comes last, when the services that the processors call exist.
processFeedItems(cardProcessors)
