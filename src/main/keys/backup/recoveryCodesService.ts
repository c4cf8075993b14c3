import { bodyOrThrow, byStatus } from '#main/core/api/bodyOrThrow.ts'
import { createListeners } from '#main/core/async/listeners.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { keyBackup } from '#main/keys/keysService.ts'
import { errorIn, numberOrNull, recordOf } from '#shared/read.ts'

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
  async remaining(): Promise<{ remaining: number }> {
    const answer = await signedInRequest('/recovery-codes/remaining')
    if (answer.status === 401 && errorIn(answer.data).code === 'NO_SESSION') throw new Error('No active session')
    const body = bodyOrThrow('recovery_codes_remaining_failed', answer, byStatus)
    return { remaining: numberOrNull(recordOf(body).remaining) ?? 0 }
  },

  async regenerate(loseKeys: boolean): Promise<{ codes: string[]; backed_up: boolean }> {
    const made = await thenTell(keyBackup.newCode({ loseKeys }))
    if (!made.ok) throw new Error(`recovery_code_new_failed:${made.reason}`)
    return { codes: [made.code], backed_up: made.backed_up }
  },

  enableBackup: (code: string) => thenTell(keyBackup.enable(code)),
  confirmBackup: (code: string) => thenTell(keyBackup.confirm(code)),
}
