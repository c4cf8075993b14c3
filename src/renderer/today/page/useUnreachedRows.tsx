import { useState } from 'react'

import { useLoad } from '#renderer/data/useLoad.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive, type ScheduleItem } from '#renderer/data/visits/scheduleItems.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { spineWhen } from '#renderer/today/day/dayModel.ts'
import type { Unreached } from '#renderer/today/useUnreached.ts'
import { apptInZone, DAY_MS, dayOf, MINUTE_MS } from '#shared/day.ts'
import type { LineRecord } from '#shared/lines.ts'
import type { UnreachedByGroup } from '#shared/messages.ts'
import { formatPhone, samePhone } from '#shared/phone.ts'
import { dots, peopleCount } from '#shared/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { MessageGroupIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

const DAYS_AHEAD = 14
const NONE: ScheduleItem[] = []

/** One row for each group text that didn't reach everybody, and the dialog from which they are called. */
export function useUnreachedRows(
  { names, now, zone }: RowContext,
  lines: readonly LineRecord[],
  { groups, markDone }: Unreached,
) {
  const [opened, setOpened] = useState<UnreachedByGroup | null>(null)
  const { data: visits = NONE } = useLoad({
    key: ['schedule', 'unreachedVisits', dayOf(now), lines.map(({ id }) => id)],
    load: async () => (await readVisits(lines, { from: dayOf(now), to: dayOf(now + DAYS_AHEAD * DAY_MS) })).rows,
    enabled: groups.length > 0,
    freshMs: MINUTE_MS,
  })

  function nextVisitAt(phone: string): number {
    const ahead = visits.filter(
      ({ clientPhone, status, end }) => samePhone(clientPhone, phone) && isLive(status) && end > now,
    )
    return Math.min(...ahead.map(({ start }) => start))
  }

  /** Whoever has a visit comes first. */
  const peopleOf = ({ phones, created_at }: UnreachedByGroup) =>
    phones
      .map((phone) => ({ phone, name: names.saved(phone, created_at), visitAt: nextVisitAt(phone) }))
      .toSorted((one, other) => (one.visitAt < other.visitAt ? -1 : Number(one.visitAt > other.visitAt)))
      .map(({ phone, name, visitAt }) => ({
        phone,
        who: `${name ?? ''} ${formatPhone(phone)}`.trim(),
        visit: Number.isFinite(visitAt) && `visit ${apptInZone(visitAt, zone)}`,
      }))

  const current = opened && groups.find(({ ids }) => ids[0] === opened.ids[0])
  return {
    rows: groups.map((group) => (
      <SpineRow
        key={group.ids[0]}
        id={`unreached:${group.ids.join()}`}
        {...spineWhen(group.created_at, now)}
        status="attention"
        icon={MessageGroupIcon}
        title={`A group text didn’t reach ${peopleCount(group.phones.length)}`}
        subtitle={dots(...peopleOf(group).map(({ who, visit }) => (visit ? `${who}, ${visit}` : who)))}
        onOpen={() => setOpened(group)}
        onDone={() => markDone(group)}
        action={<SpineAction onClick={() => setOpened(group)}>Call them</SpineAction>}
      />
    )),
    dialog: current && (
      <Dialog
        title={`This text didn’t reach ${peopleCount(current.phones.length)}`}
        cancelLabel={null}
        action={{ label: 'Close', onClick: () => setOpened(null) }}
        onClose={() => setOpened(null)}
      >
        <div className="kivo-flow-stack">
          <p className="kivo-text-quiet">“{current.body}”</p>
          {peopleOf(current).map(({ phone, who, visit }) => (
            <div key={phone} className="kivo-flow-row">
              <span className="kivo-flow-grow">{dots(who, visit)}</span>
              <ActionButton aria-label={`Call ${who}`} onClick={() => openDialer(phone, current.line_id)}>
                Call
              </ActionButton>
            </div>
          ))}
          <p className="kivo-text-quiet">Whoever you talk with leaves this list.</p>
        </div>
      </Dialog>
    ),
  }
}
