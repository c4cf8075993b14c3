import { LinkButton } from '#ui/LinkButton.tsx'
import { NowLine } from '#ui/spine/NowLine.tsx'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'

import { AiRow, ClosedRow, EmergencyRow, VisitSpineRow } from './dayRows.tsx'
import { FaxRow } from './FaxRow.tsx'
import { NeedRow } from './NeedRow.tsx'
import { TODAY_COPY } from './todayCopy.ts'
import { nowLabel } from './todayRules.ts'
import type { Today } from './useToday.ts'

/** What waits, then the present moment, then the visits ahead. `asOf` is set while the computer is offline. */
export function DaySpine({ today, asOf }: { today: Today; asOf: string | null }) {
  const { context, data } = today
  const caughtUp = today.state === 'caught-up'
  const waiting = [
    ...today.need.spine.map((row) => ({
      at: row.at,
      node: <NeedRow key={row.key} row={row} context={context} onDone={today.commitDone} />,
    })),
    ...today.faxes.rows.map((fax) => ({
      at: fax.createdAt,
      node: <FaxRow key={fax.id} fax={fax} context={context} />,
    })),
  ].toSorted((one, other) => other.at - one.at)

  return (
    <div>
      <TimeSpine aria-label={caughtUp ? TODAY_COPY.laterToday : TODAY_COPY.title}>
        {today.e911.spine.map((row) => (
          <EmergencyRow key={row.key} row={row} context={context} />
        ))}
        {today.closedRows.map((row) => (
          <ClosedRow key={row.key} row={row} reopen={today.closed.reopen} />
        ))}
        {waiting.map(({ node }) => node)}
        {today.opening.row}
        {today.aiRows.map((row) => (
          <AiRow key={row.key} row={row} context={context} />
        ))}
        <NowLine
          time={asOf ?? nowLabel(context.now)}
          label={asOf ? `As of ${asOf}` : caughtUp ? TODAY_COPY.laterToday : 'Now'}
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
