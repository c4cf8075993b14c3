import { useState } from 'react'

import { failureOf } from '#renderer/data/reading/failure.ts'

export interface Attempt<Result> {
  send: () => Promise<Result>
  /** Finds what `send` did. Undefined when it did nothing; rejects when that can't be told. */
  lookUp: () => Promise<Result | undefined>
}

/** The request is known not to have been carried out. */
const NOT_DONE = { ok: false, code: 'NOT_DONE' } as const
const UNKNOWN = { ok: false, code: 'UNKNOWN' } as const

/**
 * For bookings, cancels and offers, which the service would carry out twice. After a lost answer it looks up what
 * happened, and looks again before anything else is sent for the same target. Without `prepare` it only looks.
 */
export function useSendOnce<Result>() {
  const [lost] = useState(() => new Map<string, Attempt<Result>>())

  async function lookUp(target: string) {
    try {
      const found = await lost.get(target)?.lookUp()
      if (found !== undefined) lost.delete(target)
      return found
    } catch {
      return UNKNOWN
    }
  }

  return async function sendOnce(target: string, prepare?: () => Attempt<Result> | Promise<Attempt<Result>>) {
    const earlier = await lookUp(target)
    if (earlier !== undefined || !prepare) return earlier ?? NOT_DONE
    const attempt = await prepare()
    try {
      const result = await attempt.send()
      lost.delete(target)
      return result
    } catch (error) {
      if (failureOf(error).kind !== 'unknown') throw error
      lost.set(target, attempt)
      return (await lookUp(target)) ?? NOT_DONE
    }
  }
}
