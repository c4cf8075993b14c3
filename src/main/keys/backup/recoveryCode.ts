import { recoveryCodeVerifier } from '#main/core/crypto/backupKeypair.ts'

/** Without I, L, O, 0 and 1, which people take for one another. */
const RECOVERY_CODE_CHARS = 'ABCDEFGHJKMNPQRSTUVWXYZ23456789'
const RECOVERY_CODE_LENGTH = 16
const WHOLE_CODE = new RegExp(`^[${RECOVERY_CODE_CHARS}]+$`)

/** A code as the person reads it: four groups of four. */
export function makeRecoveryCode(randomBytes: (count: number) => Uint8Array): string {
  // Bytes from here on would make the first characters likelier than the others.
  const limit = 256 - (256 % RECOVERY_CODE_CHARS.length)
  let code = ''
  while (code.length < RECOVERY_CODE_LENGTH) {
    for (const byte of randomBytes(32))
      if (byte < limit && code.length < RECOVERY_CODE_LENGTH)
        code += RECOVERY_CODE_CHARS.charAt(byte % RECOVERY_CODE_CHARS.length)
  }
  return groupRecoveryCode(code)
}

/** The 16 characters of what someone typed, or null. */
export function normalizeRecoveryCode(typed: string | null | undefined): string | null {
  const code = (typed ?? '').replace(/[^A-Za-z0-9]/g, '').toUpperCase()
  return code.length === RECOVERY_CODE_LENGTH && WHOLE_CODE.test(code) ? code : null
}

const groupRecoveryCode = (code: string): string => code.match(/.{1,4}/g)?.join('-') ?? ''

/** The verifier: all that the service learns of a code. It is the same however the code is grouped. */
export const recoveryCodeHash = (code: string): string =>
  recoveryCodeVerifier(groupRecoveryCode(code.replaceAll('-', '')))
