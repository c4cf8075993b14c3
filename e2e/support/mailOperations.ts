import { addressKeys } from '#main/keys/addresses/addressKeysService.ts'

export const mailOperations = {
  /** No page can ask for this: whatever shows an e-mail gets it from the main process. */
  openMail: (scopeKeyId: string, version: number, sealed: string) => addressKeys.open(scopeKeyId, version, sealed),
}
export type MailOperations = typeof mailOperations
