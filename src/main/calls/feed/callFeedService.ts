/*
 * Wires up how calls from the line feed are stored, judged and announced. The stores are built
 * first over one database, the standings read those stores to tell what still waits, the notices
 * ask the standings, and the processors at the end write through the stores and report to the
 * notices. All of this happens at import and in this order, since each part is handed the ones
 * before it. The database getter is passed on uncalled, so loading the module does not call it
 * here.
 */
import { blockedChanged } from '#main/calls/blocked/blockedChanged.ts'
import { blockedNumbersService } from '#main/calls/blocked/blockedService.ts'
import { createFollowUps } from '#main/calls/waiting/followUpsCore.ts'
import { createLaterCallsStore } from '#main/calls/waiting/laterCallsStore.ts'
import { createRepliesStore } from '#main/calls/waiting/repliesStore.ts'
import { createStandings } from '#main/calls/waiting/standingsCore.ts'
import { contactLookups } from '#main/contacts/contactsService.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { getDb } from '#main/core/database/db.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { contactEvents } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { encryptField } from '#main/core/secrets/fieldEncryption.ts'
import { currentPracticeId } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { processFeedItems } from '#main/lines/feed/feedProcessors.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { openSealedForLine, sealToLine } from '#main/lines/feed/lineSyncService.ts'
import { formatPhoneDisplay, getContactName, getLineLabel } from '#main/lines/feed/noticeWords.ts'
import { knownSince } from '#main/lines/feed/settledStore.ts'
import { notifyStored } from '#main/lines/signal/screenEvents.ts'
import { eventOfLine } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'

import { createCallbackProcessor } from './callbackRequests.ts'
import { createCallbacksStore } from './callbacksStore.ts'
import { mergeLocalCallDuplicates } from './callMergeStore.ts'
import { createCallNotices } from './callNotices.ts'
import { createCallProcessors } from './callProcessors.ts'
import { createCallsStore } from './callsStore.ts'

export const callsStore = createCallsStore(getDb)
export const callbacksStore = createCallbacksStore(getDb)

export function mergeLocalCalls(lineId?: string): void {
  // The merge covers every line at once, and `lineId` only goes into the log. The keys of its
  // result become event names: `{ outbound: 0, inbound: 2 }` logs `inbound_calls_merged` with a
  // count of 2 and nothing else.
  for (const [direction, count] of Object.entries(mergeLocalCallDuplicates(getDb())))
    if (count > 0) logger.info(`${direction}_calls_merged`, { line_id: lineId, count })
}

onLineSync('after', 'outbound_calls_merge_failed', mergeLocalCalls)

async function callerName(practiceId: string, phone: string, at: number): Promise<string> {
  // The lookup gets digits and plus signs only, so "(503) 555-0142" is looked up as "5035550142".
  // The fallback formats the number as it came.
  return (await getContactName(practiceId, phone.replaceAll(/[^\d+]/g, ''), at)) ?? formatPhoneDisplay(phone)
}

/** The calls that followed when a client had turned to the practice. */
export const followUps = createFollowUps({
  laterCalls: createLaterCallsStore(getDb),
  // When the lookup fails, every number counts as shared and belongs to no client, so the
  // follow-ups can go on without contacts.
  clients: () => contactLookups.clients().catch(() => () => ({ id: null, isShared: true })),
})
export const repliesStore = createRepliesStore(getDb)
export const standings = createStandings({
  followUps,
  replies: repliesStore,
  callbacks: callbacksStore,
  knownBlocked: blockedNumbersService.knownBlocked,
  knownSince: (lineId) => knownSince(getDb(), lineId),
  now: serviceClock.now,
  warn: logger.warn,
})
// The standings take blocked numbers into account, so a change there can alter what waits without
// any call being written. No single line is concerned, hence the null.
blockedChanged.add(() => notifyStored({ type: 'calls', lineId: null }))

export const callNotices = createCallNotices({
  store: callsStore,
  standings,
  notify,
  callerName: async (phone, at) => {
    // A withheld number is an empty string and skips the session lookup. Without a number or a
    // practice the answer is null, and each notice then picks its own wording.
    const practiceId = phone && (await currentPracticeId())
    return practiceId ? callerName(practiceId, phone, at) : null
  },
  lineLabel: getLineLabel,
  epochGuard: sessionEpoch.guard,
  now: serviceClock.now,
  warn: logger.warn,
})

onSignal(['callback_request', 'voicemail', 'recording', 'voicemail_transcript', 'ai_call_transcript'], {
  ofLine: true,
  event: eventOfLine('calls'),
})

processFeedItems({
  ...createCallProcessors({
    store: callsStore,
    open: openSealedForLine,
    sealToLine,
    contactEvents: contactEvents.run,
    announcing: callNotices.announcing,
    voicemailArrived: callNotices.voicemailArrived,
    warn: logger.warn,
  }),
  callback_request: createCallbackProcessor({
    store: callbacksStore,
    open: openSealedForLine,
    encryptDetails: encryptField,
    requested: callNotices.callbackAsked,
    info: logger.info,
    warn: logger.warn,
  }),
})
