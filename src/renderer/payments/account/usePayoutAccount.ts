import { useEffect, useEffectEvent, useState } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { markPaymentsCapabilityStale } from '#renderer/data/practice/usePaymentsCapability.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { askPayments, readPayments } from '#renderer/payments/paymentCalls.ts'
import type { PayoutAccountView } from '#shared/practice/payments.ts'

import { payoutStateOf, type PayoutRole, type PayoutState } from './payoutState.ts'
import { pollAccount } from './pollAccount.ts'

const FRESH_MS = 30_000

/** The practice whose form is open in the browser; remembered while the settings are closed. */
const openedInBrowserFor = createStore<string | null>(null)

const dated = (account: PayoutAccountView) => ({ account, at: Date.now() })
const isFresh = ({ at }: { at: number }) => Date.now() - at < FRESH_MS
const changesSoon = (state: PayoutState | null) => state === 'waiting' || state === 'checking'

/** The practice's payout account, read again while the processor is likely to change it. */
export function usePayoutAccount(practiceId: string, role: PayoutRole, busy: boolean) {
  const load = useLoad({
    key: ['payments', 'account'],
    load: async () => dated((await readPayments(() => window.kivo.payments.account.get())).account),
  })
  const { data } = load
  const opened = useStore(openedInBrowserFor) === practiceId
  const state = data ? payoutStateOf(data.account, role, opened) : null

  /** Only the owner's reads make the service ask the processor. Null when the read failed. */
  async function read(refresh = role === 'owner'): Promise<PayoutAccountView | null> {
    const answer = await askPayments(() => window.kivo.payments.account.get({ refresh }))
    if (answer.failure) return null
    const { account } = answer.result
    load.set(dated(account))
    // With the account, the practice gains or loses the pages of payments.
    if (account.status !== data?.account.status) markPaymentsCapabilityStale()
    return account
  }

  // A new object is a new run, which ends the one before.
  const [run, setRun] = useState<object | null>(null)
  const poll = () => setRun({})
  const [before, setBefore] = useState<PayoutState | null>(null)
  if (before !== state) {
    setBefore(state)
    if (changesSoon(state) && !run) poll()
  }

  const readNow = useEffectEvent(() => read())
  const ended = useEffectEvent((last: PayoutAccountView | null) => {
    setRun(null)
    if (last && last.status !== 'not_started' && last.status !== 'onboarding') openedInBrowserFor.set(null)
  })
  useEffect(
    () =>
      run
        ? pollAccount(
            () => readNow(),
            (last) => ended(last),
          )
        : undefined,
    [run],
  )

  const onFocus = useEffectEvent(() => {
    if (run || !data || state === 'ready' || state === 'not_set_up') return
    if (state === 'waiting') poll()
    else if (!busy && !isFresh(data)) void read()
  })
  useEffect(() => {
    const listen = () => onFocus()
    window.addEventListener('focus', listen)
    return () => window.removeEventListener('focus', listen)
  }, [])

  return { load, state, polling: run !== null, read, poll, markOpened: () => openedInBrowserFor.set(practiceId) }
}
