import { createRetries } from '#main/core/async/retries.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { catchUpFormsInbox, localSubmissionContact } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { currentSub } from '#main/core/session/currentSession.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { inboxKeys } from '#main/keys/keysService.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'

import { submissionNotice } from './submissionNotice.ts'

const inbox = async () => (await import('./formsInboxService.ts')).formsInbox
async function isRead(): Promise<boolean> {
  return !kivoConfig.practiceScope || (await inbox()).read()
}
const keepReading = createRetries(isRead, sessionEpoch.guard)
async function sync(): Promise<void> {
  if (!(await isRead())) keepReading()
}

onSignal('form_submission', {
  run: isRead,
  event: () => ({ type: 'forms' }),
  notice: async (frame) => submissionNotice(frame, await currentSub()),
  noticeFailed: 'arrival_notice_failed',
})
onLineSync('last', 'forms_inbox_sync_all_failed', sync)
onSessionEnd('leaving', 'client journeys', async () => (await inbox()).tellJourneysNow())
catchUpFormsInbox.bind(async () => (await inbox()).catchUp())
localSubmissionContact.bind(async (submissionId) => (await inbox()).localSubmissionContact(submissionId))
inboxKeys.onChange(() => void catchUpFormsInbox.run().catch(warnOf(logger.warn, 'forms_inbox_retry_failed')))
