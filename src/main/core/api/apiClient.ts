import { kivoConfig } from '#main/core/kivoConfig.ts'

import { makeClient } from './makeClient.ts'

/** For the few who load other things than JSON from the same place. */
export const apiBaseUrl = process.env.KIVO_API_URL ?? kivoConfig.apiUrl

export const apiClient = makeClient(apiBaseUrl, 'api', {
  legalGated: true,
  deviceHeader: true,
  offlineStamps: true,
  practiceContext: true,
  serviceClock: true,
})
