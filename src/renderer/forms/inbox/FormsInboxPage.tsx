/*
 * Shows the forms inbox as a list beside the opened submission. Rows from useInbox are grouped
 * into items, so that a packet is one entry, and then filtered by tab, form and tag for the list.
 * The selection is kept as a key and looked up in the items on each render. A link in subPath is
 * followed in steps: look among the rows, wait for the opening sync, read older rows, and only
 * then report the submission as missing. Once the link is settled, it is taken out of the address.
 */
import './inboxPage.css'
import { useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useNavigate } from 'react-router'

import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { ShowOlder } from '#renderer/data/reading/ShowOlder.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import { InboxIcon } from '#ui/icons/icons.ts'
import { firstTimeKey, useFirstTimeMoment } from '#ui/moments/useFirstTimeMoment.ts'
import { NothingChosen } from '#ui/page/DetailPane.tsx'
import { ListDetailLayout } from '#ui/page/ListDetailLayout.tsx'
import { SpineDoneProvider } from '#ui/spine/SpineDoneProvider.tsx'
import { useNow } from '#ui/useNow.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { InboxDetail } from './detail/InboxDetail.tsx'
import { FORMS_INBOX_SPINE_COPY as COPY } from './inboxCopy.ts'
import { FailuresLine } from './InboxFailures.tsx'
import { InboxHeader } from './InboxHeader.tsx'
import { filterInbox, groupInbox, submissionIdsOf, type InboxFilter, type InboxItem } from './inboxItems.ts'
import { InboxSpineList, NoSubmissions, WaitingLine } from './InboxSpineList.tsx'
import { MissingSubmission, type Missing } from './MissingSubmission.tsx'
import { useInbox } from './useInbox.ts'

type FormsInboxPageProps = Pick<PageProps<'FormsInboxPage'>, 'session' | 'admin' | 'onNavigate' | 'subPath'>

export function FormsInboxPage({ session, admin, onNavigate, subPath }: FormsInboxPageProps) {
  const navigate = useNavigate()
  const now = useNow().getTime()
  const inbox = useInbox()
  const { rows, state, cut = [] } = inbox.load.data ?? {}
  const [filter, setFilter] = useState<InboxFilter>({ tab: 'new', form: null, tag: null })
  const [selectedKey, setSelectedKey] = useState<string | null>(null)
  const items = useMemo(() => groupInbox(rows ?? []), [rows])
  const shown = useMemo(() => filterInbox(items, filter), [items, filter])
  // Looked up in all items and not just the shown ones, so a submission stays open when a new
  // status or another filter takes it off the list.
  const selected = items.find(({ key }) => key === selectedKey)
  // With items at hand the tabs stay, even if the keys aren't ready.
  const hasTabs = items.length > 0 || state?.keys === 'ready'
  // An empty inbox counts as settled only after a sync that ended without failures; before that,
  // submissions may still be on their way.
  const isFirstTime = useFirstTimeMoment(firstTimeKey('forms-inbox', session.practice_id), {
    items: items.length,
    loading: !rows,
    settled: state?.keys === 'ready' && !state.syncing && state.lastSyncedAt !== null && state.failures === 0,
  })

  // A link may name a submission that only the opening sync brings.
  const [linkedId, linkedFormId] = subPath?.split('/') ?? []
  // The link names one submission, but the list holds items, so a link to any form of a packet
  // opens the whole packet.
  const linked = linkedId ? items.find((item) => submissionIdsOf(item).includes(linkedId)) : undefined
  const [missing, setMissing] = useState<Missing | null>(null)
  const [followed, setFollowed] = useState<string>()
  // Runs during render, and remembering the followed key lets it happen once per link; otherwise
  // each render would undo the user's next choice. When the link is gone the key goes back to
  // undefined, so the same link can be followed again. The tab changes to the item's status, while
  // the form and tag filters stay.
  if (linked?.key !== followed) {
    setFollowed(linked?.key)
    if (linked) {
      setSelectedKey(linked.key)
      setFilter({ ...filter, tab: linked.status })
    }
  }
  // Older rows are read for a link only after the sync, and only while some are still unread.
  const isLinkOlder = subPath !== undefined && !linked && inbox.synced && cut.length > 0
  // An effect event, so that a new showOlder function doesn't start the effect again.
  const readOlder = useEffectEvent(inbox.showOlder)
  // `rows` is a dependency because one reading may not reach far enough: each new set of rows
  // without the linked one asks for more, until it turns up or nothing is cut off.
  useEffect(() => {
    if (isLinkOlder) void readOlder()
  }, [isLinkOlder, rows])
  // A link is used up when its submission is found, or when the sync has ended and no older rows
  // are left to search.
  const isLinkUsed = subPath !== undefined && (linked !== undefined || (inbox.synced && !isLinkOlder))
  // The comparison with the stored id ends the loop that setting state during render would cause.
  // mayArrive is true if waiting keys, an unreachable server or failures could be why the
  // submission isn't here.
  if (isLinkUsed && linkedId && !linked && missing?.submissionId !== linkedId) {
    setSelectedKey(null)
    const mayArrive = !state || state.keys !== 'ready' || state.unreachable || state.failures > 0
    setMissing({ submissionId: linkedId, formId: linkedFormId, mayArrive })
  }
  // Replacing the history entry keeps the used link out of it, so going back doesn't follow it
  // again.
  useEffect(() => {
    if (isLinkUsed) void navigate('/forms/inbox', { replace: true })
  }, [isLinkUsed, subPath, navigate])

  // Choosing by hand also drops a link that is still waiting, or its submission would take over
  // the selection when the sync brings it.
  const select = useStableCallback(({ key }: InboxItem) => {
    setSelectedKey(key)
    setMissing(null)
    if (subPath) void navigate('/forms/inbox', { replace: true })
  })
  // A tick on a packet marks all its submissions as done. Attempts are told apart by the item's
  // key.
  const markDone = useAction((item: InboxItem) => inbox.commitDone(submissionIdsOf(item)), {
    failure: COPY.failed,
    keyOf: ({ key }) => key,
  })

  const header = (
    <>
      <InboxHeader rows={rows} items={items} hasTabs={hasTabs} filter={filter} onFilter={setFilter} />
      <FailuresLine count={state?.failures ?? 0} now={now} />
    </>
  )
  // An empty list leaves the explanation to NoSubmissions, so the stale note stands only above
  // items. "Show older" depends on the chosen tab, as `cut` names the tabs with rows not yet read.
  const list = (
    <div className="kivo-inbox-page__list">
      {items.length > 0 && <StaleNote from={inbox.load} what="submissions" />}
      {items.length > 0 ? (
        <InboxSpineList
          items={shown}
          filter={filter}
          selectedKey={selectedKey}
          now={now}
          onSelect={select}
          onDone={markDone.attempt}
          onFilter={setFilter}
        />
      ) : (
        <NoSubmissions
          load={inbox.load}
          isFirstTime={isFirstTime}
          onShare={admin ? () => onNavigate('/forms/my-forms') : undefined}
        />
      )}
      {cut.includes(filter.tab) && <ShowOlder what="submissions" load={inbox.showOlder} />}
      {hasTabs && <WaitingLine onOpen={() => onNavigate('/forms/sent')} />}
    </div>
  )
  // The key mounts a fresh detail for each item, so that nothing entered or loaded for one shows
  // up under the next. A found item wins over a missing one.
  const detail = selected ? (
    <InboxDetail key={selected.key} item={selected} inbox={inbox} now={now} onNavigate={onNavigate} />
  ) : missing ? (
    <MissingSubmission missing={missing} />
  ) : (
    items.length > 0 && <NothingChosen icon={<InboxIcon size={22} />} title={COPY.pick} text={COPY.pickText} />
  )

  return (
    <SpineDoneProvider>
      <ListDetailLayout
        wideList
        listWidth={440}
        listLabel="Submissions"
        detailLabel="Submission"
        openedId={selected?.key ?? missing?.submissionId}
        onBack={() => {
          // Either of the two keeps the detail side open through openedId, so both have to be
          // cleared.
          setSelectedKey(null)
          setMissing(null)
        }}
        listHeader={header}
        list={list}
        detail={detail}
      />
    </SpineDoneProvider>
  )
}
