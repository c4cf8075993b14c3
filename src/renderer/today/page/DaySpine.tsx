import { useDeferredValue } from 'react'

import { LinkButton } from '#ui/LinkButton.tsx'
import { NowLine } from '#ui/spine/NowLine.tsx'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { AiRow, ClosedRow, EmergencyRow, VisitSpineRow } from './dayRows.tsx'
import { FaxRow } from './FaxRow.tsx'
import { detailFor, NeedRow, reachable, titleOf } from './NeedRow.tsx'
import { TODAY_COPY } from './todayCopy.ts'
import { asOfLabel, nowLabel } from './todayRules.ts'
import type { Today } from './useToday.ts'

const FIRST_SCREEN_ROWS = 20

/** What waits, then the present moment, then the visits ahead. */
export function DaySpine({ today }: { today: Today }) {
  const { context, data, asOf } = today
  const caughtUp = today.state === 'caught-up'
  const shared = {
    now: context.now,
    onNavigate: useStableCallback(context.onNavigate),
    onOpenContact: useStableCallback(context.onOpenContact),
    onDone: useStableCallback(today.commitDone),
  }
  const waiting = [
    ...today.need.spine.map((row) => ({
      at: row.at,
      node: (
        <NeedRow
          key={row.key}
          row={reachable(row, context)}
          title={titleOf(row, context)}
          detail={detailFor(row, context)}
          {...shared}
        />
      ),
    })),
    ...today.faxes.rows.map((fax) => ({
      at: fax.createdAt,
      node: <FaxRow key={fax.id} fax={fax} context={context} />,
    })),
  ].toSorted((one, other) => other.at - one.at)
  // The first screenful is drawn at once and the rest in the background.
  const room = useDeferredValue(Infinity, FIRST_SCREEN_ROWS)

  return (
    <div>
      <TimeSpine aria-label={caughtUp ? TODAY_COPY.laterToday : TODAY_COPY.title}>
        {today.e911.spine.map((row) => (
          <EmergencyRow key={row.key} row={row} context={context} />
        ))}
        {today.closedRows.map((row) => (
          <ClosedRow key={row.key} row={row} reopen={today.closed.reopen} />
        ))}
        {waiting.slice(0, room).map(({ node }) => node)}
        {today.inquiries.rows}
        {today.opening.row}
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
}
