/*
 * Builds the parts that handle text messages, connects them and offers their methods as one
 * service. Texts from the line feed go through textFeed, which stores and announces them, while
 * answers keeps track of which are answered; sending, retrying and scheduling share one set of
 * dependencies. Loading the module also registers the hooks for syncs, signals, blocked numbers
 * and the end of a session. The order of the constants matters, since a part must exist before it
 * is handed to the next.
 */
import { randomUUID } from 'node:crypto'

import { blockedChanged } from '#main/calls/blocked/blockedChanged.ts'
import { blockedNumbersService } from '#main/calls/blocked/blockedService.ts'
import { followUps, repliesStore } from '#main/calls/feed/callFeedService.ts'
import { GROUP_TEXT_MS } from '#main/calls/waiting/repliesStore.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { within } from '#main/core/async/within.ts'
import { getDb } from '#main/core/database/db.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { openPrivately, opensSafely } from '#main/core/desktop/openPrivately.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { contactEvents, getActiveSession } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptField, decryptFieldFor, encryptField, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { currentPracticeId, requireSession } from '#main/core/session/currentSession.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { processFeedRuns } from '#main/lines/feed/feedProcessors.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { lineSyncService, openAll, openedHere, openSealedForLine } from '#main/lines/feed/lineSyncService.ts'
import { getContactName, getLineLabel } from '#main/lines/feed/noticeWords.ts'
import { knownSince } from '#main/lines/feed/settledStore.ts'
import { linesService } from '#main/lines/linesService.ts'
import { notifyStored } from '#main/lines/signal/screenEvents.ts'
import { onSignalOpened } from '#main/lines/signal/signalClient.ts'
import { eventOfLine } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { newTextId } from '#main/lines/textIds.ts'
import { DAY_MS } from '#shared/time/day.ts'

import { createAnswers } from './answersCore.ts'
import { createAnswersStore } from './answersStore.ts'
import { createAttachments } from './attachments.ts'
import { createConversationChanges } from './conversationChangesStore.ts'
import { createRetryTexts } from './retryTextsCore.ts'
import { createScheduledTexts } from './scheduledTextsCore.ts'
import { createSendTexts } from './sendTextsCore.ts'
import { createTextDelivery } from './textDelivery.ts'
import { createTextFeed } from './textFeedCore.ts'
import { createTextFeedStore } from './textFeedStore.ts'
import { createTextFiles } from './textFilesCore.ts'
import { createTextFilesStore } from './textFilesStore.ts'
import { createRefusedInGroup, createSentNotice, createTextNotices, createUnsentNotice } from './textNotices.ts'
import { createThreads } from './threadsCore.ts'
import { createThreadsStore } from './threadsStore.ts'
import { createWrittenElsewhere } from './writtenElsewhere.ts'

const { info, warn, error } = logger
// Own texts sort among the service's rows, so they carry its time.
const { now } = serviceClock
const feedStore = createTextFeedStore(getDb)
const fields = { encryptField, decryptField, encryptFieldFor, decryptFieldFor }
const threadsStore = createThreadsStore(getDb)
const changes = createConversationChanges(getDb)
const filesStore = createTextFilesStore(getDb)
const textFiles = createTextFiles({
  store: filesStore,
  fields,
  request: signedInRequest,
  requireSession,
  epochGuard: sessionEpoch.guard,
  newId: randomUUID,
})
/**
 * If contactEvents gives nothing, the sent text is simply not passed on, and sending goes ahead.
 */
const textSent = (to: string, at: number) => contactEvents.run()?.textSent(to, at)
/**
 * Shared by threads, sending, retrying and scheduling below, so that all of them work with the
 * same store, delivery and session guard.
 */
const deps = {
  store: threadsStore,
  files: filesStore,
  fields,
  request: signedInRequest,
  delivery: createTextDelivery({ store: threadsStore, fields, files: textFiles, request: signedInRequest }),
  requireSession,
  activeSession: getActiveSession.run,
  epochGuard: sessionEpoch.guard,
  // A function, so that the runtime is asked when the value is needed and not while this object is
  // built.
  packaged: () => runtime().packaged,
  now,
  info,
  warn,
}

const tellOfUnsent = createUnsentNotice({ notify, nameOf: getContactName })

/** New texts are shown only once it is looked up who is blocked, and must not wait for a service that is silent. */
const MOST_WAIT_MS = 1000

const answers = createAnswers({
  store: createAnswersStore(getDb),
  replies: repliesStore,
  followUps,
  whoIsBlocked: () => within(MOST_WAIT_MS, blockedNumbersService.whoIsBlocked()),
  // Without a current practice there is nothing to decrypt with, so the text opens as empty words
  // instead of failing.
  open: async (sealed) => {
    const practiceId = await currentPracticeId()
    return practiceId ? (await decryptField(practiceId, sealed)).toString() : ''
  },
  knownSince: (lineId) => knownSince(getDb(), lineId),
  releasedLines: () => linesService.listKnown().flatMap((line) => (line.gone && line.released ? [line.id] : [])),
  now,
})

/**
 * Each line that settle names gets one notice, so an empty result announces nothing. Errors are
 * passed on, so a caller that doesn't wait for the result must catch them itself.
 */
async function settleTexts(lineId = ''): Promise<void> {
  for (const id of await answers.settle(lineId)) notifyStored({ type: 'sms', lineId: id })
}

/**
 * Stands between two parts: it asks answers when something was written, and textFeed reports to
 * its note. The timer below calls its tell.
 */
const writtenElsewhere = createWrittenElsewhere({ writtenAt: answers.writtenAt, textSent })
onSessionEnd('left', 'texts from elsewhere', writtenElsewhere.clear)

/** An answer counts only once it can't be the first copy of a group text any more, so it is looked at again. */
let settlingAgain: NodeJS.Timeout | undefined
onLineSync('after', 'texts_settle_failed', async (lineId) => {
  // Each sync restarts the one timer, so a burst of syncs ends in a single later pass. The syncs
  // may belong to different lines, and that pass therefore names none.
  clearTimeout(settlingAgain)
  // Taken now rather than inside the timer, so that a timer set in one session does nothing in the
  // next.
  const isCurrent = sessionEpoch.guard()
  // Waits one second longer than GROUP_TEXT_MS. With unref the timer doesn't keep the process
  // running.
  settlingAgain = setTimeout(() => {
    if (!isCurrent()) return
    settleTexts().catch(warnOf(warn, 'texts_settle_failed'))
    writtenElsewhere.tell().catch(warnOf(warn, 'texts_contacted_failed'))
  }, GROUP_TEXT_MS + 1000).unref()
  await settleTexts(lineId)
})

// Settling asks who is blocked, so a change there can alter the result for texts that are already
// stored.
blockedChanged.add(() => void settleTexts().catch(warnOf(warn, 'texts_settle_failed')))

const textFeed = createTextFeed({
  isPartOfGroupText: answers.isPartOfGroupText,
  refused: tellOfUnsent,
  refusedInGroup: createRefusedInGroup(tellOfUnsent, warn),
  fetchAgain: lineSyncService.fetchAgain,
  openedHere,
  now,
  store: feedStore,
  openSealedForLine,
  openAll,
  fields,
  written: writtenElsewhere.note,
  events: contactEvents.run,
  notifyStored,
  sentAnyway: createSentNotice({ notify, nameOf: getContactName }, 'had gone out before you cancelled it'),
  announceText: createTextNotices({
    notify,
    nameOf: getContactName,
    lineLabel: getLineLabel,
    isAnswered: answers.isAnswered,
    // Reads the status anew each time it is asked, so a text that was read meanwhile no longer
    // counts. One that isn't stored gives undefined and doesn't count either.
    isUnread: (id) => feedStore.storedTexts([id]).get(id)?.status === 'new',
    warn,
  }),
  warn,
})
processFeedRuns({ sms_message: textFeed.processSmsMessages })
onSignal('sms_message', { ofLine: true, event: eventOfLine('sms') })
onSessionEnd('left', 'damaged texts', textFeed.clear)

/**
 * The mark is stored before anything settles, so a failed settle is only logged and the number of
 * changed rows is still returned. The log gets that number, not the message ids.
 */
async function markOptOutHandled(messageIds: string[], handled: boolean): Promise<number> {
  const rows = feedStore.setOptOutHandled(messageIds, handled, now())
  if (rows > 0) info('opt_out_hint_handled', { rows, handled })
  await settleTexts().catch(warnOf(warn, 'texts_settle_failed'))
  return rows
}

/**
 * Made ahead of the service, because sending needs its catchUpAfterOutage.
 */
const retryTexts = createRetryTexts({
  ...deps,
  changed: (lineId) => notifyStored({ type: 'sms', lineId }),
  filesLeftOut: (to, files) => push.toAll('MESSAGES_FILES_LEFT_OUT', { to, files }),
  sentLate: createSentNotice({ notify, nameOf: getContactName }, 'went out only now'),
  leftUnsent: tellOfUnsent,
  readFeed: async (lineId) => (await lineSyncService.sync(lineId)).ok,
})

/** Clients' texts: what the screens read and send. */
export const messagesService = {
  ...createThreads({ ...deps, changes, repairText: textFeed.repairText }),
  ...createSendTexts({
    ...deps,
    newId: (isReply, isScheduled) => newTextId(now(), isReply, isScheduled),
    textSent,
    unreached: retryTexts.catchUpAfterOutage,
  }),
  ...retryTexts,
  ...createScheduledTexts({ ...deps, textSent }),
  ...createAttachments({ openPrivately, opensSafely, startSaving, info, error }),
  keepFile: textFiles.keepFile,
  lastContactAt: answers.lastContactAt,
  stillOpenTexts: answers.stillOpenTexts,
  unreachedByTexts: answers.unreachedByTexts,
  markTextsDone: answers.markTextsDone,
  // Adds the failed texts, asked for with a bound one day back, to those still pending: 2 pending
  // and 1 failed give 3.
  countUnsent: () => threadsStore.pending().length + threadsStore.failed(now() - DAY_MS, -1).length,
  // Null says that the line is without its key and the number isn't known, so callers must keep it
  // apart from 0.
  countScheduled: async (lineId: string) =>
    (await lineSyncService.withoutKey([lineId])).length > 0 ? null : threadsStore.countScheduled(lineId),
  optOutHints: () => answers.openOptOuts(feedStore.listOpenOptOuts()),
  markOptOutHandled,
}

/**
 * Turns a failure into false, which counts as not done. When the signal opens, false leads on to
 * catchUpAfterOutage; at sign-out the failure doesn't reach the hook.
 */
const catchUp = () => retryTexts.catchUp().catch(() => false)
onSignalOpened('queued texts', () => void catchUp().then((isDone) => isDone || retryTexts.catchUpAfterOutage()))
// Signing out removes every text from this computer, also those that wait to go out.
onSessionEnd('leaving', 'queued texts', catchUp)
onSessionEnd('left', 'conversation changes', changes.forget)
