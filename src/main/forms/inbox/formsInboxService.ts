/*
 * Creates the inbox that the main process shares, with the real database, session, network, keys
 * and clock behind it. It also ties that inbox to two moments: when decrypted views are reset it
 * forgets what it holds in memory, and at quitting it tells the client journeys that are still
 * waiting.
 */
import { getFromStorage } from '#main/core/api/fileStorage.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { within } from '#main/core/async/within.ts'
import { getDb, meta } from '#main/core/database/db.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { getActiveSession, tellClientJourneys } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { onQuit } from '#main/core/quitting.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { practiceTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { formsSent } from '#main/forms/sent/formsSentService.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { inboxKeys } from '#main/keys/keysService.ts'
import { practiceOrNull } from '#shared/account/session.ts'

import { createFormsInbox } from './formsInboxCore.ts'
import { createInboxSyncStore } from './inboxSyncStore.ts'
import { createSubmissionsStore } from './submissionsStore.ts'

/**
 * In milliseconds. Quitting must not hang on a slow network.
 */
const TELL_AT_QUIT_MS = 2000

export const formsInbox = createFormsInbox({
  available: kivoConfig.practiceScope,
  // A session without a token or a practice counts as nobody signed in, and `startRun` then gives
  // null.
  owner: async () => {
    const session = await getActiveSession.run()
    const practiceId = session?.token && practiceOrNull(session.practiceId)
    return practiceId ? { practiceId, sub: tokenSub(session.token) ?? '' } : null
  },
  epochGuard: sessionEpoch.guard,
  request: signedInRequest,
  practiceTimeZone,
  download: getFromStorage,
  keys: inboxKeys,
  fields: { encryptFieldFor, decryptFieldFor },
  submissions: createSubmissionsStore(getDb),
  syncStore: createInboxSyncStore(getDb),
  recipientsOf: formsSent.recipientsOf,
  // Carries no data: whoever hears it has to read the inbox again.
  changed: () => push.toAll('FORMS_INBOX_CHANGED'),
  tellClientJourneys: tellClientJourneys.run,
  meta,
  // A person's change of status is compared with the times of the service's changes.
  now: serviceClock.now,
  info: logger.info,
  warn: logger.warn,
})

// The reader holds names, emails and phone numbers in plain text, so they have to go with the
// other decrypted views.
onDecryptedViewsReset(formsInbox.reset)
// Otherwise the journey of a client whose form was just marked done would go on.
onQuit(() => within(TELL_AT_QUIT_MS, formsInbox.tellJourneysNow()))
