import { createHmac } from 'node:crypto'

import { zero } from './secretBytes.ts'

/** HKDF-SHA256 with one block of output. Node's own keeps a copy of the secret until the garbage collector runs. */
export function hkdf32(secret: Uint8Array, salt: string | Uint8Array, info: string): Buffer {
  const extracted = createHmac('sha256', salt).update(secret).digest()
  const key = createHmac('sha256', extracted).update(info).update(Uint8Array.of(1)).digest()
  zero(extracted)
  return key
}
