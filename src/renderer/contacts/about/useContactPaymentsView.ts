/*
 * Works out which payment and language groups a contact shows, by asking for the payments
 * capability first and for the contact context only if payments are available. Until there is an
 * answer, everything is off.
 */
import { useLiveRefresh } from '#renderer/data/reading/useLiveRefresh.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'

/** Which payment and language groups a contact shows. */
export interface ContactPaymentsView {
  on: boolean
  canSetFees: boolean
  needs1557: boolean
  missedVisitPolicyOn: boolean
}

const OFF: ContactPaymentsView = { on: false, canSetFees: false, needs1557: false, missedVisitPolicyOn: false }

/**
 * An error in the first answer is thrown, so that the load counts as failed and the hook can
 * refresh it. A failed context is swallowed instead: the groups still show, with `needs1557` and
 * `missedVisitPolicyOn` false.
 */
async function readView(): Promise<ContactPaymentsView> {
  const answer = await window.kivo.payments.capability()
  if ('error' in answer) throw new Error(answer.error.code)
  const { state, actions } = answer.payments
  if (state === 'unavailable') return OFF
  const context = await window.kivo.contactPayments.context().catch(() => null)
  return {
    on: true,
    canSetFees: actions.send || actions.settings,
    needs1557: context?.needs1557 === true,
    missedVisitPolicyOn: context?.missedVisitPolicyOn ?? false,
  }
}

export function useContactPaymentsView(): ContactPaymentsView {
  const view = useLoad({ key: ['payments', 'contactView'], load: readView })
  // A client's "No texts" shouldn't stay hidden because the page was opened offline.
  useLiveRefresh(view.reload, {}, view.failed)
  return view.data ?? OFF
}
