import { kivoConfig } from '#main/core/kivoConfig.ts'
import { catchUpFormsInbox, localSubmissionContact } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { inboxKeys } from '#main/keys/keysService.ts'
import { onLineSync } from '#main/lines/feed/feedSteps.ts'
import { onSignal } from '#main/lines/signal/signalWork.ts'

const inbox = async () => (await import('./formsInboxService.ts')).formsInbox
const sync = async () => kivoConfig.practiceScope && (await inbox()).sync()

onSignal('form_submission', sync)
onLineSync('last', 'forms_inbox_sync_all_failed', sync)
onSessionEnd('leaving', 'client journeys', async () => (await inbox()).tellJourneysNow())
catchUpFormsInbox.bind(async () => (await inbox()).catchUp())
localSubmissionContact.bind(async (submissionId) => (await inbox()).localSubmissionContact(submissionId))
inboxKeys.onChange(() => void catchUpFormsInbox.run().catch(warnOf(logger.warn, 'forms_inbox_retry_failed')))
