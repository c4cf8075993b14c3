import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

/** One frame of the realtime socket. It names what changed; every field is untrusted. */
export type SignalMessage = Readonly<Record<string, unknown>>

export function idIn(value: unknown): string | null {
  const text = textOrNull(value)
  return text && text.length <= 256 ? text : null
}

export const parseFrame = (text: string): SignalMessage => recordOf(JSON.parse(text))

/** For a change that the screens know by its line. */
export const eventOfLine =
  (type: 'sms' | 'calls' | 'team-messages' | 'line') =>
  ({ line_id }: SignalMessage): SignalEnvelopeEvent => ({ type, lineId: idIn(line_id) })

/** Notices about the same item are shown once. */
export const noticeKeyOf = ({ envelope_id }: SignalMessage): { key?: string } =>
  typeof envelope_id === 'string' ? { key: envelope_id } : {}
