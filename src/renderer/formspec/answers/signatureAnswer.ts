/*
 * Reads signature answers from loosely typed form values and looks after the time of the mark,
 * which is a typed name or a drawing. `nextSignatureValue` sets that time when an edit changes the
 * mark, and `withSignatureTimes` fills it in for complete signatures that have none.
 */
import type { FormSpec } from '#shared/formspec/formSpec.ts'
import { recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { FormValues } from './formValues.ts'

export interface SignatureAnswer {
  typed_name: string
  signed_date: string
  /** A PNG data URL. */
  drawn_signature: string
  /** When the name or the drawing last changed. */
  captured_at?: string
}

export function readSignature(value: unknown): SignatureAnswer {
  const record = recordOf(value)
  const capturedAt = textOrNull(record.captured_at)
  return {
    typed_name: textOf(record.typed_name),
    signed_date: textOf(record.signed_date),
    drawn_signature: textOf(record.drawn_signature),
    ...(capturedAt && { captured_at: capturedAt }),
  }
}

export const hasMark = ({ typed_name, drawn_signature }: SignatureAnswer): boolean =>
  !!(typed_name.trim() || drawn_signature.trim())

/**
 * The date alone isn't enough, and neither is a mark without a date.
 */
export function isSignatureComplete(value: unknown): boolean {
  const signature = readSignature(value)
  return hasMark(signature) && signature.signed_date.trim() !== ''
}

export function nextSignatureValue(
  current: SignatureAnswer,
  change: Partial<SignatureAnswer>,
  now = Date.now,
): SignatureAnswer {
  const { captured_at: capturedAt, ...next } = { ...current, ...change }
  // Once the mark is cleared, its time goes too.
  if (!hasMark(next)) return next
  const markChanged = next.typed_name !== current.typed_name || next.drawn_signature !== current.drawn_signature
  if (markChanged) return { ...next, captured_at: new Date(now()).toISOString() }
  // A change of date alone keeps the earlier time.
  return capturedAt ? { ...next, captured_at: capturedAt } : next
}

export function withSignatureTimes(
  { elements }: Pick<FormSpec, 'elements'>,
  values: FormValues,
  now = Date.now,
): FormValues {
  const stamped = elements
    .filter(
      ({ id, type }) =>
        type === 'signature' && isSignatureComplete(values[id]) && !readSignature(values[id]).captured_at,
    )
    .map(({ id }) => [id, { ...recordOf(values[id]), captured_at: new Date(now()).toISOString() }] as const)
  // Returns a new object, in which stamped signatures replace the old ones and the other answers
  // stay as they were.
  return { ...values, ...Object.fromEntries(stamped) }
}
