/*
 * Draws the day as one time spine, with what waits above the now line and the visits ahead below
 * it. DaySpine passes a deferred copy of the day to the memoized Rows, which merges needs and
 * faxes into one sorted list and sets the other groups around it in a fixed order. The order
 * chosen for that list lives in a store outside the components. Callbacks are made stable here
 * because the need rows compare their props to decide whether to redraw.
 */
import { memo, useDeferredValue } from 'react'

import { createStore, useStore } from '#renderer/data/kept/createStore.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { SegmentedControl } from '#ui/SegmentedControl.tsx'
import { NowLine } from '#ui/spine/NowLine.tsx'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { AiRow, ClosedRow, EmergencyRow, VisitSpineRow } from './dayRows.tsx'
import { FaxRow } from './FaxRow.tsx'
import { LostNumberRow } from './LostNumberRow.tsx'
import { contactOf, detailFor, NeedRow, reachable, titleOf } from './NeedRow.tsx'
import { TODAY_COPY } from './todayCopy.ts'
import { asOfLabel, nowLabel } from './todayRules.ts'
import type { Today } from './useToday.ts'

/**
 * Both the length above which the order control appears and the number of waiting rows drawn in
 * the first pass.
 */
const FIRST_SCREEN_ROWS = 20

const ORDERS = [
  { value: 'newest', label: 'Newest first' },
  { value: 'longest', label: 'Longest wait first' },
] as const

/** After days away the list is long, and whoever has waited longest would be at its end. */
const waitingOrder = createStore<(typeof ORDERS)[number]['value']>('newest')

/** What waits, then the present moment, then the visits ahead. The list can be long, so it follows in the background. */
export function DaySpine({ today }: { today: Today }) {
  // Works only together with memo on Rows: the urgent render still passes the old day, so Rows is
  // skipped, and the new day is drawn in a background render.
  return <Rows today={useDeferredValue(today)} />
}

const Rows = memo(function Rows({ today }: { today: Today }) {
  const { context, data, asOf } = today
  const caughtUp = today.state === 'caught-up'
  // NeedRow compares these with ===, so a callback that changed on each render would redraw every
  // row. A new `now` does redraw them all.
  const shared = {
    now: context.now,
    canText: context.names.canText,
    onNavigate: useStableCallback(context.onNavigate),
    onOpenContact: useStableCallback(context.onOpenContact),
    onDone: useStableCallback(today.commitDone),
  }
  // Only needs and faxes count: 12 needs and 8 faxes make 20, which is not long, and one more
  // brings up the control.
  const isLong = today.need.spine.length + today.faxes.rows.length > FIRST_SCREEN_ROWS
  const order = useStore(waitingOrder)
  // The stored choice counts only while its control is visible. Once the list is back to 20 rows
  // it runs newest first, and the choice applies again if it grows.
  const longestFirst = isLong && order === 'longest'
  const waiting = [
    ...today.need.spine.map((row) => {
      // The time shown is also the time sorted by, so the labels run in the same order as the
      // rows. Faxes use createdAt in both orders.
      const at = longestFirst ? row.since : row.at
      const node = (
        <NeedRow
          key={row.key}
          at={at}
          row={reachable(row, context)}
          title={titleOf(row, context)}
          detail={detailFor(row, context, at)}
          contact={contactOf(row, context)}
          {...shared}
        />
      )
      return { at, node }
    }),
    ...today.faxes.rows.map((fax) => ({
      at: fax.createdAt,
      node: <FaxRow key={fax.id} fax={fax} context={context} />,
    })),
  ].toSorted((one, other) => (longestFirst ? one.at - other.at : other.at - one.at))
  // The first screenful is drawn at once and the rest in the background.
  const room = useDeferredValue(Infinity, FIRST_SCREEN_ROWS)

  // Only the waiting list is cut, and after sorting, so the first 20 are the top of the chosen
  // order. Later `room` is Infinity and slice returns everything.
  return (
    <div>
      {isLong && (
        <div className="kivo-today__order">
          <SegmentedControl options={ORDERS} value={order} onChange={waitingOrder.set} aria-label="Order" />
        </div>
      )}
      <TimeSpine aria-label={caughtUp ? TODAY_COPY.laterToday : TODAY_COPY.title}>
        {today.lostNumbers.map((lost) => (
          <LostNumberRow key={lost.id} lost={lost} context={context} />
        ))}
        {today.e911.spine.map((row) => (
          <EmergencyRow key={row.key} row={row} context={context} />
        ))}
        {today.closedRows.map((row) => (
          <ClosedRow key={row.key} row={row} reopen={today.closed.reopen} />
        ))}
        {today.unreached.rows}
        {waiting.slice(0, room).map(({ node }) => node)}
        {today.inquiries.rows}
        {today.opening.rows}
        {today.aiRows.map((row) => (
          <AiRow key={row.key} row={row} context={context} />
        ))}
        <NowLine
          time={nowLabel(asOf ?? context.now)}
          label={asOf ? `As of ${asOfLabel(asOf, context.now)}` : caughtUp ? TODAY_COPY.laterToday : 'Now'}
        />
        {today.visits.map((row) => (
          <VisitSpineRow key={row.key} row={row} context={context} />
        ))}
      </TimeSpine>
      {data.visitsFailed && (
        <p className="kivo-today__note" role="status">
          {today.visits.length > 0 ? 'Some visits couldn’t load. ' : 'Visits couldn’t load. '}
          <LinkButton onClick={data.refresh}>{TODAY_COPY.retry}</LinkButton>
        </p>
      )}
    </div>
  )
})
