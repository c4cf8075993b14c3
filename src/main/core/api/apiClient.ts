import { createListeners } from '#main/core/async/listeners.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'

import { type ApiClient, makeClient } from './makeClient.ts'

/** For callers that fetch something other than JSON from the API. */
export const apiBaseUrl = process.env.KIVO_API_URL ?? kivoConfig.apiUrl

const client = makeClient(apiBaseUrl, 'api', {
  legalGated: true,
  deviceHeader: true,
  offlineStamps: true,
  practiceContext: true,
  serviceClock: true,
})

/** Fires when the service answers again after a request without an answer. */
export const answersAgain = createListeners()
let isAway = false

export const apiClient: ApiClient = async (path, options) => {
  const answer = await client(path, options).catch((error: unknown) => {
    isAway = true
    throw error
  })
  if (isAway) {
    isAway = false
    answersAgain.tell()
  }
  return answer
}
