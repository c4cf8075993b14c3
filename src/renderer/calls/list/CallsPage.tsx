/*
 * Joins the calls page together. The address tells which tab, call and blocked row are open, local
 * state holds the chosen line, the search and the autoplay, and the data hooks supply calls, names
 * and blocked numbers. From these it builds the header, the list and the detail pane. A click on a
 * row comes back as an intent that marks the call done, goes to the texts, or changes the address,
 * which in turn selects what the pane shows.
 */
import './callsPage.css'
import { useCallback, useEffect, useEffectEvent, useMemo, useState } from 'react'

import { BLOCKED_COPY } from '#renderer/calls/blocked/blockedCopy.ts'
import { BlockedDetail } from '#renderer/calls/blocked/BlockedDetail.tsx'
import { BlockedList } from '#renderer/calls/blocked/BlockedList.tsx'
import { useBlockedCalls } from '#renderer/calls/blocked/useBlockedCalls.ts'
import { useBlockedTab } from '#renderer/calls/blocked/useBlockedTab.ts'
import { CallDetail } from '#renderer/calls/detail/CallDetail.tsx'
import type { CallItem } from '#renderer/calls/model/callItems.ts'
import { tabCounts, type CallsTab } from '#renderer/calls/model/callList.ts'
import { callBack } from '#renderer/calls/place/placeCall.ts'
import { usePlaceCall } from '#renderer/calls/place/usePlaceCall.ts'
import { tellApart } from '#renderer/data/clients/tellApart.ts'
import { useClientNames } from '#renderer/data/clients/useContactNames.ts'
import { usePastOwners } from '#renderer/data/clients/usePastOwners.ts'
import { shutLinesText, useShutLines } from '#renderer/data/practice/useShutLines.ts'
import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { rowPlace } from '#renderer/frame/practice/rowPlace.ts'
import { useMultiPractice, usePracticeName } from '#renderer/frame/practice/usePractice.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { navigateTo, textsPath } from '#renderer/frame/shell/navigation.ts'
import { callBackNumber } from '#shared/calls/callKind.ts'
import { ownersNameAt, phoneNowOf } from '#shared/clients/phoneOwners.ts'
import { currentLines, linesOfOthers } from '#shared/lines/lines.ts'
import { PhoneIcon } from '#ui/icons/icons.ts'
import { NothingChosen } from '#ui/page/DetailPane.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { SpineDoneProvider } from '#ui/spine/SpineDoneProvider.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

import type { RowIntent } from './CallRow.tsx'
import { CALLS_SPINE_COPY } from './callsCopy.ts'
import { CallsHeader } from './CallsHeader.tsx'
import { CallsSpineList } from './CallsSpineList.tsx'
import { callsChanged, reloadCalls, useCalls } from './useCalls.ts'
import { useCallsAddress } from './useCallsAddress.ts'

type CallsPageProps = Pick<ShellProps, 'knownLines' | 'admin' | 'onOpenContact'>

/**
 * As a component of their own, the columns run their hooks below the provider.
 */
export function CallsPage(props: CallsPageProps) {
  return (
    <SpineDoneProvider>
      <CallsColumns {...props} />
    </SpineDoneProvider>
  )
}

function CallsColumns({ knownLines: lines, admin, onOpenContact }: CallsPageProps) {
  const { tab, callId, play, blockedKey, show } = useCallsAddress()
  const now = useNow().getTime()
  const place = usePlaceCall()
  const practiceName = usePracticeName()
  const multiPractice = useMultiPractice()
  const [chosenLine, setChosenLine] = useState<string | null>(null)
  const [search, setSearch] = useState('')
  // The token tells one wish to play from another for the same call: it is the time of the click,
  // or 0 if the address asked for it.
  const [autoPlay, setAutoPlay] = useState<{ callId: string; token: number } | null>(null)
  // The call id handled last, by which a change of address is noticed while drawing.
  const [openedId, setOpenedId] = useState(callId)

  const lineIds = lines.map(({ id }) => id)
  // A chosen line that is no longer known counts as all lines, without any state to correct.
  const lineId = lineIds.find((id) => id === chosenLine) ?? null
  const lineName = useCallback((id: string) => lines.find((line) => line.id === id)?.display_name ?? '', [lines])
  const lineText = useCallback(
    (id: string) => rowPlace(practiceName, lineName(id), multiPractice),
    [practiceName, lineName, multiPractice],
  )

  const others = useMemo(() => linesOfOthers(lines, admin), [lines, admin])
  const {
    load,
    items,
    hasOlder,
    showOlder,
    opened: selected,
    markDone,
  } = useCalls(lineId, lineIds, callId, others, admin)
  const shutLines = useShutLines()
  const currentIds = currentLines(lines).map(({ id }) => id)
  // A chosen line that isn't a current one leaves no ids here, rather than falling back to all
  // current lines.
  const { log, list } = useBlockedCalls(lineId ? currentIds.filter((id) => id === lineId) : currentIds)
  // With the callers of the blocked log added, one lookup of names serves both tabs.
  const phones = useMemo(
    () => [...items.map(({ phone }) => phone), ...(log.data ?? []).map((call) => call.from_number)],
    [items, log.data],
  )
  const names = useClientNames(phones)
  const owners = usePastOwners()
  // Given the time of the call, because a number may have had another owner then than it has now.
  const nameOf = useCallback(
    ({ phone, call }: CallItem) => ownersNameAt(owners, phone, call.created_at, names[phone]) ?? undefined,
    [owners, names],
  )
  const named = useMemo(() => tellApart(names), [names])
  // The list gets names that have gone through `tellApart`, the pane the plain one from `nameOf`.
  const listedAs = useCallback(
    (item: CallItem) => {
      const name = nameOf(item)
      return name && named(name, item.phone)
    },
    [nameOf, named],
  )
  const blocked = useBlockedTab({ log, list, items, names, lineName, admin, now, reloadCalls })

  // Set while drawing, so the id check is needed: without it each render would set a new value and
  // the page would never settle.
  if (play && callId && autoPlay?.callId !== callId) setAutoPlay({ callId, token: 0 })
  const forgetPlay = useEffectEvent(() => show({ play: null }))
  // The wish is held in `autoPlay` by now. If it stayed in the address, it would be set again as
  // soon as `showTab` or `showLine` cleared it.
  useEffect(() => {
    if (play) forgetPlay()
  }, [play])

  // Runs only when the address changes to another call. A line picked while a call is open
  // therefore stays chosen, even if that call isn't on it.
  if (callId !== openedId) {
    setOpenedId(callId)
    // A notice opens a call that may be on another line than the one shown.
    if (callId && !selected) setChosenLine(null)
  }

  // Done leaves early, as it needs neither a number nor the address. The number for a text or a
  // call is looked up with the time of the call, since it may have changed hands in the meantime.
  const onRow = useStableCallback(async (intent: RowIntent, item: CallItem) => {
    if (intent === 'done') return void (await markDone(item))
    const { id, line_id, created_at } = item.call
    const reach = phoneNowOf(owners, callBackNumber(item.call), created_at)
    if (intent === 'text') return navigateTo(textsPath(reach, line_id))
    // Each press of Play gets a new token, while opening or calling clears a wish left from
    // before.
    setAutoPlay(intent === 'play' ? { callId: id, token: Date.now() } : null)
    // Comes before the call is placed, so the pane needn't wait for `place` to finish.
    show({ call: id })
    if (intent === 'call') await place(callBack(line_id, reach))
  })

  // Clears the autoplay, so that a pane drawn again later gets no old token. `all` is left out of
  // the address as the default.
  function showTab(next: CallsTab) {
    setAutoPlay(null)
    show({ tab: next === 'all' ? null : next })
  }

  function showLine(next: string | null) {
    setAutoPlay(null)
    setChosenLine(next)
  }

  // Undefined if no row has the key any more; the pane then goes back to its prompt.
  const blockedGroup = blocked.days.flatMap(({ groups }) => groups).find(({ key }) => key === blockedKey)

  function detail() {
    if (tab === 'blocked') {
      // With a failed log, a prompt to choose a row would make no sense, so the pane stays empty.
      if (log.failed) return null
      if (!blockedGroup)
        return <NothingChosen icon={<PhoneIcon size={22} />} title={BLOCKED_COPY.pick} text={BLOCKED_COPY.pickText} />
      // The key gives each group a fresh pane, so nothing typed or opened for one row carries over
      // to the next.
      return <BlockedDetail key={blockedGroup.key} group={blockedGroup} tab={blocked} onOpenContact={onOpenContact} />
    }
    // The prompt needs at least one item; with none the pane stays blank.
    if (!selected)
      return (
        items.length > 0 && (
          <NothingChosen
            icon={<PhoneIcon size={22} />}
            title={CALLS_SPINE_COPY.pick}
            text={CALLS_SPINE_COPY.pickText}
          />
        )
      )
    // Only the call that the token was made for receives it; any other gets undefined.
    return (
      <CallDetail
        key={selected.call.id}
        item={selected}
        lines={lines}
        name={nameOf(selected)}
        admin={admin}
        now={now}
        autoPlay={autoPlay?.callId === selected.call.id ? autoPlay.token : undefined}
        onOpenContact={onOpenContact}
        onChanged={callsChanged}
      />
    )
  }

  // The counts are taken from `items` before the search narrows the list, so typing doesn't change
  // them.
  const header = (
    <CallsHeader
      lines={lines}
      lineId={lineId}
      onLine={showLine}
      search={search}
      onSearch={setSearch}
      tab={tab}
      onTab={showTab}
      counts={tabCounts(items)}
      contactBlocked={blocked.note !== null}
    />
  )
  // A shut text that comes with the load wins over the one made from `shutLines`. Going from the
  // calls to the Blocked tab also takes the open call out of the address.
  const body =
    tab === 'blocked' ? (
      <BlockedList tab={blocked} selectedKey={blockedKey} onSelect={(key) => show({ blocked: key })} />
    ) : (
      <CallsSpineList
        load={{ ...load, shut: load.shut ?? shutLinesText(shutLines.lines, lineId) }}
        items={items}
        tab={tab}
        search={search}
        nameOf={listedAs}
        lineText={lineText}
        blockedPerDay={blocked.perDay}
        selectedId={selected?.call.id}
        now={now}
        onRow={onRow}
        onClearSearch={() => setSearch('')}
        onSeeBlocked={() => show({ tab: 'blocked', call: null })}
      />
    )

  // What counts as open is the item that was found, not the id in the address, so an address that
  // matches nothing opens nothing. The dialog stands outside the layout and is drawn on every tab.
  return (
    <>
      <ListDetailLayout
        wideList
        listWidth={580}
        listLabel="Calls"
        detailLabel="Call"
        openedId={tab === 'blocked' ? blockedGroup?.key : selected?.call.id}
        onBack={() => show({ call: null, blocked: null })}
        listHeader={header}
        list={
          <div className="kivo-calls-page__list">
            {body}
            {tab !== 'blocked' && hasOlder && <ShowOlder what="calls" load={showOlder} />}
          </div>
        }
        detail={detail()}
      />
      {blocked.actions.dialog}
    </>
  )
}
