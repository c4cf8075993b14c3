/*
 * Binds the password check to the real HTTP client, configuration and session store. The provider
 * call goes through httpRequest and reduces the raw bytes to parsed JSON or null.
 */
import { apiClient } from '#main/core/api/apiClient.ts'
import { httpRequest } from '#main/core/api/httpRequest.ts'
import { kivoConfig, passwordCheckApiKey } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'

import { createPasswordCheck } from './passwordCheckCore.ts'

export const { verifyPassword, changeEmail } = createPasswordCheck({
  api: apiClient,
  provider: async (apiKey, body) => {
    // The key is encoded because it travels in the query string, where a reserved character would
    // cut it short or change it.
    const address = `${kivoConfig.passwordCheckUrl}/v1/accounts:signInWithPassword?key=${encodeURIComponent(apiKey)}`
    const { status, bytes } = await httpRequest(address, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
    })
    return { status, data: jsonOrNull(bytes) }
  },
  providerKey: () => passwordCheckApiKey(process.env, kivoConfig.firebaseApiKey),
  environment: kivoConfig.environment,
  activeSession: sessionStore.getActiveSession,
  setEmail: sessionStore.updateSessionEmail,
  warn: logger.warn,
  error: logger.error,
})

/**
 * A body that isn't JSON, such as a proxy's HTML page, becomes null, and verifyPassword then
 * reports the provider as unreachable instead of the password as wrong.
 */
function jsonOrNull(bytes: Buffer): unknown {
  try {
    return JSON.parse(bytes.toString('utf8'))
  } catch {
    return null
  }
}
