import sodium from 'sodium-native'

import { addressScope } from '#standin/email/addressKeyRecords.ts'
import type { SenderRow } from '#standin/email/emailRecords.ts'
import { currentVersion, keyOf } from '#standin/keyRecords.ts'

import type { Service } from './steps.ts'

export const sender = (id: string, more: Partial<SenderRow> = {}): SenderRow => ({
  id,
  kind: 'practice',
  local_part: id,
  domain_id: null,
  domain: null,
  display_name: 'Willow Counseling',
  owner_sub: null,
  ...more,
})

/** An e-mail that arrives now, sealed to the address's key in force. */
export function arriving({ world }: Service, to: SenderRow, text: string) {
  const scope = addressScope(to)
  const key = currentVersion(keyOf(world, scope))
  if (!key) throw new Error(`${to.id} has no key`)
  const message = Buffer.from(JSON.stringify({ text }))
  // A sealed box is longer than its text by a fixed 48 bytes: `{"text":"Hi"}` has 13 bytes and
  // needs 61.
  const sealed = Buffer.alloc(message.length + sodium.crypto_box_SEALBYTES)
  sodium.crypto_box_seal(sealed, message, Buffer.from(key.public_key_b64, 'base64'))
  return [scope.scope_id, key.key_version, sealed.toString('base64')] as const
}
