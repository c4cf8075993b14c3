/*
 * Builds the senders service from the signed-in request, the address keys and the logger.
 */
import { logger } from '#main/core/logger.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { addressKeys } from '#main/keys/addresses/addressKeysService.ts'
import { whoIsSignedIn } from '#main/keys/vault/keyVaultService.ts'

import { createEmailSenders } from './emailSendersCore.ts'

export const emailSenders = createEmailSenders({
  request: signedInRequest,
  // Null when no one is signed in; `list` then looks up no reader lists.
  me: async () => (await whoIsSignedIn())?.sub ?? null,
  keys: addressKeys,
  info: logger.info,
})
