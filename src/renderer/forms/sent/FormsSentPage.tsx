/*
 * Lists the packets a practice has sent, in tabs, beside the detail of the chosen send. The rows
 * from useSentList go through filterSent, which applies the tab and the packet filter, and one
 * shared now decides what is overdue, so the counts, the list and the status tags agree. The
 * selection is kept as an id and looked up again in all rows at each render, so a reload refreshes
 * the detail and a send stays open when it moves to another tab. An id in the address is followed
 * once, by setting state during render.
 */
import { Select } from 'antd'

import './sentPage.css'
import { useState } from 'react'

import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { EmailPaused } from '#renderer/practice/reminders/NotWorking.tsx'
import { MOST_SENDS, type SentRow } from '#shared/forms/formsSent.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PacketIcon, SendIcon } from '#ui/icons/icons.ts'
import { ListRows } from '#ui/list/ListRows.tsx'
import { NothingChosen } from '#ui/page/DetailPane.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { ListRow } from '#ui/page/ListRow.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { PageEmptyState } from '#ui/states/PageEmptyState.tsx'
import { StatusTag } from '#ui/StatusTag.tsx'
import { TabBar } from '#ui/TabBar.tsx'
import { useNow } from '#ui/useNow.ts'

import { Progress } from './Progress.tsx'
import { SentDetailPane } from './SentDetailPane.tsx'
import { filterSent, packetNames, rowSubtitle, statusLabel, tabOf, type SentTab } from './sentWords.ts'
import { useSentList } from './useSentList.ts'

const EMPTY_TITLE = {
  waiting: 'Nothing waiting on clients',
  complete: 'Nothing complete yet',
  expired: 'Nothing expired',
}

export function FormsSentPage({
  admin,
  subPath,
  onNavigate,
}: Pick<PageProps<'FormsSentPage'>, 'admin' | 'subPath' | 'onNavigate'>) {
  const sent = useSentList()
  const { canSend, open } = useSendForms()
  const now = useNow().getTime()
  const [tab, setTab] = useState<SentTab>('waiting')
  const [chosenPacket, setPacket] = useState<string | null>(null)
  const [selectedId, setSelectedId] = useState<string | null>(null)
  // The id from the address that has already been acted on. Without it, each render would undo the
  // user's own choice of row and tab.
  const [followedId, setFollowedId] = useState<string | null>(null)
  const rows = sent.data ?? []

  // The send that the address names is shown once, as soon as the list holds it. Later reloads leave the tab alone.
  const named = rows.find(({ id }) => id === subPath?.split('/')[0])
  // Setting state during render makes React render again at once, before anything is painted, so
  // the wrong tab never flashes. On that second pass the ids are equal and the block is skipped;
  // without setFollowedId it would loop. The packet filter is cleared because it could hide the
  // row that the address names.
  if (named && named.id !== followedId) {
    setFollowedId(named.id)
    setSelectedId(named.id)
    setTab(tabOf(named, now))
    setPacket(null)
  }

  const names = packetNames(rows)
  // With fewer than two names the select isn't drawn, so the filter must be off as well, or rows
  // could be hidden with no control to bring them back. A chosen name that has dropped out of the
  // list also falls back to null, which means all packets.
  const packet = names.length > 1 ? (names.find((name) => name === chosenPacket) ?? null) : null
  const shown = filterSent(rows, tab, packet, now)
  // Searched in all rows, not in shown, so the detail stays open when the tab or the filter hides
  // its row.
  const selected = rows.find(({ id }) => id === selectedId)
  // Counts ignore the packet filter. With 4 sends waiting and 1 of them in the chosen packet, the
  // tab still says 4.
  const countOf = (of: SentTab) => filterSent(rows, of, null, now).length

  // Loading and failure are tested first, because rows is also empty when no data has come, and
  // that must not read as nothing sent. No sends at all gets the page-wide empty state with its
  // send action, while an empty tab gets only a title.
  function list() {
    if (sent.loading) return <SkeletonList rows={5} label="Loading sent packets" />
    if (sent.failed)
      return <LoadError what="what you sent" text="Check your connection, then try again." onRetry={sent.reload} />
    if (rows.length === 0) return <PageEmptyState kind="forms-sent" onAction={canSend ? () => open() : undefined} />
    if (shown.length === 0) {
      return (
        <EmptyState
          icon={<SendIcon size={22} />}
          title={EMPTY_TITLE[tab]}
          text="Packets you send to clients show here, with how far they got."
        />
      )
    }
    // Comparing objects is enough to mark the chosen row, since shown and selected take theirs
    // from the same rows.
    return (
      <ListRows>
        {shown.map((row) => (
          <SentListRow
            key={row.id}
            row={row}
            now={now}
            selected={row === selected}
            onSelect={() => setSelectedId(row.id)}
          />
        ))}
      </ListRows>
    )
  }

  // The detail pane is keyed by the send's id, so a dialog or notice left open for one client
  // isn't carried over to the next. Reactivating switches to the waiting tab, where a send with a
  // new due date belongs.
  return (
    <ListDetailLayout
      wideList
      listLabel="Sent forms"
      detailLabel="Selected send"
      openedId={selected?.id}
      onBack={() => setSelectedId(null)}
      listHeader={
        <div className="kivo-sent-page__header">
          <h1>Sent</h1>
          {canSend && (
            <ActionButton onClick={() => open()}>
              <SendIcon size={16} />
              Send forms
            </ActionButton>
          )}
          <p>Waiting on clients. Reminders are automatic.</p>
          {names.length > 1 && (
            <Select
              className="kivo-sent-page__filter"
              aria-label="Show packets"
              virtual={false}
              value={packet ?? ''}
              options={[{ value: '', label: 'All packets' }, ...names.map((name) => ({ value: name, label: name }))]}
              onChange={setPacket}
            />
          )}
          <TabBar
            aria-label="Show"
            value={tab}
            onChange={setTab}
            items={[
              { value: 'waiting', label: 'Waiting', count: countOf('waiting') },
              { value: 'complete', label: 'Complete' },
              { value: 'expired', label: 'Expired', count: countOf('expired') },
            ]}
          />
        </div>
      }
      list={
        <>
          <EmailPaused />
          <StaleNote from={sent} what="sent forms" />
          {list()}
          {rows.length >= MOST_SENDS && (
            <p className="kivo-sent-page__cut">
              Kivo lists only the newest {MOST_SENDS} sends. Older ones may still be waiting.
            </p>
          )}
        </>
      }
      detail={
        selected ? (
          <SentDetailPane
            key={selected.id}
            row={selected}
            admin={admin}
            now={now}
            onNavigate={onNavigate}
            onReactivated={() => setTab('waiting')}
          />
        ) : (
          <NothingChosen
            icon={<SendIcon size={22} />}
            title="Pick a packet"
            text="Which forms are done and which are left show here."
          />
        )
      }
    />
  )
}

function SentListRow({
  row,
  now,
  selected,
  onSelect,
}: {
  row: SentRow
  now: number
  selected: boolean
  onSelect: () => void
}) {
  // statusLabel gives the urgent tone to at-risk sends alone, so testing the tone below marks the
  // bar by the same rule as the tag.
  const status = statusLabel(row, now)
  const subtitle = rowSubtitle(row, now, usePracticeZone())
  return (
    <ListRow
      icon={<PacketIcon size={18} />}
      title={dots(row.recipient_name, row.packet_name)}
      subtitle={
        <>
          <span className="kivo-sent-page__bar">
            <Progress done={row.items_completed} total={row.items_total} risk={status.tone === 'urgent'} />
          </span>
          {subtitle}
        </>
      }
      status={<StatusTag tone={status.tone}>{status.text}</StatusTag>}
      selected={selected}
      aria-label={[row.recipient_name, row.packet_name, subtitle, status.text].join(', ')}
      onClick={onSelect}
    />
  )
}
