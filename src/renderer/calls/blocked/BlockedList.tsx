/*
 * Shows the blocked calls by day on a time spine, with an optional note about a contact above
 * them. BlockedList picks between the error, loading, empty and filled states, all read from the
 * shared tab object. Rows report their group key upwards when opened, and the parent passes the
 * selected key back down. Unblocking, blocking and letting through run through the tab's actions,
 * so nothing here keeps its own copy of the log.
 */
import './blockedList.css'
import { StaleNote } from '#renderer/data/reading/Loaded.tsx'
import { Banner } from '#ui/Banner.tsx'
import { ShieldCheckIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { PhoneDigits } from '#ui/spine/PhoneDigits.tsx'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { SpineDay } from '#ui/spine/SpineDay.tsx'
import { SpineRow } from '#ui/spine/SpineRow.tsx'
import { spineTime } from '#ui/spine/spineText.ts'
import { TimeSpine } from '#ui/spine/TimeSpine.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'

import { BLOCKED_COPY } from './blockedCopy.ts'
import { BLOCKED_ICONS } from './blockedIcons.ts'
import type { BlockedGroup } from './blockedModel.ts'
import { blockedRowView, type BlockedContactNote } from './blockedViews.ts'
import type { BlockedTab } from './useBlockedTab.ts'

interface BlockedListProps {
  tab: BlockedTab
  /**
   * Null selects no row, since it equals no group key.
   */
  selectedKey: string | null
  onSelect: (key: string) => void
}

export function BlockedList({ tab, selectedKey, onSelect }: BlockedListProps) {
  const { log, days, note } = tab
  // Failure is tested first, so the error replaces the list even if days are still present.
  if (log.failed) return <LoadError what="blocked calls" title={BLOCKED_COPY.errorTitle} text="" onRetry={log.reload} />
  // The skeleton needs an empty list as well as loading, so a reload leaves the rows already shown
  // in place. Once this line is passed, no days means that the log is really empty.
  if (days.length === 0 && log.loading) return <SkeletonList rows={5} label={BLOCKED_COPY.loading} />
  if (days.length === 0) {
    const where = <span className="kivo-blocked-list__where">{BLOCKED_COPY.emptyWhere}</span>
    return (
      <EmptyState
        icon={<ShieldCheckIcon size={22} />}
        title={BLOCKED_COPY.emptyTitle}
        text={
          <>
            {BLOCKED_COPY.emptyText} {where}
          </>
        }
      />
    )
  }
  return (
    <>
      <StaleNote from={log} what="blocked calls" />
      <div className="kivo-blocked-list__head">
        {note && <ContactNote note={note} tab={tab} />}
        <p className="kivo-text-quiet">{BLOCKED_COPY.intro}</p>
      </div>
      <TimeSpine aria-label="Blocked calls, newest first">
        {days.flatMap(({ dayStart, label, groups }) => [
          <SpineDay key={dayStart} label={label} />,
          ...groups.map((group) => (
            <BlockedRow
              key={group.key}
              group={group}
              tab={tab}
              selected={group.key === selectedKey}
              onOpen={() => onSelect(group.key)}
            />
          )),
        ])}
      </TimeSpine>
    </>
  )
}

function ContactNote({ note, tab: { actions, dismissNote } }: { note: BlockedContactNote; tab: BlockedTab }) {
  const { event, name, title, text, buttons } = note

  // What letting through means depends on what blocked the call. For an entry of the block list
  // the number itself is unblocked, and the note isn't dismissed here. Otherwise the call is
  // allowed first, and the note goes only if that reports success, so after an unsuccessful
  // attempt it stays with its buttons.
  async function letThrough() {
    if (event.source === 'list') actions.unblock(event.phone, name)
    else if (await actions.allow(event)) dismissNote(event)
  }

  return (
    <Banner title={title}>
      {text}
      {buttons && (
        <div className="kivo-blocked-list__note-actions">
          <LinkButton onClick={() => void letThrough()}>{buttons.primary}</LinkButton>
          <LinkButton onClick={() => dismissNote(event)}>{buttons.secondary}</LinkButton>
        </div>
      )}
    </Banner>
  )
}

interface BlockedRowProps {
  group: BlockedGroup
  tab: BlockedTab
  selected: boolean
  onOpen: () => void
}

function BlockedRow({ group, tab: { context, actions }, selected, onOpen }: BlockedRowProps) {
  // The view may give no action, and the row then has no hover button. The verb below still works
  // out as "Block" in that case but isn't shown.
  const { title, savedContact, subtitle, icon, action } = blockedRowView(group, context)
  const { phone } = group
  const verb = action === 'unblock' ? 'Unblock' : 'Block'
  // Unblocking runs at once and passes the title along, while blocking goes through confirmBlock
  // with the number alone. This test has to match the one for the verb, or the button would do
  // something other than its label says.
  const act = () => (action === 'unblock' ? actions.unblock(phone, title) : actions.confirmBlock({ phone }))
  return (
    <SpineRow
      id={group.key}
      {...spineTime(new Date(group.events[0].at))}
      status={savedContact ? 'attention' : 'none'}
      title={savedContact ? title : <PhoneDigits>{title}</PhoneDigits>}
      subtitle={subtitle}
      icon={BLOCKED_ICONS[icon]}
      selected={selected}
      openLabel={`${title}, ${subtitle}`}
      onOpen={onOpen}
      hoverActions={
        action && (
          <SpineAction aria-label={`${verb} ${title}`} onClick={act}>
            {verb}
          </SpineAction>
        )
      }
    />
  )
}
