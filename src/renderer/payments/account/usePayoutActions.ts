/*
 * Turns button presses about the payout account into calls on window.kivo.payments.account, and
 * their outcomes into a single notice. A press clears the old notice and hands its work to the one
 * shared useAction, whose onDone stores the notice, or the null, that the work resolves to.
 * Creating the account and opening its form run through withFresh, so the caller gets its dialog
 * to render; reminding and checking again need no fresh sign-in.
 */
import { useState } from 'react'

import { useFreshOnce } from '#renderer/account/freshSignIn/useFreshOnce.ts'
import type { Failure } from '#renderer/data/reading/failure.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { askPayments } from '#renderer/payments/paymentCalls.ts'

import { payoutErrorText } from './payoutState.ts'
import type { usePayoutAccount } from './usePayoutAccount.ts'

export interface PayoutNotice {
  tone: 'ok' | 'error'
  text: string
}

/**
 * The caller's own account state is passed in on each call, so this hook keeps no second copy of
 * the account.
 */
type Reads = Pick<ReturnType<typeof usePayoutAccount>, 'read' | 'markOpened'>

const CONFIRM = 'Stripe asks the practice owner to confirm who they are. Sign in again to go on.'
/**
 * A newly created account in one of these states goes straight on to the form; with another
 * status, setUp ends after the reread.
 */
const OPENS_FORM = ['not_started', 'onboarding', 'needs_info']

/** What the buttons of the section do: one at a time, each ending in a notice or in none. */
export function usePayoutActions(owner: string) {
  const { withFresh, dialog } = useFreshOnce(CONFIRM)
  const [notice, setNotice] = useState<PayoutNotice | null>(null)
  const action = useAction((work: () => Promise<PayoutNotice | null>) => work(), { onDone: setNotice })

  // A null from payoutErrorText means there is nothing to tell, so such a failure ends without a
  // notice.
  function failed({ code, details }: Pick<Failure, 'code' | 'details'>): PayoutNotice | null {
    const text = payoutErrorText(code ?? 'UNKNOWN', details, owner)
    return text === null ? null : { tone: 'error', text }
  }

  async function openForm({ markOpened }: Reads) {
    // askPayments stands outside withFresh, so it settles the outcome of the sign-in step and the
    // call together.
    const answer = await askPayments(() => withFresh(() => window.kivo.payments.account.onboard(crypto.randomUUID())))
    if (answer.failure) return failed(answer.failure)
    // Reached only once onboarding was answered without a failure; a refused attempt must not
    // count as opened.
    markOpened()
    return null
  }

  async function setUp(reads: Reads) {
    const made = await askPayments(() => withFresh(() => window.kivo.payments.account.create(crypto.randomUUID())))
    let result = made.failure && failed(made.failure)
    if (!made.failure && OPENS_FORM.includes(made.result.status)) result = await openForm(reads)
    // Also after a failure: the account may exist all the same.
    await reads.read(false)
    return result
  }

  async function remind(): Promise<PayoutNotice | null> {
    const { failure } = await askPayments(() => window.kivo.payments.account.remind())
    if (!failure) return { tone: 'ok', text: `We reminded ${owner}.` }
    // Hitting the limit means a reminder is already out, so it is told in the "ok" tone and not as
    // an error.
    if (failure.code !== 'RATE_LIMITED') return failed(failure)
    return { tone: 'ok', text: 'A reminder already went out today. You can send another tomorrow.' }
  }

  async function checkAgain({ read }: Reads): Promise<PayoutNotice | null> {
    return (await read()) ? null : failed({ code: 'FAILED', details: {} })
  }

  // Returns the click handler instead of running the work. That is why setUp, openForm and
  // checkAgain take the reads first and give back a handler, while remind is one already.
  const press = (work: () => Promise<PayoutNotice | null>) => () => {
    setNotice(null)
    action.run(work)
  }
  return {
    busy: action.busy,
    notice,
    dialog,
    setUp: (reads: Reads) => press(() => setUp(reads)),
    openForm: (reads: Reads) => press(() => openForm(reads)),
    checkAgain: (reads: Reads) => press(() => checkAgain(reads)),
    remind: press(remind),
  }
}
