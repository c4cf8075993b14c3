/*
 * Builds the service for sent forms from its core, with the real request, clock, settings,
 * clipboard and log.
 */
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { neededTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'

import { createFormsSentCore } from './formsSentCore.ts'

export const formsSent = createFormsSentCore({
  request: signedInRequest,
  unsettled,
  neededTimeZone,
  // `runtime()` is called at each use, here and for the clipboard, so loading this module doesn't
  // need it yet.
  now: () => runtime().now(),
  earliestAt: serviceClock.earliestAt,
  practiceScope: kivoConfig.practiceScope,
  formsUrl: kivoConfig.formsUrl,
  writeClipboard: (text) => runtime().shell.writeClipboard(text),
  warn: logger.warn,
})
