import { bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

/** Passkeys are created in the sign-in portal; the service's responses are passed on unchanged. */
export const passkeyService = {
  status: async () => bodyOrThrow('passkey_status_failed', await signedInRequest('/passkey/status')),
  list: async () => bodyOrThrow('passkey_list_failed', await signedInRequest('/passkey/list')),
  delete: async (body: unknown) =>
    bodyOrThrow('passkey_delete_failed', await signedInRequest('/passkey/delete', { method: 'POST', body })),
}
