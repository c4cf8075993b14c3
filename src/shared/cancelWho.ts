import { z } from 'zod'

/** How far a client's clock may run ahead of this computer's. */
const CANCEL_WHO_SKEW_MS = 60_000

const cancelWho = z.discriminatedUnion('cancel_source', [
  z.strictObject({ cancel_source: z.literal('practice'), rescheduled: z.boolean() }),
  z.strictObject({
    cancel_source: z.literal('client'),
    client_asked_at: z.iso.datetime({ offset: true }).max(64),
    rescheduled: z.boolean(),
  }),
])

/** Who cancelled an appointment, and when the client asked for it. */
export type CancelWho = z.infer<typeof cancelWho>

export function parseCancelWho(value: unknown, now: number): CancelWho | undefined {
  if (value === undefined || value === null) return undefined
  const { data } = cancelWho.safeParse(value)
  const early = data?.cancel_source === 'client' && Date.parse(data.client_asked_at) > now + CANCEL_WHO_SKEW_MS
  if (!data || early) throw new Error('invalid_cancel_details')
  return data
}
