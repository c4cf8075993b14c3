import { useCallback, useEffect } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { tellPages } from '#renderer/data/kept/pageEvents.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import type { PaymentsCapability } from '#shared/practice/payments.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { createLatest } from '#ui/createLatest.ts'

const PAYMENTS_CAPABILITY_REFRESH_MS = 5 * MINUTE_MS
/** Until the first answer, Payments is missing from the sidebar. */
const UNANSWERED_REFRESH_MS = MINUTE_MS / 4
const PAYMENTS_CAPABILITY_STALE = 'kivo-payments-capability-stale'

/** Whether a payments call failed because the capability has changed. */
export const capabilityStaleCode = (code: string): boolean => code === 'PAYMENTS_OFF' || code === 'NOT_ALLOWED'

export const markPaymentsCapabilityStale = (): void => tellPages(PAYMENTS_CAPABILITY_STALE, null)

/** Who may see the payout settings. */
export function payoutRoleOf(capability: PaymentsCapability | null): 'owner' | 'admin' | null {
  if (!capability || capability.state === 'unavailable' || capability.state === 'read_only') return null
  if (capability.actions.setup) return 'owner'
  return capability.actions.settings ? 'admin' : null
}

interface Known {
  practiceId: string
  capability: PaymentsCapability | null
  /** False: the service couldn't be asked yet. */
  answered: boolean
}
// Not in the request cache: a lock empties that, and Payments would vanish from under whoever has it open.
const known = createStore<Known | null>(null)
const startRead = createLatest()

async function read(practiceId: string): Promise<void> {
  const [isLatest, isCurrent] = [startRead(), sameSession()]
  const answer = await window.kivo.payments.capability().catch(() => ({ error: { code: 'FAILED' } }))
  if (!isLatest() || !isCurrent()) return
  if (!('error' in answer)) known.set({ practiceId, capability: answer.payments, answered: true })
  else if (capabilityStaleCode(answer.error.code)) known.set({ practiceId, capability: null, answered: true })
  else if (known.get()?.practiceId !== practiceId) known.set({ practiceId, capability: null, answered: false })
}

/** What Payments is for this practice and person. A read that fails keeps what was known. */
export function usePaymentsCapability(enabled: boolean, practiceId: string) {
  const on = enabled && practiceId !== ''
  const state = useStore(known)
  const reload = useCallback(() => read(practiceId), [practiceId])
  useEffect(() => {
    if (on) void reload()
  }, [on, reload])
  const own = on && state?.practiceId === practiceId ? state : null
  const answered = own?.answered ?? false
  const pollMs = answered ? PAYMENTS_CAPABILITY_REFRESH_MS : UNANSWERED_REFRESH_MS
  useLiveRefresh(reload, { pageEvents: [PAYMENTS_CAPABILITY_STALE], pollMs }, on)
  const failed = own !== null && !answered
  return {
    capability: own?.capability ?? null,
    answered,
    /** Nothing is known yet, and the last read failed. */
    failed,
    loaded: !on || own !== null,
    reload,
  }
}
