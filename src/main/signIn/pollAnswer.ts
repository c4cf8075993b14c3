/*
 * Turns the answer to a device-code poll into the next step of the sign-in. readPoll comes first
 * and returns null only for an approved answer; sessionFrom then reads the token, its expiry and
 * the practice from that body.
 */
import type { ApiResponse } from '#main/core/api/makeClient.ts'
import type { DevicePollResult } from '#shared/account/session.ts'
import { idOf, numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'

import { mapPractices } from './sessionRecords.ts'

const KEEP_POLLING = ['slow_down', 'authorization_pending', 'POLL_TOO_FAST']

/**
 * Leaves the field out when the body names no interval, so the caller can tell that the broker
 * asked for none.
 */
export function intervalOf(body: Record<string, unknown>): { interval?: number } {
  const interval = numberOrNull(body.interval)
  return interval === null ? {} : { interval }
}

/** The result of a poll while the code isn't approved; null once it is. */
export function readPoll({ status, data }: ApiResponse): DevicePollResult | null {
  const body = recordOf(data)
  const pending = (debug: string): DevicePollResult => ({ status: 'pending', debug, ...intervalOf(body) })
  if (status === 404) return { status: 'error', error: 'invalid_device_code' }
  if (status === 429) return pending('slow_down')
  // An outage says nothing about the code, so polling goes on.
  if (status >= 500) return pending(`server_${status}`)
  // Must stand before the general test for 400 and above, which would turn the choice into an
  // error.
  if (status === 409) return { status: 'practice_selection_required', practices: mapPractices(body.practices) }
  // An empty body lands here even with status 200 and ends as "Poll failed (200)".
  if (status >= 400 || !data) {
    const word = textOrNull(body.error)
    const message = textOrNull(recordOf(body.error).message)
    // The error may be a plain word or an object with a message. { error: 'slow_down' } and {
    // error: { message: 'slow_down' } } both keep polling.
    const known = KEEP_POLLING.find((text) => text === (word ?? message))
    if (known) return pending(known)
    const error = word ?? message ?? (body.error ? JSON.stringify(body.error) : `Poll failed (${status})`)
    // Catches a wait that is phrased as a sentence, such as "Polled too frequently"; other texts
    // end the sign-in.
    return /too frequently/i.test(error) ? pending(error) : { status: 'error', error }
  }
  if (body.status === 'approved') return null
  if (body.status === 'expired') return { status: 'error', error: 'expired' }
  if (body.status === 'authorization_pending') return { status: 'pending', debug: 'authorization_pending' }
  return pending(`Unknown status: ${textOrNull(body.status) ?? 'unknown'}`)
}

/** Older and newer brokers put the session into different places of an approved answer. */
export function sessionFrom(body: Record<string, unknown>, now: number) {
  const session = recordOf(body.session)
  // Counted in seconds. A missing or zero lifetime leaves the expiry null instead of making the
  // token expire at once.
  const lifetime = numberOrNull(session.expires_in) ?? 0
  const practiceIn = (record: Record<string, unknown>) => {
    const practice = recordOf(record.practice)
    return idOf(record.practice_id) ?? idOf(practice.id) ?? idOf(practice.practice_id)
  }
  const practice = recordOf(body.practice)
  return {
    token: textOrNull(body.access_token ?? session.access_token ?? session.kivo_access_token ?? session.token),
    tokenExpiry: numberOrNull(body.expires_at) ?? (lifetime > 0 ? now + lifetime * 1000 : null),
    practiceId:
      idOf(body.practice_id) ??
      idOf(practice.practice_id) ??
      idOf(practice.id) ??
      practiceIn(session) ??
      practiceIn(recordOf(body.setup_result)),
  }
}
