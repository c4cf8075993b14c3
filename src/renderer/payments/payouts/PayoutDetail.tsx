/*
 * Loads one payout and shows its breakdown as far as the figures bear it out. The read settles
 * into a refusal, a failure, a skeleton or the article, checked in that order. In the article, a
 * manual payout only points to Stripe; otherwise the items are listed, and addsUp decides whether
 * totals follow them or a note about missing items comes first.
 */
import './payoutDetail.css'
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readPayments } from '#renderer/payments/paymentCalls.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import type { PayoutRecord } from '#shared/practice/payments.ts'
import { timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'

import {
  addsUp,
  askOwnerWords,
  bankWords,
  itemRows,
  lineRows,
  longDay,
  PAYOUTS_COPY as COPY,
  statusWords,
  stripePayout,
  type PayoutsRole,
} from './payoutWords.ts'

export interface PayoutDetailProps {
  payoutId: string
  role: PayoutsRole
  ownerFirstName: string | null
  onClose: () => void
}

export function PayoutDetail({ payoutId, role, ownerFirstName, onClose }: PayoutDetailProps) {
  // The id is part of the key, so that one payout's data isn't taken for another's.
  const read = useLoad({
    key: ['payments', 'payout', payoutId],
    load: async () => {
      const { payout } = await readPayments(() => window.kivo.payments.payouts.get(payoutId))
      // Stamped when the read succeeds, so "Last updated" tells the age of the data on screen and
      // not the time of a later failed attempt.
      return { payout, at: Date.now() }
    },
  })
  const openLink = useOpenLink()
  const close = <LinkButton onClick={onClose}>Close</LinkButton>
  const retry = <LinkButton onClick={() => void read.reload()}>{COPY.retry}</LinkButton>

  // readPayments throws the refusal's code as the error message, hence the comparison with a code.
  // This stands before the general failure, which would offer a retry and announce an alert.
  if (read.error?.message === 'NOT_ALLOWED')
    return (
      <p className="kivo-payout-detail__line">
        {COPY.notYours} {close}
      </p>
    )
  if (read.failed)
    return (
      <p className="kivo-payout-detail__line" role="alert">
        {COPY.detailFailed} {retry} {close}
      </p>
    )
  if (!read.data) return <SkeletonList rows={3} label="Loading the payout" />

  const { payout, at } = read.data
  // Used by both the manual and the incomplete note: a link for the owner, and for an admin the
  // words about whom to ask.
  const inStripe =
    role === 'owner' ? (
      <LinkButton onClick={() => openLink(stripePayout(payoutId))}>{COPY.openInStripe}</LinkButton>
    ) : (
      askOwnerWords(ownerFirstName)
    )
  return (
    <article className="kivo-payout-detail">
      <header className="kivo-payout-detail__head">
        <h2>{moneyWords(payout.amount_cents)}</h2>
        {close}
      </header>
      <p>{dots(longDay(payout.arrival_date), bankWords(payout.bank_last4), statusWords(payout))}</p>
      {read.stale && (
        <p role="status">
          Last updated {timeLabel(at)}. {retry}
        </p>
      )}
      {payout.manual ? (
        <p>
          {COPY.manual} {inStripe}
        </p>
      ) : (
        <>
          {!addsUp(payout) && (
            <p>
              {COPY.incomplete} {inStripe}
            </p>
          )}
          <Items items={payout.items} />
          {addsUp(payout) && <Totals payout={payout} />}
        </>
      )}
    </article>
  )
}

/**
 * Also shown when the payout doesn't add up, below the note that says so. Without items there is
 * no table, so no bare header row appears. Rows are keyed by index because an ItemRow carries no
 * id.
 */
function Items({ items }: Pick<PayoutRecord, 'items'>) {
  if (items.length === 0) return null
  return (
    <div className="kivo-payout-detail__scroll">
      <table className="kivo-payout-detail__items">
        <thead>
          <tr>
            {['Item', 'Client', 'Amount', 'Stripe fee', 'Kivo fee', 'Net'].map((head) => (
              <th key={head} scope="col">
                {head}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {itemRows(items).map(({ label, client, amount, stripeFee, kivoFee, net }, index) => (
            <tr key={index}>
              <td>{label}</td>
              <td>{client}</td>
              <td>{amount}</td>
              <td>{stripeFee}</td>
              <td>{kivoFee}</td>
              <td>{net}</td>
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}

/**
 * Rendered only when addsUp holds, which means lines isn't null and the rows sum to the deposit
 * below them. With 1000 in payments, −30 in fees and 300 from elsewhere, the deposit is 1270; zero
 * lines can be left out without changing that.
 */
function Totals({ payout }: { payout: PayoutRecord }) {
  return (
    <dl className="kivo-payout-detail__totals">
      {lineRows(payout.lines).map(({ key, label, cents }) => (
        <div key={key}>
          <dt>{dots(label, key === 'other_stripe_payments_cents' ? COPY.otherStripeNote : null)}</dt>
          <dd>{moneyWords(cents)}</dd>
        </div>
      ))}
      <div className="kivo-payout-detail__sum">
        <dt>Deposited to {bankWords(payout.bank_last4)}</dt>
        <dd>{moneyWords(payout.amount_cents)}</dd>
      </div>
    </dl>
  )
}
