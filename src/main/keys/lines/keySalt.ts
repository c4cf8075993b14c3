import { succeeded } from '#main/core/api/succeeded.ts'
import { fromB64Loose, toB64 } from '#main/core/crypto/base64.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { KeyRequest } from '#main/keys/keyRequest.ts'
import type { SignedIn } from '#main/keys/signedIn.ts'
import type { KeyVault } from '#main/keys/vault/keyVaultCore.ts'
import { recordOf } from '#shared/values/read.ts'

const PATH = '/users/me/key-salt'

/** The screens distinguish it from a wrong password, and it doesn't count as a failed try. */
export const KEY_SALT_UNAVAILABLE = 'KEY_SALT_UNAVAILABLE'

/** The person's key salt, or null when they have none yet. */
export async function readKeySalt({ request }: SignedIn, warn: LogEvent): Promise<Buffer | null> {
  const { status, data } = await request(PATH)
  if (status === 404 && recordOf(data).error) return null
  const salt = status === 200 ? fromB64Loose(recordOf(data).salt) : null
  if (salt?.length) return salt
  warn('key_salt_unavailable', { status })
  throw new Error(KEY_SALT_UNAVAILABLE)
}

/** Stores a first salt, and returns the one in effect: another computer may have been faster. */
export async function storeKeySalt(me: SignedIn, salt: Buffer, warn: LogEvent): Promise<Buffer> {
  const answer = await me.request(PATH, { method: 'POST', body: { salt: toB64(salt) } })
  if (succeeded(answer)) return salt
  const stored = answer.status === 409 ? await readKeySalt(me, warn) : null
  if (stored) return stored
  warn('key_salt_store_failed', { status: answer.status })
  throw new Error(KEY_SALT_UNAVAILABLE)
}

async function currentSalt(request: KeyRequest): Promise<Buffer | null> {
  const answer = await request(PATH)
  return succeeded(answer) ? fromB64Loose(recordOf(answer.data).salt) : null
}

/** Whether the password is unchanged since it was typed here: every change brings a new salt. */
export async function saltIsCurrent(request: KeyRequest, held: Buffer | null): Promise<boolean> {
  const salt = await currentSalt(request)
  return held !== null && salt?.equals(held) === true
}

export type WrappingVault = Pick<KeyVault, 'canWrap' | 'wrap' | 'salt' | 'opensCopies' | 'noteOutdated'>

/**
 * Whether the password key in memory is still the person's. A copy that is wrapped under an older password would take the
 * place of one that opens, so the person is asked for the new one.
 */
export async function mayStoreCopies(request: KeyRequest, vault: WrappingVault): Promise<boolean> {
  if (!vault.canWrap()) return false
  const held = vault.salt()
  const salt = await currentSalt(request)
  if (!salt || !held) return false
  if (salt.equals(held)) return vault.opensCopies()
  vault.noteOutdated(held)
  return false
}
