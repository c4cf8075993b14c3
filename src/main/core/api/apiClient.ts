import { createListeners } from '#main/core/async/listeners.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'

import { repeatWaitingReads } from './httpRequest.ts'
import { type ApiClient, makeClient } from './makeClient.ts'
import { createReachability } from './reachability.ts'

/** For callers that fetch something other than JSON from the API. */
export const apiBaseUrl = process.env.KIVO_API_URL ?? kivoConfig.apiUrl

const client = makeClient(apiBaseUrl, 'api', {
  legalGated: true,
  deviceHeader: true,
  offlineStamps: true,
  practiceContext: true,
  serviceClock: true,
  pausesReads: true,
})

/** Fires when the service answers again after a request without an answer. */
export const answersAgain = createListeners()

const watch = createReachability((answeredAt) => {
  repeatWaitingReads(answeredAt)
  answersAgain.tell()
})

export const apiClient: ApiClient = (path, options) => watch(client(path, options))
