import { createListeners } from '#main/core/async/listeners.ts'
import { keyBackup } from '#main/keys/keysService.ts'

const changes = createListeners()

/** Fires after the person changed the key backup, so that its status can be read again. */
export const onKeyBackupChange = changes.add

const thenTell = async <T>(work: Promise<T>): Promise<T> => {
  try {
    return await work
  } finally {
    changes.tell()
  }
}

/** What the settings screen does with the recovery code. */
export const recoveryCodesService = {
  async regenerate(loseKeys: boolean): Promise<{ codes: string[]; backed_up: boolean }> {
    const made = await thenTell(keyBackup.newCode({ loseKeys }))
    if (!made.ok) throw new Error(`recovery_code_new_failed:${made.reason}`)
    return { codes: [made.code], backed_up: made.backed_up }
  },

  enableBackup: (code: string) => thenTell(keyBackup.enable(code)),
  confirmBackup: (code: string) => thenTell(keyBackup.confirm(code)),
}
