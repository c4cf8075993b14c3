import { kivoConfig } from '#main/core/kivoConfig.ts'

import { makeClient } from './makeClient.ts'

/** For callers that fetch something other than JSON from the API. */
export const apiBaseUrl = process.env.KIVO_API_URL ?? kivoConfig.apiUrl

export const apiClient = makeClient(apiBaseUrl, 'api', {
  legalGated: true,
  deviceHeader: true,
  offlineStamps: true,
  practiceContext: true,
  serviceClock: true,
})
