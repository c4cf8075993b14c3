/*
 * Connects the inbox to signals, line syncs, the end of a session and newly opened keys; importing
 * this module is what registers it all.
 */
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { catchUpFormsInbox, localSubmissionContact } from '#main/core/lateBound.ts'
import { currentSub } from '#main/core/session/currentSession.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { onKeysOpened } from '#main/keys/keysOpened.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'

import { submissionNotice } from './submissionNotice.ts'

const inbox = async () => (await import('./formsInboxService.ts')).formsInbox
/**
 * Without a practice scope there is nothing to read. That counts as read, so nobody tries again,
 * and the inbox service isn't even loaded.
 */
async function isRead(): Promise<boolean> {
  return !kivoConfig.practiceScope || (await inbox()).read()
}

onSignal('form_submission', {
  run: isRead,
  event: () => ({ type: 'forms' }),
  notice: async (frame) => submissionNotice(frame, await currentSub()),
  noticeFailed: 'arrival_notice_failed',
})
onLineSync('last', 'forms_inbox_sync_all_failed', isRead)
onSessionEnd('leaving', 'client journeys', async () => (await inbox()).tellJourneysNow())
localSubmissionContact.bind(async (submissionId) => (await inbox()).localSubmissionContact(submissionId))
catchUpFormsInbox.bind(async () => (await inbox()).catchUp())
onKeysOpened('inbox', 'forms_inbox_retry_failed', catchUpFormsInbox.run)
