/*
 * Shows the list of payouts beside the one selected. PayoutsView settles the role first, and
 * Payouts then reads the list and the account, whose data together decide the banners. usePayouts
 * keeps all pages in the one cached list: the first read fills it and "Load more" appends to it
 * through list.set. The selection comes from outside, so opening or closing a payout only calls
 * onSelect.
 */
import { useOpenLink } from '#renderer/data/kept/useOpenLink.ts'

import './payouts.css'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { PaymentsPanes } from '#renderer/payments/page/PaymentsPanes.tsx'
import { askPayments, readPayments } from '#renderer/payments/paymentCalls.ts'
import type { PaymentsViewProps } from '#renderer/payments/requests/RequestsView.tsx'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import type { PayoutSummary } from '#shared/practice/payments.ts'
import { timeLabel } from '#shared/time/day.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { PayoutBanners } from './PayoutBanners.tsx'
import { PayoutDetail } from './PayoutDetail.tsx'
import {
  bankWords,
  bannersFor,
  nextPayoutSentence,
  PAYOUTS_COPY as COPY,
  payoutsRole,
  shortDay,
  statusWords,
  STRIPE_PAYOUTS,
  type PayoutsRole,
} from './payoutWords.ts'
import { usePayoutAccount } from './usePayoutAccount.ts'

/**
 * Called without a cursor, so it reads from the start of the list. The time is kept with the data
 * for the "Last updated" note.
 */
async function readPayouts() {
  const answer = await readPayments(() => window.kivo.payments.payouts.list())
  return { ...answer, at: Date.now() }
}

/**
 * Pairs the list with the action that extends it. The cursor is passed in at the press, so the
 * action can later tell whether the list it was meant for is still there.
 */
function usePayouts() {
  const list = useLoad({ key: ['payments', 'payouts'], load: readPayouts, live: { pollMs: false } })
  const more = useAction(async (cursor: string) => {
    const answer = await askPayments(() => window.kivo.payments.payouts.list(cursor))
    // Leaves rows and cursor as they were, so the button stays and the same page can be asked for
    // again. askPayments has already noted the refusal.
    if (answer.failure) return
    const { rows: more, next_cursor } = answer.result
    list.set((current) => {
      // A reload may have started the list over meanwhile.
      if (current.next_cursor !== cursor) return current
      // Pages can overlap when payouts are added between reads. With po_1 and po_2 known, a page
      // of po_2 and po_3 adds only po_3, which also keeps the row keys unique.
      const known = new Set(current.rows.map(({ id }) => id))
      const rows = [...current.rows, ...more.filter(({ id }) => !known.has(id))]
      // Only rows and cursor change. The next payout, the balance and the time stay those of the
      // first read, so "Last updated" doesn't move when a page is added.
      return { ...current, rows, next_cursor }
    })
  })

  return { list, more }
}

/** The money on its way to the practice's bank. Whatever changes it happens at the processor's. */
export function PayoutsView({ capability, ...selection }: PaymentsViewProps) {
  const role = payoutsRole(capability)
  // Without the right to see totals there is no role and nothing renders. Since the hooks that
  // read payouts sit in Payouts, no such read starts either.
  return role && <Payouts role={role} {...selection} />
}

function Payouts({ role, selectedId, onSelect }: Omit<PaymentsViewProps, 'capability'> & { role: PayoutsRole }) {
  const { list, more } = usePayouts()
  const { account, ownerFirstName } = usePayoutAccount(role)
  const openLink = useOpenLink()
  const { data } = list
  const isOwner = role === 'owner'
  // Undefined before the first read and empty after the last page; in both cases the "Load more"
  // button is left out.
  const cursor = data?.next_cursor
  const retry = <LinkButton onClick={() => void list.reload()}>{COPY.retry}</LinkButton>

  // Data and a stale note can stand together, so older rows remain readable while a retry is
  // offered. The footer is outside these conditions and shows even when loading failed.
  const shown = (
    <div className="kivo-payouts">
      <PayoutBanners banners={bannersFor(data, account)} role={role} ownerFirstName={ownerFirstName} />
      {data && list.stale && (
        <p className="kivo-payouts__note" role="status">
          Last updated {timeLabel(data.at)}. {retry}
        </p>
      )}
      {list.loading && <SkeletonList label="Loading payouts" />}
      {list.failed && (
        <p role="alert">
          {COPY.loadFailed} {retry}
        </p>
      )}
      {data && (
        <>
          {data.next_payout && <p>{nextPayoutSentence(data)}</p>}
          {data.rows.length === 0 && !data.next_payout && <p className="kivo-payouts__note">{COPY.firstPayout}</p>}
          {data.rows.length === 0 ? (
            <p className="kivo-payouts__note">{COPY.empty}</p>
          ) : (
            <ul className="kivo-payouts__rows">
              {data.rows.map((row) => (
                <li key={row.id}>
                  <PayoutRow row={row} selected={row.id === selectedId} onOpen={() => onSelect(row.id)} />
                </li>
              ))}
            </ul>
          )}
          {cursor && (
            <ActionButton busy={more.busy} onClick={() => more.run(cursor)}>
              {COPY.loadMore}
            </ActionButton>
          )}
        </>
      )}
      <footer className="kivo-payouts__foot">
        {isOwner && <LinkButton onClick={() => openLink(STRIPE_PAYOUTS)}>{COPY.managePayouts}</LinkButton>}
        <p>{COPY.taxAndTeam}</p>
      </footer>
    </div>
  )

  // The detail is keyed by the selected id, so choosing another payout mounts a fresh one instead
  // of carrying state over.
  return (
    <PaymentsPanes
      selectedId={selectedId}
      wide="detail"
      listLabel="Payouts"
      list={shown}
      detailLabel="Payout detail"
      detail={
        selectedId !== null && (
          <PayoutDetail
            key={selectedId}
            payoutId={selectedId}
            role={role}
            ownerFirstName={ownerFirstName}
            onClose={() => onSelect(null)}
          />
        )
      }
    />
  )
}

interface PayoutRowProps {
  row: PayoutSummary
  selected: boolean
  onOpen: () => void
}

/**
 * The first span stays in place even without a dot, so each row has the same five cells. Passing
 * undefined for aria-current leaves the attribute off rows that aren't selected.
 */
function PayoutRow({ row, selected, onOpen }: PayoutRowProps) {
  return (
    <button type="button" className="kivo-payouts__row" aria-current={selected || undefined} onClick={onOpen}>
      <span>{row.status === 'failed' && <StatusDot tone="attention" />}</span>
      <span className="kivo-payouts__day">{shortDay(row.arrival_date) || '—'}</span>
      <span className="kivo-payouts__status">{statusWords(row)}</span>
      <span className="kivo-payouts__bank">{bankWords(row.bank_last4)}</span>
      <span className="kivo-payouts__amount">{moneyWords(row.amount_cents)}</span>
    </button>
  )
}
