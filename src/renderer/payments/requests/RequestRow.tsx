/*
 * Draws one request as a row of the list, placed by its distance from the top. A click or key on
 * the row opens the request, while the button in its last cell sends or reminds without opening
 * it. Which action is offered, and the words and tone of the status, come from helpers that judge
 * the record as of a given time. The outcome of an action comes back as a note: a success takes
 * the button's place, and an error stands beside it.
 */
import type { PaymentRequestRow } from '#shared/practice/payments.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { cx } from '#ui/cx.ts'
import { onActivateKey } from '#ui/onActivateKey.ts'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { REQUESTS_COPY as COPY } from './requestsCopy.ts'
import { amountCell, clientCell, dateCell, forCell, rowAction, statusLook, type SendKind } from './requestWords.ts'
import type { RowNote } from './useRowActions.ts'

export interface RequestRowProps {
  record: PaymentRequestRow
  asOf: number
  canSend: boolean
  selected: boolean
  busy: boolean
  /**
   * The outcome of the last action on this request, if there was one. Its kind tells which action
   * it belongs to.
   */
  note: RowNote | undefined
  offline: boolean
  /** In pixels below the top of the list. */
  top: number
  onOpen: (requestId: string) => void
  onAction: (record: PaymentRequestRow, kind: SendKind) => void
}

/**
 * What the row doesn't use by name is gathered in own and handed on to QuickAction as it is.
 */
export function RequestRow({ record, asOf, selected, top, onOpen, ...own }: RequestRowProps) {
  const look = statusLook(record, asOf)
  const client = clientCell(record)
  const open = onActivateKey(() => onOpen(record.id))
  // Once the request has moved on, a failed action no longer matters.
  const isPending = own.note?.kind === rowAction(record, asOf, true).kind
  // An error shows just as long as the row would still offer the action that failed. If a reminder
  // failed and the record now calls for another kind, the old text goes. The kind is asked for
  // with canSend as true, so losing the right to send doesn't by itself hide the error.
  const problem = own.note?.tone === 'error' && isPending ? own.note.text : null
  // Keys pressed on the inner button bubble up to here, so the key handler compares target with
  // currentTarget; without that, pressing a key on the button could open the request as well.
  return (
    <div
      role="row"
      tabIndex={0}
      aria-selected={selected}
      className={cx(
        'kivo-payreq__row',
        selected && 'kivo-payreq__row--selected',
        problem !== null && 'kivo-payreq__row--problem',
      )}
      style={{ transform: `translateY(${top}px)` }}
      // The button under a double click is gone by the second one, which isn't meant for the row.
      onClick={({ detail }) => detail < 2 && onOpen(record.id)}
      onKeyDown={(event) => event.target === event.currentTarget && open(event)}
    >
      <span role="cell" className="kivo-payreq__gutter">
        {look.dot && <StatusDot tone={look.dot} label={look.words} />}
      </span>
      <span role="cell" className="kivo-payreq__client">
        <strong title={client.name} data-missing={client.missing || undefined}>
          {client.name}
        </strong>
        {client.sub && <small title={client.sub}>{client.sub}</small>}
      </span>
      <span role="cell" className="kivo-payreq__for" title={forCell(record)}>
        {forCell(record)}
      </span>
      <span role="cell" className="kivo-payreq__amount">
        {amountCell(record)}
      </span>
      <span role="cell" className="kivo-payreq__status" title={look.words} data-tone={look.dot}>
        {look.check && <span aria-hidden>✓ </span>}
        {look.words}
      </span>
      <span role="cell" className="kivo-payreq__date">
        {dateCell(record, asOf)}
      </span>
      <span role="cell" className="kivo-payreq__action">
        <QuickAction record={record} asOf={asOf} name={client.name} {...own} />
        {problem !== null && (
          <span className="kivo-text-cut kivo-payreq__problem" role="alert" title={problem}>
            {problem}
          </span>
        )}
      </span>
    </div>
  )
}

type QuickActionProps = Pick<RequestRowProps, 'record' | 'asOf' | 'canSend' | 'busy' | 'note' | 'offline' | 'onAction'>

function QuickAction({
  record,
  asOf,
  canSend,
  busy,
  note,
  offline,
  onAction,
  name,
}: QuickActionProps & { name: string }) {
  // This comes before the action is looked up, so a success stays readable even if the record
  // would already offer something else.
  if (note?.tone === 'done') return <span role="status">{note.text}</span>
  const action = rowAction(record, asOf, canSend)
  if (action.kind === 'none') return null
  const { kind, label } = action
  // A request that was already reminded has words but nothing to press. With this case and none
  // gone, the kind is one that onAction accepts.
  if (kind === 'reminded') return <span className="kivo-payreq__quiet">{label}</span>
  return (
    <ActionButton
      look="quiet"
      disabled={busy || offline}
      title={offline ? COPY.offline : undefined}
      aria-label={`${label}, ${name}`}
      onClick={(event) => {
        // Without this the click would reach the row too and open the request.
        event.stopPropagation()
        onAction(record, kind)
      }}
    >
      {busy ? '…' : label}
    </ActionButton>
  )
}
