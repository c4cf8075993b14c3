/*
 * Shows the payout account to those whose capability gives them a payout role, and nothing to
 * others. The role decides whose name is looked up and how the account is read; the account's
 * derived state then picks the body, the "Check again" line and whether readiness is celebrated.
 * Actions and account depend on each other: the account hook takes the busy flag, and the handlers
 * receive the account once both hooks have run.
 */
import './paymentsSettings.css'
import { useState } from 'react'

import { SectionLayout } from '#renderer/account/settings/SectionLayout.tsx'
import { payoutRoleOf, usePaymentsCapability } from '#renderer/data/practice/usePaymentsCapability.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import type { SectionProps } from '#renderer/frame/shell/feature.ts'
import { NO_REQUESTS_YET } from '#renderer/payments/requests/requestsCopy.ts'
import { timeLabel } from '#shared/time/day.ts'
import { firstName } from '#shared/values/words.ts'
import { Banner } from '#ui/Banner.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { PayoutBody } from './PayoutBody.tsx'
import { OWNER_FALLBACK, type PayoutRole, type PayoutState } from './payoutState.ts'
import { usePayoutAccount } from './usePayoutAccount.ts'
import { usePayoutActions } from './usePayoutActions.ts'

/**
 * States in which the time of the last reading is shown with a way to read again. Null is in the
 * element type only so that includes() accepts a state that may be null.
 */
const CHECKED_IN: (PayoutState | null)[] = ['continue_setup', 'checking', 'review']

/** The first name of the practice's owner, for those who must turn to them. */
function useOwnerName(role: PayoutRole): string {
  // Only an admin's view asks for the members, since an owner is not sent to anybody else.
  const members = useLoad({
    key: ['payments', 'members'],
    load: () => window.kivo.team.members(),
    enabled: role === 'admin',
  })
  const owner = members.data?.find((member) => member.role === 'owner')
  return firstName(owner?.name) ?? firstName(owner?.email?.split('@')[0] || owner?.user_id) ?? OWNER_FALLBACK
}

/** Settings › Payments: the practice's payout account. */
export function PaymentsSettings(props: SectionProps) {
  const { capability } = usePaymentsCapability(true, props.session.practice_id)
  const role = payoutRoleOf(capability)
  // The key remounts the account view when the role changes, so its remembered first state starts
  // over.
  return role && <PayoutAccount key={role} role={role} {...props} />
}

function PayoutAccount({ role, session, onNavigate }: SectionProps & { role: PayoutRole }) {
  const owner = useOwnerName(role)
  // Must come before the account hook, which needs to know whether an action is running before it
  // reads again on focus.
  const actions = usePayoutActions(owner)
  const account = usePayoutAccount(session.practice_id, role, actions.busy)
  const { load, state, polling } = account
  const { data } = load
  const { notice } = actions
  const checkAgain = (
    <LinkButton disabled={actions.busy || polling} onClick={actions.checkAgain(account)}>
      Check again
    </LinkButton>
  )
  // The loader celebrates only an account that became ready while the person was looking.
  const [firstState, setFirstState] = useState(state)
  // Set during rendering, and only once: the first state that is not null is kept. An account that
  // loads as 'ready' gives justReady false; one that goes from 'checking' to 'ready' gives true.
  if (firstState === null && state !== null) setFirstState(state)

  return (
    <SectionLayout title="Payments" sub="Where the money goes that clients pay you through Stripe.">
      <Banner tone="neutral">{NO_REQUESTS_YET}</Banner>
      {load.loading && <SkeletonList rows={3} label="Loading your payout account" />}
      {load.failed && (
        <LoadError
          what="payout account"
          title="We couldn’t load your payout account"
          text="Check that this computer is online, then try again."
          onRetry={load.reload}
        />
      )}
      {data && state && (
        <PayoutBody
          account={data.account}
          state={state}
          role={role}
          owner={owner}
          busy={actions.busy}
          polling={polling}
          justReady={firstState !== 'ready'}
          checkAgain={checkAgain}
          onSetUp={actions.setUp(account)}
          onOpenForm={actions.openForm(account)}
          onRemind={actions.remind}
          onDone={account.poll}
          onNavigate={onNavigate}
        />
      )}
      {data && CHECKED_IN.includes(state) && (
        <p className="kivo-payments-settings__quiet">
          Checked {timeLabel(data.at)} · {checkAgain}
        </p>
      )}
      {notice && (
        <p
          className="kivo-payments-settings__notice"
          data-tone={notice.tone}
          role={notice.tone === 'error' ? 'alert' : 'status'}
        >
          {notice.text}
        </p>
      )}
      {actions.dialog}
    </SectionLayout>
  )
}
