/*
 * Shows one payment request in full beside the list. A record that the list already holds is used
 * as it is; otherwise the request is read by its id and read anew when payments change. Until
 * there is a record, the pane shows a skeleton, or the reason why the read failed. The facts are
 * then drawn from the record, leaving out those that don't apply.
 */
import './requestDetail.css'
import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { readPayments } from '#renderer/payments/paymentCalls.ts'
import { moneyWords } from '#shared/practice/moneyWords.ts'
import type { PaymentRequestRow } from '#shared/practice/payments.ts'
import { formatDate, timeLabel } from '#shared/time/day.ts'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'

import { errorWords, REQUESTS_COPY as COPY } from './requestsCopy.ts'
import { amountCell, clientCell, itemWords, statusLook, timeIn } from './requestWords.ts'

export interface RequestDetailProps {
  requestId: string
  /** The request as the list shows it; one that isn't there is read by itself. */
  listed: PaymentRequestRow | undefined
  /**
   * The status is worked out as of this time, which the caller also gives to the rows, so the list
   * and the detail agree on it.
   */
  asOf: number
}

export function RequestDetail({ requestId, listed, asOf }: RequestDetailProps) {
  // The hook has to run on each render, so enabled is what holds the read back while the list
  // supplies the record.
  const own = useLoad({
    key: ['payments', 'request', requestId],
    load: async () => (await readPayments(() => window.kivo.payments.get(requestId))).request,
    live: { pollMs: false, subscribe: (changed) => window.kivo.payments.onChanged(changed) },
    enabled: listed === undefined,
  })
  // The list's record goes first, so an earlier read of the same request can't hide what the row
  // now shows.
  const record = listed ?? own.data
  if (record) return <Facts record={record} asOf={asOf} />
  if (!own.failed) return <SkeletonList rows={3} label="Loading the request" />
  // The error's message carries a code, not words for the reader. NOT_ALLOWED gets a plain line
  // without a retry; other codes are put into words by errorWords and can be tried again.
  const code = own.error?.message
  if (code === 'NOT_ALLOWED') return <p className="kivo-text-muted">{COPY.gone}</p>
  return <LoadError what="request" title={COPY.detailFailed} text={errorWords(code)} onRetry={own.reload} />
}

function Facts({ record, asOf }: { record: PaymentRequestRow; asOf: number }) {
  const client = clientCell(record)
  const look = statusLook(record, asOf)
  const when = (time: string | null) => {
    const at = timeIn(time)
    return at === null ? null : `${formatDate(at, 'date')}, ${timeLabel(at)}`
  }
  // A null value leaves its line out, and the label is the React key, so labels must differ. A
  // paid request shows no expiry unless its status is expired, and a tip of 0 is left out just
  // like a missing one.
  const facts: [label: string, value: string | null][] = [
    ['For', itemWords(record).join('\n')],
    ['Number', record.number],
    ['Requested', when(record.created_at)],
    ['Paid', when(record.paid_at)],
    ['Expires', record.status === 'expired' || !record.paid_at ? when(record.expires_at) : null],
    ['Tip', record.tip_cents ? moneyWords(record.tip_cents) : null],
  ]
  return (
    <article className="kivo-request-detail">
      <h2 className="kivo-text-heading">{client.name}</h2>
      {client.sub && <p className="kivo-text-muted">{client.sub}</p>}
      <p className="kivo-request-detail__amount">{amountCell(record)}</p>
      <StatusTag tone={look.dot ?? (look.check ? 'tint' : 'neutral')}>{look.words}</StatusTag>
      <dl className="kivo-request-detail__facts">
        {facts.map(([label, value]) =>
          value === null ? null : (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{value}</dd>
            </div>
          ),
        )}
      </dl>
    </article>
  )
}
