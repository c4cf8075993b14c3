import { numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { OpenSealed } from './openSealed.ts'

const NAME_LENGTH = 120

export interface SealedCaller {
  lineId: string
  number: string | null
  name: string | null
}

/** Who booked a visit or waits for one, as the service sealed it to a line. Null when no key of the line opens it. */
export function openSealedCaller(
  open: OpenSealed['openSealedForLine'],
  line: unknown,
  sealed: unknown,
  keyVersion: unknown,
): SealedCaller | null {
  const [lineId, ciphertext_b64] = [textOrNull(line), textOrNull(sealed)]
  if (!lineId || !ciphertext_b64) return null
  try {
    const { from_number, name } = recordOf(open(lineId, { ciphertext_b64 }, numberOrNull(keyVersion)))
    return { lineId, number: textOrNull(from_number), name: textOf(name).trim().slice(0, NAME_LENGTH) || null }
  } catch {
    return null
  }
}
