export const mailOperations = {
  /** No page can ask for this: whatever shows an e-mail gets it from the main process. */
  openMail: async (scopeKeyId: string, version: number, sealed: string) => {
    const { addressKeys } = await import('#main/keys/addresses/addressKeysService.ts')
    return addressKeys.open(scopeKeyId, version, sealed)
  },
}
export type MailOperations = typeof mailOperations
