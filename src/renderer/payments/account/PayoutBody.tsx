/*
 * Turns the derived payout state into what the person sees and can do. Unfinished states are drawn
 * as a step on the path: step 1 while details are missing, step 2 while Stripe checks them. The
 * remaining states are drawn as a standing, with rows about the account where they apply. The role
 * splits the actions throughout: an owner gets buttons that lead to Stripe, an admin gets a
 * reminder to the owner. Nothing is loaded or kept here; data and handlers come in as props.
 */
import type { ReactNode } from 'react'

import type { PayoutAccountView } from '#shared/practice/payments.ts'
import { capitalize } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { ExternalLinkIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { KivoLoader } from '#ui/loaders/KivoLoader.tsx'
import { SettingsRow } from '#ui/page/SettingsRow.tsx'
import { SettingsSection } from '#ui/page/SettingsSection.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { PayoutPath } from './PayoutPath.tsx'
import {
  continueSetupWords,
  known,
  needsInfoWords,
  pausedWords,
  type PayoutRole,
  type PayoutState,
} from './payoutState.ts'

/**
 * One set of props serves every branch and is passed on whole, so each branch takes only what it
 * needs.
 */
export interface PayoutBodyProps {
  account: PayoutAccountView
  state: PayoutState
  role: PayoutRole
  /** The owner's first name, or "the owner". */
  owner: string
  /**
   * An action is under way. It is separate from polling, which means that the account is being
   * read repeatedly.
   */
  busy: boolean
  polling: boolean
  /**
   * True unless the account was already ready when first seen; it matters only in the 'ready'
   * state.
   */
  justReady: boolean
  /**
   * Placed by this component only in the 'unknown' state; the settings page shows the same link
   * below the body for the states that are being checked.
   */
  checkAgain: ReactNode
  onSetUp: () => void
  onOpenForm: () => void
  onRemind: () => void
  /**
   * Starts a new run of readings; it does not itself mark anything as finished.
   */
  onDone: () => void
  onNavigate: (path: string) => void
}

/** What to do next about the payout account, or how it stands. */
export function PayoutBody(props: PayoutBodyProps) {
  const { state } = props
  if (state === 'not_set_up' || state === 'waiting' || state === 'continue_setup') return <DetailsStep {...props} />
  if (state === 'checking' || state === 'review') return <ChecksStep {...props} />
  // The state is passed again after the spread because the checks above narrowed the local
  // variable, not the type of props.
  return <Standing {...props} state={state} />
}

function StripeButton({ busy, onClick, children }: { busy: boolean; onClick: () => void; children: string }) {
  return (
    <ActionButton look="filled" busy={busy} onClick={onClick}>
      {children}
      <ExternalLinkIcon size={16} />
    </ActionButton>
  )
}

/**
 * The caption says "them" when the owner's name is not known, because "Sends the owner" is
 * replaced by a pronoun there while the button keeps the fallback words.
 */
function RemindButton({ owner, busy, onRemind, caption = true }: PayoutBodyProps & { caption?: boolean }) {
  return (
    <div className="kivo-payments-settings__act">
      <ActionButton look="filled" busy={busy} onClick={onRemind}>
        Remind {owner}
      </ActionButton>
      {caption && <small>Sends {known(owner) ? owner : 'them'} a notification. Once a day.</small>}
    </div>
  )
}

/** The owner goes on at the processor's; an admin can only ask them to. */
const ContinueButton = (props: PayoutBodyProps) =>
  props.role === 'owner' ? (
    <StripeButton busy={props.busy} onClick={props.onOpenForm}>
      Continue in Stripe
    </StripeButton>
  ) : (
    <RemindButton {...props} />
  )

/**
 * Pairs of term and explanation, listed in this order. The term is also the React key, so it must
 * stay unique.
 */
const ASKED = [
  ['Business details', 'Legal name, address and tax ID. Kivo fills in what it already knows.'],
  ['About you', 'Your name, date of birth, home address and the last 4 digits of your SSN. Sometimes a photo ID.'],
  ['Bank account', 'Where Stripe sends your money.'],
  ['Statement name', 'The short name clients see on their bank statement, like WILLOW THERAPY.'],
]

function DetailsStep(props: PayoutBodyProps) {
  const { account, state, role, owner, busy, polling, onSetUp, onOpenForm, onDone } = props
  // No role check is needed: payoutStateOf gives 'waiting' only to an owner who has the form open.
  // The form can be opened again from here in case the browser tab was closed.
  if (state === 'waiting')
    return (
      <PayoutPath step={1} title="Finish in your browser">
        <p className="kivo-payments-settings__wait">
          <KivoLoader size={20} decorative />
          Stripe’s form is open in your browser. This page updates on its own when you’re done.
        </p>
        <div className="kivo-payments-settings__buttons">
          <ActionButton look="filled" busy={polling} onClick={onDone}>
            I’m done
          </ActionButton>
          <LinkButton disabled={busy} onClick={onOpenForm}>
            Open Stripe again
          </LinkButton>
        </div>
      </PayoutPath>
    )
  if (state === 'continue_setup') {
    // The words depend on the role and the owner's name, while the facts below come straight from
    // the counts. The title and the facts therefore agree on how many things are due.
    const words = continueSetupWords(account, role, owner)
    return (
      <PayoutPath step={1} title={words.title} needsYou>
        <p>{words.text}</p>
        <DueFacts {...account.requirements_due} />
        <ContinueButton {...props} />
      </PayoutPath>
    )
  }
  // Only 'not_set_up' is left at this point. For an admin that includes an account whose
  // onboarding the owner has begun but not finished.
  if (role === 'admin')
    return (
      <PayoutPath step={1} title={`${capitalize(owner)} adds these in Stripe`}>
        <p>Only the practice owner can set up payouts. It takes them about 10 minutes.</p>
        <RemindButton {...props} />
      </PayoutPath>
    )
  // The owner's first visit. This button calls onSetUp, whereas the later states reopen the form
  // through onOpenForm.
  return (
    <PayoutPath step={1} title="Add your details in Stripe">
      <p>Stripe sends client payments to your bank. It usually takes about 10 minutes.</p>
      <h4>Stripe will ask for</h4>
      <dl className="kivo-payments-settings__asked">
        {ASKED.map(([what, details]) => (
          <div key={what}>
            <dt>{what}</dt>
            <dd>{details}</dd>
          </div>
        ))}
      </dl>
      <div className="kivo-payments-settings__act">
        <StripeButton busy={busy} onClick={onSetUp}>
          Set up payouts in Stripe
        </StripeButton>
        <small>Opens in your browser</small>
      </div>
      <p className="kivo-payments-settings__quiet">
        Have a Stripe account already? Kivo makes a new one for Payments. You can use the same Stripe login.
      </p>
    </PayoutPath>
  )
}

function ChecksStep({ state }: PayoutBodyProps) {
  // Both states sit on step 2 and differ only in wording: a review by hand can take days, the
  // ordinary check minutes.
  const byHand = state === 'review'
  return (
    <PayoutPath step={2} title={byHand ? 'Stripe is reviewing your business' : 'Stripe is checking your details'}>
      <p className="kivo-payments-settings__wait">
        <KivoLoader size={20} decorative />
        {byHand
          ? 'Stripe checks some businesses by hand, like telehealth practices. This can take a few days. This page updates on its own.'
          : 'This usually takes a few minutes. You don’t need to do anything. This page updates on its own.'}
      </p>
    </PayoutPath>
  )
}

function DueFacts({ count, past_due_count }: PayoutAccountView['requirements_due']) {
  // A missing past due count is taken as 0, and the number is capped by the total. With count 2
  // and past_due_count 3 it shows 2, so the overdue part never exceeds the whole.
  const overdue = Math.min(past_due_count ?? 0, count)
  // With nothing due the list is left out altogether, so no "0 things to add" appears.
  if (count === 0) return null
  return (
    <ul className="kivo-payments-settings__facts">
      <li>
        <strong>{count}</strong> {count === 1 ? 'thing to add' : 'things to add'}
      </li>
      {overdue > 0 && (
        <li data-tone="attention">
          <strong>{overdue}</strong> already past due
        </li>
      )}
    </ul>
  )
}

/**
 * Mirrors the states that PayoutBody handles before it gets to Standing. A state added to
 * PayoutState lands here unless it is excluded, and then needs its own case in the switch.
 */
type StandingState = Exclude<PayoutState, 'not_set_up' | 'waiting' | 'continue_setup' | 'checking' | 'review'>

/** An account that has been through the steps. */
function Standing(props: PayoutBodyProps & { state: StandingState }) {
  const { account, state, role, owner, busy, justReady, checkAgain, onOpenForm, onNavigate } = props
  // Falsy when there is no notice, in which case React draws nothing in its place.
  const representative = account.representative_notice && (
    <p className="kivo-payments-settings__quiet">{account.representative_notice}</p>
  )
  // Used where Stripe's form can't help: a lost connection and a rejection. It is the same for
  // both roles.
  const support = (
    <ActionButton look="filled" onClick={() => onNavigate('/help')}>
      Contact support
    </ActionButton>
  )
  switch (state) {
    // The loader's drawing moves only if the account became ready while the page was open;
    // otherwise it stands still in its finished form.
    case 'ready':
      return (
        <>
          <div className="kivo-payments-settings__state">
            <KivoLoader variant="trace" state="done" size={64} still={!justReady} decorative />
            <h3>Your payouts are set up</h3>
            <p>Stripe sends what clients pay to your bank.</p>
            {representative}
          </div>
          <AccountRows account={account} to="To" />
        </>
      )
    // The title from needsInfoWords already carries the count and the deadline, so the due facts
    // are not repeated here.
    case 'needs_info':
      return (
        <>
          <State tone="attention" {...needsInfoWords(account, role, owner)}>
            {representative}
            <ContinueButton {...props} />
          </State>
          <AccountRows account={account} />
        </>
      )
    // With charges on, the heading says that payouts are paused, so the row is forced to "Paused"
    // even if payouts_enabled is true. With charges off, the row follows payouts_enabled alone.
    case 'paused':
      return (
        <>
          <State tone="attention" {...pausedWords(account)}>
            <DueFacts {...account.requirements_due} />
            <ContinueButton {...props} />
          </State>
          <AccountRows account={account} paused={account.charges_enabled} />
        </>
      )
    case 'disconnected':
      return (
        <State
          tone="urgent"
          title="Kivo is no longer connected to your Stripe account"
          text="Clients can’t pay you through Kivo until it’s connected again. Our support team can help."
        >
          {support}
        </State>
      )
    case 'rejected':
      return (
        <State
          tone="urgent"
          title="Stripe couldn’t approve payments for this business"
          text="Stripe makes this decision, not Kivo. Contact support and we’ll help you understand your options."
        >
          {support}
        </State>
      )
    // Has no tone and so no tag, since it isn't known whether anything is needed. An admin gets
    // the reminder without its caption, next to the link that reads the account again.
    case 'unknown':
      return (
        <State
          title="We can’t tell where your Stripe setup is"
          text="Stripe sent an update Kivo doesn’t recognize yet. Open Stripe to see your account, or check again in a minute."
        >
          <div className="kivo-payments-settings__buttons">
            {role === 'owner' ? (
              <StripeButton busy={busy} onClick={onOpenForm}>
                Open Stripe
              </StripeButton>
            ) : (
              <RemindButton {...props} caption={false} />
            )}
            {checkAgain}
          </div>
        </State>
      )
  }
}

interface StateProps {
  /**
   * Chooses the tag: 'urgent' reads "Stopped", 'attention' reads "Needs you", and without a tone
   * there is no tag.
   */
  tone?: 'attention' | 'urgent'
  title: string
  text: string
  children: ReactNode
}

const State = ({ tone, title, text, children }: StateProps) => (
  <div className="kivo-payments-settings__state">
    {tone && <StatusTag tone={tone}>{tone === 'urgent' ? 'Stopped' : 'Needs you'}</StatusTag>}
    <h3>{title}</h3>
    <p>{text}</p>
    {children}
  </div>
)

interface AccountRowsProps {
  account: PayoutAccountView
  /**
   * The words before the payout method. The 'ready' view uses the short form, the others the one
   * that also says payouts are on.
   */
  to?: 'To' | 'On, to'
  /**
   * Overrides payouts_enabled in one direction only: it can turn the row to "Paused" but never to
   * on.
   */
  paused?: boolean
}

function AccountRows({ account, to = 'On, to', paused = false }: AccountRowsProps) {
  const { charges_enabled, payouts_enabled, payout_method_hint: hint, set_up_by_name } = account
  // With the hint "bank 1234" this gives "On, to bank 1234", or "To bank 1234" when 'To' is
  // passed. Without a hint it is just "On".
  const payouts = hint ? `${to} ${hint}` : 'On'
  return (
    <SettingsSection>
      <SettingsRow
        label="Payments"
        value={charges_enabled ? 'On at Stripe' : 'Off. Stripe takes no payments for you yet.'}
      />
      <SettingsRow label="Payouts" value={paused || !payouts_enabled ? 'Paused' : payouts} />
      {set_up_by_name && <SettingsRow label="Set up by" value={set_up_by_name} />}
    </SettingsSection>
  )
}
