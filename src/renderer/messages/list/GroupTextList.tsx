/*
 * Lists the group texts of the chosen line, or a skeleton, an error or an empty state in their
 * place. The list filters by line, then hands each group to GroupRow, which turns its counts,
 * status and dates into the words of a MessageRow. The day is read once in the list and passed
 * down, so that rows agree on what today is.
 */
import {
  GROUP_STATUS_LABEL,
  groupStatusLine,
  groupTitle,
  progressText,
} from '#renderer/messages/group/groupTextWords.ts'
import type { useGroupTexts } from '#renderer/messages/group/useGroupTexts.ts'
import type { BulkText } from '#shared/messages/bulkTexts.ts'
import { dots, peopleCount } from '#shared/values/words.ts'
import { MessageGroupIcon } from '#ui/icons/icons.ts'
import { WindowedList } from '#ui/list/WindowedList.tsx'
import { EmptyState } from '#ui/page/EmptyState.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { SpineAction } from '#ui/spine/SpineAction.tsx'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useNow } from '#ui/useNow.ts'

import { listTime } from './listItems.ts'
import { MESSAGE_ROW_HEIGHT, MessageRow } from './MessageRow.tsx'

export interface GroupTextListProps {
  groups: ReturnType<typeof useGroupTexts>
  lineId: string | null
  selectedId: string | null
  onSelect: (id: string) => void
  /** Absent while group texts aren't available. */
  onGroup: (() => void) | undefined
}

export function GroupTextList({ groups, lineId, selectedId, onSelect, onGroup }: GroupTextListProps) {
  const today = useNow('day').getTime()
  // Failure matters only while there is no list yet; once groupTexts is there, its rows stay on
  // screen.
  if (!groups.groupTexts) {
    return groups.failed ? (
      <LoadError what="group texts" onRetry={groups.reload} />
    ) : (
      <SkeletonList label="Loading group texts" />
    )
  }
  // Filters and wraps in one pass: an empty array drops a group, and a null lineId lets every line
  // through.
  const rows = groups.groupTexts.flatMap((group) =>
    lineId === null || group.line_id === lineId ? { key: group.id, group } : [],
  )
  if (rows.length === 0) {
    return (
      <EmptyState
        icon={<MessageGroupIcon size={22} />}
        title="No group texts yet"
        text="Let everyone booked know about a closure, a late start or a change, with one text each."
        action={onGroup && <SpineAction onClick={onGroup}>New group text</SpineAction>}
      />
    )
  }
  // The key starts a fresh list when the line changes, instead of reusing the scroll position of
  // another line.
  return (
    <WindowedList key={lineId} label="Group texts" items={rows} rowHeight={MESSAGE_ROW_HEIGHT}>
      {({ group }) => (
        <GroupRow group={group} today={today} current={group.id === selectedId} onClick={() => onSelect(group.id)} />
      )}
    </WindowedList>
  )
}

/**
 * The rest props, current and onClick, go to MessageRow untouched.
 */
function GroupRow({ group, today, ...row }: { group: BulkText; today: number; current: boolean; onClick: () => void }) {
  const { counts, status } = group
  const title = groupTitle(group.moment, group.body)
  // With 12 in total and 2 skipped this says 10 people, never fewer than zero. While the total is
  // still 0, the size of the audience stands in, or 0 without one.
  const people = peopleCount(
    counts.total > 0 ? Math.max(0, counts.total - counts.skipped) : (group.audience?.count ?? 0),
  )
  const statusLine = status === 'sending' || status === 'done' ? progressText(group) : groupStatusLine(group)
  // Date.parse gives NaN for a missing date, which falls through to the next one. The final 0
  // makes listTime return an empty time.
  const at = Date.parse(group.send_at ?? '') || Date.parse(group.created_at ?? '') || 0
  return (
    <MessageRow
      label={`${title}, ${people}, ${GROUP_STATUS_LABEL[status]}. ${statusLine}`}
      title={title}
      time={listTime(at, today)}
      {...row}
    >
      <MessageGroupIcon size={14} />
      {dots(GROUP_STATUS_LABEL[status], people, statusLine)}
    </MessageRow>
  )
}
