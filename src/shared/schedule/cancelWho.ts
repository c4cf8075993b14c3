/*
 * Validates untrusted cancel details: absent ones give undefined, and bad ones throw a single
 * error code whatever the reason.
 */
import { z } from 'zod'

import { CANCEL_WHO_SKEW_MS, type CancelWho } from './cancelWhoDraft.ts'

export type { CancelWho }

/**
 * Strict objects refuse unknown keys, so a practice's cancel can't carry a client's time.
 */
const cancelWho = z.discriminatedUnion('cancel_source', [
  z.strictObject({ cancel_source: z.literal('practice'), rescheduled: z.boolean() }),
  z.strictObject({
    cancel_source: z.literal('client'),
    client_asked_at: z.iso.datetime({ offset: true }).max(64),
    rescheduled: z.boolean(),
  }),
])

export function parseCancelWho(value: unknown, now: number): CancelWho | undefined {
  if (value === undefined || value === null) return undefined
  const { data } = cancelWho.safeParse(value)
  // The schema has no clock, so lateness is judged here.
  const early = data?.cancel_source === 'client' && Date.parse(data.client_asked_at) > now + CANCEL_WHO_SKEW_MS
  if (!data || early) throw new Error('invalid_cancel_details')
  return data
}
