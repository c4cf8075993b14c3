import { useEffect, useEffectEvent } from 'react'

import type { CheckAnswer, DomainCheck, DomainsCode } from '#shared/email/emailDomains.ts'

import { transientCheckFailure } from './connectReducer.ts'
import { nextPollDelay, type Limited } from './nextPollDelay.ts'

export interface DomainChecksOptions {
  on: boolean
  /** The waits grow with the time since then. */
  since: number
  /** The first check doesn't wait. */
  atOnce?: boolean
  check: () => Promise<CheckAnswer>
  onChecked: (check: DomainCheck) => void
  /** The checks have ended, because repeating them wouldn't help. */
  onFailed: (code: DomainsCode) => void
}

/** Checks the domain's records again and again, one check at a time. */
export function useDomainChecks({ on, since, atOnce = false, ...calls }: DomainChecksOptions) {
  const check = useEffectEvent(async () => calls.check().catch(() => ({ ok: false, code: 'failed' }) as const))
  const hear = useEffectEvent(calls.onChecked)
  const fail = useEffectEvent(calls.onFailed)
  const waitFor = useEffectEvent((limited: Limited | null) => nextPollDelay(Date.now() - since, limited))

  useEffect(() => {
    if (!on) return
    let timer = 0
    let stopped = false
    const next = (limited: Limited | null) => (timer = window.setTimeout(() => void round(), waitFor(limited)))
    async function round() {
      const answer = await check()
      if (stopped) return
      if (!answer.ok && !transientCheckFailure(answer.code)) return fail(answer.code)
      if (answer.ok) hear(answer.check)
      next(!answer.ok && answer.code === 'RATE_LIMITED' ? answer : null)
    }
    if (atOnce) void round()
    else next(null)
    return () => {
      stopped = true
      window.clearTimeout(timer)
    }
  }, [on, atOnce])
}
