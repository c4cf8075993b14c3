/*
 * Draws the calls of one tab as a timeline by day, with a skeleton, an error or an empty state
 * where there is no list to show. One memo cuts the calls to the tab, then to the search, groups
 * them by day and joins them with the blocked counts. It also keeps whether the tab was empty
 * before the search, which picks the empty state and decides how a shut load is shown.
 */
import { useDeferredValue, useMemo } from 'react'

import { BLOCKED_COPY } from '#renderer/calls/blocked/blockedCopy.ts'
import { mergeAllDays } from '#renderer/calls/blocked/blockedModel.ts'
import { blockedDayLine } from '#renderer/calls/blocked/blockedWords.ts'
import type { CallItem } from '#renderer/calls/model/callItems.ts'
import { groupCallsByDay, inTab, matchesCallSearch, type CallsTab } from '#renderer/calls/model/callList.ts'
import { callSubtitle } from '#renderer/calls/model/callWords.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { openDialer } from '#renderer/frame/shell/navigation.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { BanIcon, PhoneIcon, SearchIcon, VoicemailIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SpineDay } from '#ui/spine/SpineDay.tsx'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { shutCopy } from '#ui/states/stateCopy.ts'

import { CallRow, type OnRow } from './CallRow.tsx'
import { CALLS_SPINE_COPY, CALLS_TAB_EMPTY } from './callsCopy.ts'

const FIRST_SCREEN_ROWS = 20

type Days = ReturnType<typeof mergeAllDays>

interface CallsSpineListProps {
  load: Pick<Load<unknown>, 'loading' | 'failed' | 'shut' | 'stale' | 'filling' | 'reload'>
  items: readonly CallItem[]
  tab: Exclude<CallsTab, 'blocked'>
  search: string
  /**
   * This and lineText are dependencies of the memo below, so a caller that passes a new function
   * on each render makes the list filter and group again each time.
   */
  nameOf: (item: CallItem) => string | undefined
  lineText: (lineId: string) => string
  /** Counts by day start. */
  blockedPerDay: ReadonlyMap<number, number>
  selectedId: string | undefined
  now: number
  onRow: OnRow
  onClearSearch: () => void
  onSeeBlocked: () => void
}

export function CallsSpineList(props: CallsSpineListProps) {
  const { load, items, tab, nameOf, lineText, blockedPerDay, now } = props
  // Typing stays quick because the list may lag behind the field. Trimming comes first, so that a
  // search of nothing but spaces counts as no search.
  const search = useDeferredValue(props.search.trim())

  const { tabIsEmpty, days } = useMemo(() => {
    const ofTab = items.filter((item) => inTab(item, tab, true))
    const matches = (item: CallItem) =>
      matchesCallSearch(item, search, {
        name: nameOf(item),
        subtitle: callSubtitle(item, lineText(item.call.line_id)),
      })
    const callDays = groupCallsByDay(search ? ofTab.filter(matches) : ofTab, now)
    // The blocked counts are bare numbers without a name or text to match, so they are left out
    // during a search.
    const blocked = tab === 'all' && !search ? blockedPerDay : new Map<number, number>()
    return { tabIsEmpty: ofTab.length === 0, days: mergeAllDays(callDays, blocked, now) }
  }, [items, tab, search, nameOf, lineText, blockedPerDay, now])

  if (load.loading) return <SkeletonList label={CALLS_SPINE_COPY.loading} />
  // A shut load takes over the page only when this tab has no calls. With calls at hand, control
  // goes on to the checks below.
  if (load.shut && tabIsEmpty) return <LoadError {...shutCopy('calls', load.shut)} what="calls" onRetry={load.reload} />
  if (load.failed)
    return (
      <LoadError
        what="calls"
        title={CALLS_SPINE_COPY.errorTitle}
        text={CALLS_SPINE_COPY.errorText}
        onRetry={load.reload}
      />
    )

  // The tab is the key of the day list, so switching tabs mounts it anew and the short first
  // screen applies again. Without the key, the old tab's rows would stay until the new ones were
  // ready.
  return (
    <>
      <StaleNote from={load} what="calls" />
      {days.length > 0 ? (
        <CallDays key={tab} {...props} days={days} />
      ) : tabIsEmpty ? (
        <NoCalls tab={tab} />
      ) : (
        <EmptyState
          icon={<SearchIcon size={22} />}
          title={CALLS_SPINE_COPY.noMatch}
          text={CALLS_SPINE_COPY.noMatchText}
          action={<ActionButton onClick={props.onClearSearch}>Clear search</ActionButton>}
        />
      )}
    </>
  )
}

function firstScreen(days: Days): Days {
  let room = FIRST_SCREEN_ROWS
  return days.flatMap((day) => {
    if (room <= 0) return []
    const items = day.items.slice(0, room)
    // The extra one pays for the day's heading, which is why the room can fall below zero. With
    // days of 12 and 10 calls, the first leaves 20 - 13 = 7, the second is cut to 7 calls and
    // leaves -1, and later days are dropped whole.
    room -= items.length + 1
    return [{ ...day, items }]
  })
}

/** The first screenful is drawn at once and the rest in the background, so that opening the list blocks no frame. */
function CallDays({ nameOf, lineText, selectedId, now, onRow, ...props }: CallsSpineListProps & { days: Days }) {
  // The cut list serves just the first render after mounting. When the days change later, the
  // previous ones stay until the new ones are rendered.
  const days = useDeferredValue(props.days, firstScreen(props.days))
  return (
    <TimeSpine aria-label="Calls, newest first">
      {days.flatMap((day) => [
        <SpineDay key={day.dayStart} label={day.label} />,
        ...day.items.map((item) => {
          const { id, line_id } = item.call
          return (
            <CallRow
              key={id}
              item={item}
              name={nameOf(item)}
              lineText={lineText(line_id)}
              selected={id === selectedId}
              onRow={onRow}
            />
          )
        }),
        day.blocked > 0 && (
          <div key={`blocked:${day.dayStart}`} className="kivo-text-quiet kivo-calls-page__blocked" role="listitem">
            <BanIcon size={14} />
            {blockedDayLine(day.blocked, day.dayStart, now)}
            <LinkButton onClick={props.onSeeBlocked}>{BLOCKED_COPY.seeBlocked}</LinkButton>
          </div>
        ),
      ])}
    </TimeSpine>
  )
}

/**
 * Under the other tabs the text and the action come out as false, which leaves the icon and the
 * title.
 */
function NoCalls({ tab }: Pick<CallsSpineListProps, 'tab'>) {
  const Icon = tab === 'voicemail' ? VoicemailIcon : PhoneIcon
  return (
    <EmptyState
      icon={<Icon size={22} />}
      title={CALLS_TAB_EMPTY[tab]}
      text={tab === 'all' && CALLS_SPINE_COPY.emptyText}
      action={tab === 'all' && <ActionButton onClick={() => openDialer()}>Make a call</ActionButton>}
    />
  )
}
