/*
 * Shows the practice's lines with their current state, next to transfers, fax numbers and numbers
 * that moved away. Many reads run side by side; the rows wait for the lines and the hours, and for
 * the rest only as long as `useFirstReads` says. Links arrive as props, are turned into state
 * during render and then reported back as consumed. While something is being added, the add sheet
 * takes the place of the whole page; the other sheets lie over the list.
 */
import { useEffect, useEffectEvent, useState } from 'react'

import { usePracticeUsers } from '#renderer/data/practice/usePracticeUsers.ts'

import './linesList.css'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { faxSectionFirst } from '#renderer/fax/numbers/faxPorts.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { AddLineSheet } from '#renderer/lines/add/AddLineSheet.tsx'
import { ForwardingSheet } from '#renderer/lines/forwarding/ForwardingSheet.tsx'
import { forwardingLineOf } from '#renderer/lines/forwarding/useForwardingCheck.ts'
import { namesOf } from '#renderer/lines/lineWords.ts'
import { forwardingState } from '#renderer/lines/routing/lineStatus.ts'
import { useAiOff } from '#renderer/lines/useAiOff.ts'
import { usePracticeHours } from '#renderer/lines/usePracticeHours.ts'
import { useReopen } from '#renderer/lines/useReopen.ts'
import { useRingingOfAll } from '#renderer/lines/useRinging.ts'
import { useServerLines } from '#renderer/lines/useServerLines.ts'
import { useThisComputer } from '#renderer/lines/useThisComputer.ts'
import { interruptedPort, useInterruptedPort, type OpenedPort } from '#renderer/porting/flow/interruptedPort.ts'
import { MovedAwaySection } from '#renderer/porting/out/MovedAwaySection.tsx'
import { useMovedAway } from '#renderer/porting/out/usePortOuts.ts'
import { openTransfers, transferRow } from '#renderer/porting/portStages.ts'
import { TransferSheet } from '#renderer/porting/TransferSheet.tsx'
import { reloadTransfers, useTransfers } from '#renderer/porting/useTransfers.ts'
import { activeClosure, aiWhenOf } from '#shared/lines/lineRouting.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { searchFor } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PhoneIcon } from '#ui/icons/icons.ts'
import { NothingChosen } from '#ui/page/DetailPane.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useNow } from '#ui/useNow.ts'

import { lineItem, type LinesListItem } from './lineItems.ts'
import { LinesSpineList } from './LinesSpineList.tsx'
import { transferItems } from './transferItems.ts'
import { useFaxPanes } from './useFaxPanes.tsx'
import { useFirstReads } from './useFirstReads.ts'

export function LinesPage(props: PageProps<'LinesPage'>) {
  const { session, admin, onOpen, onLinesChanged, startAdding } = props
  const all = useServerLines()
  const lines = all.data ?? []
  const hours = usePracticeHours()
  const people = usePracticeUsers()
  const users = people.data ?? []
  const nameOf = namesOf(users)
  // Asks only about the lines whose forwarding rule brings in the AI at some time.
  const ai = useAiOff(lines.filter(({ forwarding_rule: rule }) => aiWhenOf(rule, true) !== 'off').map(({ id }) => id))
  const ringing = useRingingOfAll(lines.map(({ id }) => id))
  const computer = useThisComputer()
  const now = useNow().getTime()
  const reopen = useReopen()
  const fax = useFaxPanes(props)
  const transfers = useTransfers(admin)
  const moved = useMovedAway(admin)
  const zone = usePracticeZone()
  // Until the hours have answered, a closed line would read "Open".
  const unread = all.loading || hours.loading
  // A line counts as answered as soon as its id is a key in `ringing`, whatever the value, so an
  // answer without people doesn't hold the rows back.
  const incomplete =
    [people, ai, fax, transfers, moved].some((read) => read.loading) || lines.some(({ id }) => !(id in ringing))
  const waiting = useFirstReads(unread || incomplete)
  // Ids are kept rather than records, so an open sheet follows the data when it is reloaded.
  const [trackedId, setTrackedId] = useState<string | null>(null)
  const [query, setQuery] = useState('')
  const [checkedId, setCheckedId] = useState<string | null>(null)
  // Fax transfers are left out, because whatever is found here reopens the sheet for adding a
  // line.
  const interrupted = useInterruptedPort((transfers.data ?? []).filter(({ kind }) => kind !== 'fax'))
  /** What the add-a-line sheet continues. */
  const [chosen, setAdding] = useState<OpenedPort | null>(null)
  // An interrupted transfer opens the sheet without a click, but a choice made on this page goes
  // first.
  const adding = chosen ?? interrupted

  function openTransfer(port: PortRecord) {
    // A transfer that only needs watching opens the tracking sheet; any other is continued in the
    // add sheet.
    if (transferRow(port).action === 'Track') setTrackedId(port.port_id)
    else setAdding({ resume: port })
  }

  // Sets state during render, which React answers with an immediate new render. `!adding` ends
  // that loop, because the empty object already counts as something being added.
  if (startAdding && admin && !adding) setAdding({})
  const asked = transfers.data?.find(({ port_id }) => port_id === props.transferId)
  const [openedId, setOpenedId] = useState<string>()
  // Remembers which linked transfer has been opened, so closing its sheet doesn't open it again on
  // the next render. When the id is taken out of the props this falls back to undefined, and the
  // same link works once more.
  if (asked?.port_id !== openedId) {
    setOpenedId(asked?.port_id)
    if (asked) openTransfer(asked)
  }
  const consumed = startAdding || !!asked
  // Lets the effect call the newest callback without depending on it; otherwise a new function
  // from the parent would run the effect again.
  const consumeStart = useEffectEvent(props.onStartConsumed)
  useEffect(() => {
    // Reports only after a start has been taken over. A linked transfer that hasn't loaded yet
    // leaves `asked` undefined, so its id stays in place until the transfers answer.
    if (consumed) consumeStart()
  }, [consumed])

  // Hooks have to stay above this return, since React needs the same ones on every render.
  if (adding) {
    return (
      <AddLineSheet
        spine
        {...adding}
        session={session}
        activeLines={lines.length}
        onClose={() => {
          // Both have to be cleared: with only the choice gone, `adding` would fall back to the
          // interrupted transfer and the sheet would stay open.
          setAdding(null)
          interruptedPort.set(null)
        }}
        onAdded={() => {
          void reloadTransfers()
          void onLinesChanged()
        }}
        onOpenLine={onOpen}
      />
    )
  }

  function actionOf(line: ServerLine): NonNullable<LinesListItem['action']> | null {
    // A closure goes before forwarding, so a line that is closed and also needs a check offers
    // “Open”.
    if (activeClosure(line.closure, now))
      return { label: 'Open', filled: true, busy: reopen.isBusy(line.id), onClick: () => reopen.run(line.id) }
    // A line without a forwarding state counts as working and gets no button.
    const needsCheck = admin && (forwardingState(line, now) ?? 'works') !== 'works'
    return needsCheck ? { label: 'Check forwarding', onClick: () => setCheckedId(line.id) } : null
  }

  // A failed read of the lines ends the loading at once; otherwise hours that are still on their
  // way would keep the skeleton in front of the error.
  const loading = (unread || waiting) && !all.failed
  // `hoursUnread` tells a failed read apart from hours that nobody has set, as both arrive here as
  // null.
  const context = { hours: hours.data?.hours ?? null, hoursUnread: hours.failed, nameOf, now, zone }
  const matches = searchFor(query)
  const items = (loading ? [] : lines)
    .filter((line) => matches([line.display_name], [line.telnyx_number]))
    .map((line) => ({
      ...lineItem(line, { ...context, aiOff: ai.isOff(line.id), ringing: ringing[line.id] ?? null }, computer),
      action: actionOf(line),
      onOpen: () => onOpen(line.id),
    }))
  // Not filtered by the search, so transfers stay in the list whatever is typed.
  const moving = transferItems(loading ? [] : (transfers.data ?? []), lines, openTransfer)
  const tracked = transfers.data?.find(({ port_id }) => port_id === trackedId)
  const checked = lines.find(({ id }) => id === checkedId)
  // Stays empty when the checked line has no forwarding to show, and then no sheet opens.
  const forwarding = checked && forwardingLineOf(checked, now)
  const add = admin ? () => setAdding({}) : undefined
  const ready = !loading && !all.failed
  // A practice without lines but with one open transfer gives 0 + 1, so it isn't empty and keeps
  // its list and the usual add button.
  const isEmpty = ready && lines.length + openTransfers(transfers.data ?? []).length === 0

  const movedAway = (
    <MovedAwaySection
      items={moved.data ?? []}
      onOpen={({ id }) => props.onNavigate(`/lines/moved/${encodeURIComponent(id)}`)}
    />
  )
  const rows = [...items, ...moving]
  // False as soon as there is a row. Otherwise `lines.length` tells a practice without lines from
  // a search that found none.
  const note = !rows.length && (
    <>
      <p className="kivo-lines-list__note">
        {lines.length === 0 ? 'No lines yet.' : 'No line matches. Try another name or number.'}
      </p>
      {/* The history of a practice's only line must be found after it moved away. */}
      {lines.length === 0 && movedAway}
    </>
  )
  // Stands in for the note until the rows are ready, either as an error with a retry or as a
  // skeleton.
  const unready = all.failed ? <LoadError what="lines" onRetry={all.reload} /> : <SkeletonList label="Loading lines" />
  // Fills the detail side while no fax pane is open. An empty practice gets its add button here,
  // which is why the list leaves its own out in that case; without admin rights `add` is undefined
  // and no button shows.
  const idle = isEmpty ? (
    <NothingChosen
      icon={<PhoneIcon size={22} />}
      title="No lines yet"
      text="Add a line to start taking calls and texts."
      action={add && <ActionButton onClick={add}>Add a line</ActionButton>}
    />
  ) : (
    <NothingChosen icon={<PhoneIcon size={22} />} title="Choose a line to see what happens when someone calls it." />
  )

  return (
    <>
      <ListDetailLayout
        listLabel="Lines"
        listWidth={360}
        openedId={fax.openedId}
        onBack={fax.close}
        list={
          <LinesSpineList
            items={rows}
            query={query}
            onQuery={setQuery}
            error={reopen.error}
            notice={
              <>
                <StaleNote from={all} what="lines" />
                {transfers.failed && <LoadError what="number transfers" onRetry={transfers.reload} />}
              </>
            }
            body={ready ? note : unready}
            fax={loading ? undefined : fax.section}
            faxFirst={faxSectionFirst(rows.length)}
            extra={movedAway}
            onAdd={isEmpty ? undefined : add}
          />
        }
        detail={fax.pane ? <div className="kivo-lines-list__pane">{fax.pane}</div> : ready && idle}
      />
      {tracked && (
        <TransferSheet
          port={tracked}
          users={users}
          onChanged={() => void reloadTransfers()}
          onClose={() => setTrackedId(null)}
        />
      )}
      {forwarding && <ForwardingSheet line={forwarding} onClose={() => setCheckedId(null)} />}
    </>
  )
}
