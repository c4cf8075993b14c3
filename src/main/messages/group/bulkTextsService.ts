/*
 * Builds the app's one group text service from the real request, contacts, clock and session.
 * Sharing one instance matters, because the audience that a preview counted is kept inside it for
 * the create.
 */
import { contactLookups, peopleApi } from '#main/contacts/contactsService.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { neededTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { openSealedForLine } from '#main/lines/feed/lineSyncService.ts'

import { createBulkTextsService } from './bulkTextsCore.ts'

export const bulkTextsService = createBulkTextsService({
  request: signedInRequest,
  openSealedForLine,
  pastOwners: peopleApi.pastOwners,
  findByVisit: contactLookups.findByVisit,
  neededTimeZone,
  unsettled,
  epochGuard: sessionEpoch.guard,
  // Looks up the runtime at each call, not while this module loads.
  now: () => runtime().now(),
  earliestServiceTime: serviceClock.earliestAt,
  info: logger.info,
  warn: logger.warn,
})

// Counted audiences can hold numbers from opened contacts, so they go when the decrypted views do.
onDecryptedViewsReset(bulkTextsService.clear)
