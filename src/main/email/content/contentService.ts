/*
 * Builds the four parts of e-mail content, which are templates, automations, images and drafts,
 * and hands them the signed-in request, the practice, the clock and the drafts file. Templates and
 * automations each get a cache of their own, and both are cleared when the drafts file is purged.
 * The templates must exist before the automations, because a test of an automation is sent by the
 * templates' own test method.
 */
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { jsonFile } from '#main/core/jsonFile.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { createPracticeCache } from '#main/core/practiceCache.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptField, encryptField } from '#main/core/secrets/fieldEncryption.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest as request } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { EMAIL_DRAFTS_FILE, onFilePurged } from '#main/core/wipeClasses.ts'

import { createEmailAutomations } from './emailAutomationsCore.ts'
import { createEmailDrafts } from './emailDraftsCore.ts'
import { createEmailImages } from './emailImagesCore.ts'
import { createTemplates } from './templatesCore.ts'

/**
 * Reads the session anew on each call, so callers see a switch of practice at their next call; a
 * session without a practice rejects just like none.
 */
async function practiceId(): Promise<string> {
  const session = await getActiveSession.run()
  if (!session?.practiceId) throw new Error('Sign in again to continue.')
  return session.practiceId
}

const clock = { epochGuard: sessionEpoch.guard, now: () => runtime().now() }

/** Goes with the practice's drafts, at sign-out and at every other wipe. */
function practiceCache<Value>() {
  const cache = createPracticeCache<Value>(clock)
  onFilePurged(EMAIL_DRAFTS_FILE, cache.clear)
  return cache
}

export const emailTemplates = createTemplates({
  request,
  practiceId,
  cache: practiceCache(),
  unsettled,
  earliestAt: serviceClock.earliestAt,
})

export const emailAutomations = createEmailAutomations({
  request,
  practiceId,
  epochGuard: clock.epochGuard,
  cache: practiceCache(),
  sendTest: emailTemplates.test,
})

export const emailImages = createEmailImages({ request })

/**
 * The spread has to come first: the service's time then replaces the local one, while the epoch
 * guard stays.
 */
export const emailDraftStore = createEmailDrafts({
  ...clock,
  // The editor compares it with the time of a colleague's save.
  now: serviceClock.now,
  file: jsonFile(EMAIL_DRAFTS_FILE),
  practiceId,
  encryptField,
  decryptField,
})
