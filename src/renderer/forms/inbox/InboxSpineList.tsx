/*
 * Draws the middle of the inbox: the submissions grouped by day, or the state that explains why
 * there are none. The list takes items that are already filtered and sorted, and passes opening
 * and finishing a row back to its parent. Where there is no list, a fixed order of checks picks
 * between loading, key trouble, a failed load and a truly empty inbox. A separate line counts the
 * sent packets that clients still have to return.
 */
import { memo, useDeferredValue, useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { isLive, tabOf } from '#renderer/forms/sent/sentWords.ts'
import { useSentList } from '#renderer/forms/sent/useSentList.ts'
import { RecoveryCodeEntryModal } from '#renderer/frame/recovery/RecoveryCodeEntryModal.tsx'
import { RECOVERY_COPY } from '#renderer/frame/recovery/recoveryCopy.ts'
import { dayLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { FileIcon, InboxIcon, KeyIcon, PacketIcon, SendIcon, SpamIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { MomentState } from '#ui/moments/MomentState.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SpineDay } from '#ui/spine/SpineDay.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'
import { spineTime } from '#ui/spine/spineText.ts'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { PageEmptyState } from '#ui/states/PageEmptyState.tsx'
import { EMPTY_COPY } from '#ui/states/stateCopy.ts'
import { useNow } from '#ui/useNow.ts'

import { FORMS_INBOX_SPINE_COPY as COPY, INBOX_TAB_EMPTY, INBOX_TAB_LABEL, KEY_TEXT } from './inboxCopy.ts'
import { inboxRowSubtitle, type InboxFilter, type InboxItem } from './inboxItems.ts'
import { reloadInbox, syncInbox, type Inbox } from './useInbox.ts'

/**
 * Rows drawn in the first pass. A larger number delays the first paint of a tab, and one smaller
 * than the window leaves a gap until the rest follows.
 */
const FIRST_SCREEN_ROWS = 20

/** These must keep their identity, or every row is drawn again. */
interface RowActions {
  /**
   * Passed through to every memoized row, so a function created anew on each render would defeat
   * the memo.
   */
  onSelect: (item: InboxItem) => void
  onDone: (item: InboxItem) => Promise<unknown>
}

interface InboxSpineListProps extends RowActions {
  items: InboxItem[]
  filter: InboxFilter
  selectedKey: string | null
  now: number
  onFilter: (filter: InboxFilter) => void
}

export function InboxSpineList(props: InboxSpineListProps) {
  const { tab, form, tag } = props.filter
  // The key remounts the list when the tab changes, so the new tab also starts with only its first
  // rows.
  if (props.items.length > 0) return <InboxDays key={tab} {...props} />
  const icon = tab === 'spam' ? <SpamIcon size={22} /> : <InboxIcon size={22} />
  // With no form or tag chosen the tab itself is empty and gets its own words. Otherwise the
  // filter may be what hides the submissions, so the way out clears both filters but stays on the
  // same tab.
  if (!form && !tag) return <EmptyState icon={icon} {...INBOX_TAB_EMPTY[tab]} />
  const showEverything = (
    <ActionButton onClick={() => props.onFilter({ tab, form: null, tag: null })}>Show everything</ActionButton>
  )
  return <EmptyState icon={icon} title="Nothing matches" text="Try another form or tag." action={showEverything} />
}

/** The first screenful is drawn at once and the rest in the background. */
function InboxDays({ items, filter, selectedKey, now, onSelect, onDone }: InboxSpineListProps) {
  // The first render gets `false`, and React then renders again in the background with `true`.
  // With 120 items, 20 rows are drawn first and all 120 after that. It stays `true` until the list
  // is remounted, so later changes to the items are drawn whole.
  const isWhole = useDeferredValue(true, false)
  const drawn = isWhole ? items : items.slice(0, FIRST_SCREEN_ROWS)
  // A heading goes above a row whose label differs from that of the row before. Today, Today,
  // Yesterday gives headings above the first and third rows; the first row has no neighbour, so it
  // gets one too. This needs the items sorted by time, or a day would be headed more than once.
  const days = drawn.map(({ receivedAt }) => dayLabel(receivedAt, now))
  return (
    <TimeSpine aria-label={`${INBOX_TAB_LABEL[filter.tab]} submissions, newest first`}>
      {drawn.flatMap((item, at) => [
        days[at] !== days[at - 1] && <SpineDay key={`day:${item.key}`} label={days[at] ?? ''} />,
        <InboxRow key={item.key} item={item} selected={item.key === selectedKey} onSelect={onSelect} onDone={onDone} />,
      ])}
    </TimeSpine>
  )
}

/**
 * `now` is not passed down, so the passing of time alone doesn’t draw the rows again. A new
 * selection changes `selected` for just the row that loses it and the row that gains it.
 */
const InboxRow = memo(function InboxRow({
  item,
  selected,
  onSelect,
  onDone,
}: RowActions & { item: InboxItem; selected: boolean }) {
  // Only a new submission can be ticked off. Any other row adds its status to the label for
  // opening it and has no `onDone`.
  const isNew = item.status === 'new'
  const subtitle = inboxRowSubtitle(item)
  return (
    <SpineRow
      id={item.key}
      {...spineTime(new Date(item.receivedAt))}
      status={isNew ? 'attention' : 'none'}
      title={item.name}
      subtitle={subtitle}
      icon={item.kind === 'packet' ? PacketIcon : FileIcon}
      selected={selected}
      openLabel={[item.name, subtitle, ...(isNew ? [] : [INBOX_TAB_LABEL[item.status]])].join(', ')}
      onOpen={() => onSelect(item)}
      doneLabel={COPY.doneToast}
      onDone={isNew ? async () => void (await onDone(item)) : undefined}
    />
  )
})

interface NoSubmissionsProps {
  load: Inbox['load']
  isFirstTime: boolean
  onShare: (() => void) | undefined
}

/** The states that come before a list. */
export function NoSubmissions({ load, isFirstTime, onShare }: NoSubmissionsProps) {
  // Without data the keys count as ready, so a load that failed outright goes on to the load error
  // below and doesn’t blame the key.
  const keys = load.data?.state.keys ?? 'ready'
  if (load.loading) return <SkeletonList label={COPY.loading} />
  // Key trouble comes before the error check, so it is named even when the server can’t be reached
  // either. Restoring is offered only for `waiting`.
  if (keys !== 'ready')
    return (
      <EmptyState icon={<KeyIcon size={22} />} {...KEY_TEXT[keys]} action={keys === 'waiting' && <RestoreKeys />} />
    )
  // A stale or unreachable inbox may lack submissions, so it must not be presented as empty.
  if (load.failed || load.stale || load.data?.state.unreachable)
    return <LoadError what="submissions" title={COPY.errorTitle} text={COPY.errorText} onRetry={syncInbox} />
  if (!isFirstTime) return <PageEmptyState kind="forms-inbox" onAction={onShare} />
  const { action: label, ...words } = EMPTY_COPY['forms-inbox']
  // The copy’s `action` is only a label. It becomes a button when there is an `onShare` to run,
  // and otherwise the words stand alone.
  return <MomentState name="forms-inbox-first" {...words} action={onShare && { label, onClick: onShare }} />
}

function RestoreKeys() {
  const [restoring, setRestoring] = useState(false)
  const retry = useAction(() => window.kivo.formsInbox.retry().then(reloadInbox), { failure: COPY.failed })

  // Closing comes first, then the submissions are tried again, since the restored key may now open
  // them. The inbox is reloaded once that attempt resolves.
  function onRestored() {
    setRestoring(false)
    retry.run()
  }

  return (
    <>
      <LinkButton onClick={() => setRestoring(true)}>{RECOVERY_COPY.restoreLink}</LinkButton>
      {restoring && <RecoveryCodeEntryModal mode="restore" onClose={() => setRestoring(false)} onDone={onRestored} />}
    </>
  )
}

export function WaitingLine({ onOpen }: { onOpen: () => void }) {
  const now = useNow().getTime()
  // A list that hasn’t loaded counts as empty, so the line stays away until there is something to
  // report.
  const open = useSentList().data?.filter(isLive) ?? []
  if (open.length === 0) return null
  // Overdue packets are part of the open ones and not added to them: 3 waiting and 1 past due
  // means 3 in total.
  const overdue = open.filter((row) => tabOf(row, now) === 'expired').length
  const waiting =
    open.length === 1 ? '1 packet is waiting on a client' : `${open.length} packets are waiting on clients`
  return (
    <p className="kivo-inbox-page__line">
      <SendIcon size={16} />
      <span>{dots(waiting, overdue > 0 && `${overdue} past due`)}</span>
      <LinkButton onClick={onOpen}>Open Sent</LinkButton>
    </p>
  )
}
