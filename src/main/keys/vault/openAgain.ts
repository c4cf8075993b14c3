import type { KeyVault } from './keyVaultCore.ts'

/**
 * Opens the keys with a password that the account took at the lock. Keys that another password had opened close, unless a
 * copy opens with this one too: whoever reads the person's mail can have the password reset.
 */
export async function openAgain(
  vault: Pick<KeyVault, 'canWrap' | 'isOpenedWith' | 'needsRecovery' | 'shut'>,
  password: string,
  open: () => Promise<unknown>,
): Promise<void> {
  const wasOpen = vault.canWrap()
  if (wasOpen) {
    if (await vault.isOpenedWith(password)) return
    vault.shut()
  }
  await open()
  // The screens start over, and ask for the password before they offer to bring the keys back.
  if (wasOpen && vault.needsRecovery()) vault.shut()
}
