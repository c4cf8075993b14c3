/*
 * Connects the mailing list logic in mailingListsCore to the app's signed-in requests and
 * downloads, service clock, saving, practice day and log, and exports the finished service, so the
 * core itself takes whatever it needs as arguments.
 */
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { practiceDay } from '#main/core/settings/practiceTimeZone.ts'
import { signedInDownload } from '#main/core/signedInDownload.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'

import { createMailingListsService } from './mailingListsCore.ts'

export const mailingListsService = createMailingListsService({
  request: signedInRequest,
  practiceScope: kivoConfig.practiceScope,
  unsettled,
  earliestAt: serviceClock.earliestAt,
  download: signedInDownload,
  startSaving,
  today: practiceDay,
  warn: logger.warn,
})
