import { useState } from 'react'

import { useLoad } from '#renderer/data/reading/useLoad.ts'
import { withPhonesNow } from '#renderer/data/visits/phonesNow.ts'
import { readVisits } from '#renderer/data/visits/readVisits.ts'
import { isLive } from '#renderer/data/visits/scheduleItems.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { groupTitle, pausedText } from '#renderer/messages/group/groupTextWords.ts'
import { useAdminsOnlyNote } from '#renderer/messages/group/useAdminsOnlyNote.ts'
import { readCalendars, readHourWords } from '#renderer/messages/group/visitCalendars.ts'
import { spineWhen } from '#renderer/today/day/dayModel.ts'
import type { Unreached, UnreachedGroup } from '#renderer/today/useUnreached.ts'
import { formatPhone, samePhone } from '#shared/clients/phone.ts'
import type { LineRecord } from '#shared/lines/lines.ts'
import { DAY_MS, dayOf, HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'
import { dots, peopleCount } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { MessageGroupIcon } from '#ui/icons/icons.ts'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'

import type { RowContext } from './useRowNames.ts'

/** Holidays are closed weeks ahead. */
const DAYS_AHEAD = 90
/** A text that cancels visits does so before it goes out, and to many people it goes out for a while. */
const CANCELLED_BEFORE_MS = HOUR_MS

async function readVisitsSince(lines: readonly LineRecord[], since: number, now: number) {
  const { rows } = await readVisits(lines, { from: dayOf(since), to: dayOf(now + DAYS_AHEAD * DAY_MS) })
  const hourOf = await readHourWords(await readCalendars(rows, lines))
  return (await withPhonesNow(rows))
    .toSorted((one, other) => one.start - other.start)
    .map((visit) => {
      const { clientPhone, clientName, start, end, status, cancelledAt } = visit
      const cancelled = isLive(status) ? null : Date.parse(cancelledAt ?? '')
      return { clientPhone, clientName, start, end, cancelled, hour: hourOf(visit) }
    })
}

const NONE: Awaited<ReturnType<typeof readVisitsSince>> = []

/** One row for each text that didn't reach everybody, and the dialog from which they are called. */
export function useUnreachedRows(
  { names, now, zone, onNavigate }: RowContext,
  lines: readonly LineRecord[],
  { groups, paused, markDone }: Unreached,
) {
  const [opened, setOpened] = useState<UnreachedGroup | null>(null)
  const { data: visits = NONE } = useLoad({
    // A further text may have cancelled other visits, also from a colleague's computer.
    key: ['schedule', 'unreachedVisits', dayOf(now), lines.map(({ id }) => id), groups.flatMap(({ ids }) => ids)],
    load: () => readVisitsSince(lines, Math.min(now, ...groups.map(({ created_at }) => created_at)), now),
    enabled: groups.length > 0,
    live: { pollMs: 5 * MINUTE_MS },
    keepPrevious: true,
    freshMs: MINUTE_MS,
  })

  /**
   * Whoever doesn't know that their visit was cancelled comes all the same. The one that was cancelled with the text comes
   * first, also once it is past: a weekly client has others, which stand.
   */
  function visitOf(phone: string, groupAt: number, textedAt: number) {
    const theirs = visits.filter(
      ({ clientPhone, cancelled }) =>
        samePhone(clientPhone, phone) && (cancelled === null || cancelled > groupAt - CANCELLED_BEFORE_MS),
    )
    const beforeText = ({ cancelled }: (typeof visits)[number]) => Math.abs(textedAt - (cancelled ?? 0))
    const withText = theirs
      .filter(({ cancelled }) => cancelled !== null && cancelled < textedAt + MINUTE_MS)
      .toSorted((one, other) => beforeText(one) - beforeText(other))
    return withText.find(({ end }) => end > now) ?? withText[0] ?? theirs.find(({ end }) => end > now)
  }

  const startAhead = (visit?: (typeof visits)[number]) => (visit && visit.end > now ? visit.start : Number.MAX_VALUE)

  const nameOf = (name: string | null | undefined, way: string) => `${name ?? ''} ${way}`.trim()

  /** Whoever still has a visit comes first. */
  const peopleOf = ({ phones, times, visits: untold, created_at }: UnreachedGroup) =>
    untold?.map(({ id, client, phone, otherWay, hour, isCancelled }) => ({
      id,
      phone,
      who: phone
        ? nameOf(client ?? names.saved(phone, created_at), formatPhone(phone))
        : nameOf(client ?? 'A client', otherWay),
      visit: `visit ${hour}${isCancelled ? ' (cancelled)' : ''}`,
    })) ??
    phones
      .map((phone, place) => {
        // Somebody else may have the number by now.
        const reach = names.reach(phone, created_at)
        return { phone, reach, next: visitOf(reach, created_at, times?.[place] ?? created_at) }
      })
      .toSorted((one, other) => startAhead(one.next) - startAhead(other.next))
      .map(({ phone, reach, next }) => ({
        id: phone,
        phone: reach,
        who: nameOf(names.saved(phone, created_at) ?? next?.clientName, formatPhone(reach)),
        visit: next && `visit ${next.hour}${next.cancelled === null ? '' : ' (cancelled)'}`,
      }))

  const titleOf = ({ phones, visits: untold }: UnreachedGroup) => {
    if (untold) return `${untold.length > 1 ? 'Some clients' : 'A client'} may not know that you can’t see them`
    return `${phones.length > 1 ? 'A group text' : 'A text'} didn’t reach ${peopleCount(phones.length)}`
  }

  const pausedRows = paused.map((item) => {
    const open = () => onNavigate(`/messages/group/${encodeURIComponent(item.id)}`)
    return (
      <SpineRow
        key={item.id}
        id={`paused:${item.id}`}
        {...spineWhen(Date.parse(item.created_at ?? '') || now, now)}
        status="attention"
        icon={MessageGroupIcon}
        title={`A group text stopped before ${peopleCount(item.remaining)} had it`}
        subtitle={dots(groupTitle(item.moment, item.body), pausedText(item, now, zone))}
        onOpen={open}
        action={<SpineAction onClick={open}>Open</SpineAction>}
      />
    )
  })

  const adminsOnly = useAdminsOnlyNote(groups.length > 0)
  const current = opened && groups.find(({ ids }) => ids[0] === opened.ids[0])
  return {
    rows: [
      ...pausedRows,
      ...groups.map((group) => (
        <SpineRow
          key={group.ids[0]}
          id={`unreached:${group.ids.join()}`}
          {...spineWhen(group.created_at, now)}
          status="attention"
          icon={MessageGroupIcon}
          title={titleOf(group)}
          subtitle={dots(
            ...peopleOf(group).map(({ who, visit }) => (visit ? `${who}, ${visit}` : who)),
            // Several texts may not have reached the same client.
            group.phones.length === 1 && `“${group.body}”`,
          )}
          onOpen={() => setOpened(group)}
          onDone={() => markDone(group)}
          action={<SpineAction onClick={() => setOpened(group)}>Call them</SpineAction>}
        />
      )),
    ],
    dialog: current && (
      <Dialog
        title={titleOf(current)}
        cancelLabel={null}
        action={{ label: 'Close', onClick: () => setOpened(null) }}
        onClose={() => setOpened(null)}
      >
        <div className="kivo-flow-stack">
          <p className="kivo-text-quiet">“{current.body}”</p>
          {peopleOf(current).map(({ id, phone, who, visit }) => (
            <div key={id} className="kivo-flow-row">
              <span className="kivo-flow-grow">{dots(who, visit)}</span>
              {phone && (
                <ActionButton aria-label={`Call ${who}`} onClick={() => openDialer(phone, current.line_id)}>
                  Call
                </ActionButton>
              )}
            </div>
          ))}
          <p className="kivo-text-quiet">
            Whoever you talk with on the phone leaves this list, unless several clients share it.
          </p>
          {current.visits && adminsOnly && <p className="kivo-text-quiet">{adminsOnly}</p>}
        </div>
      </Dialog>
    ),
  }
}
