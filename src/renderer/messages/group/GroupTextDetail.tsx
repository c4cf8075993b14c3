/*
 * Shows one group text after it has been created: its status, message, audience, progress,
 * replies, related appointments and the reasons some people were not reached. Nearly everything is
 * derived from the item prop on each render. Cancel and resume run through useGroupTextDetail,
 * which is handed onChanged, so the owner of the item can pass a newer one back down. The smaller
 * components return nothing when they have nothing to say, which lets the main component place
 * them without checks of its own.
 */
import './groupDetail.css'
import { usePracticeZone } from '#renderer/data/practice/usePracticeZone.ts'
import { currentLines, type KnownLine } from '#shared/lines/lines.ts'
import type { BulkStatus, BulkText } from '#shared/messages/bulkTexts.ts'
import { lineLabel } from '#shared/values/placeText.ts'
import { formatCount, peopleCount, plural } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { Banner } from '#ui/Banner.tsx'
import { ChevronRightIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { StatusTag, type StatusTone } from '#ui/StatusTag.tsx'
import { useNow } from '#ui/useNow.ts'

import { AdminsOnly } from './AdminsOnly.tsx'
import { GroupHint, GroupMessage, GroupPane, GroupSection } from './GroupPane.tsx'
import {
  at,
  audienceText,
  GROUP_STATUS_LABEL,
  groupStatusLine,
  groupTitle,
  isOver,
  pausedText,
  progressFraction,
  reachedCount,
  skippedReasonText,
} from './groupTextWords.ts'
import { useFoundVisits } from './useFoundVisits.ts'
import { useGroupTextDetail } from './useGroupTextDetail.ts'
import { isUnderWay } from './useGroupTexts.ts'
import { UnreadCalendars, VisitRows } from './VisitRows.tsx'

/**
 * Typed as a Record over BulkStatus, so a status added there fails to compile until it gets a tone
 * here.
 */
const STATUS_TONE: Record<BulkStatus, StatusTone> = {
  draft: 'muted',
  scheduled: 'neutral',
  sending: 'tint',
  paused: 'attention',
  done: 'tint',
  cancelled: 'muted',
}

interface GroupReplyRow {
  conversationId: string
  name: string
  preview: string | null
}

export interface GroupTextDetailProps {
  item: BulkText
  lines: readonly KnownLine[]
  replyRows: GroupReplyRow[]
  onOpenConversation: (conversationId: string) => void
  onChanged: (item: BulkText) => void
  onClose: () => void
}

/**
 * Keys are indexes because labels can repeat: two failure reasons without a message of their own
 * both get the same fallback sentence.
 */
function Rows({ rows }: { rows: [label: string, value: string][] }) {
  return (
    <dl className="kivo-group-detail__rows">
      {rows.map(([label, value], index) => (
        <div key={index}>
          <dt>{label}</dt>
          <dd>{value}</dd>
        </div>
      ))}
    </dl>
  )
}

/**
 * Turns a map of reason to count into rows, with textOf supplying the words. With counts { a: 3,
 * b: 1 } it shows two rows, 3 and 1, in the order of the object's entries. An empty map gives no
 * section at all, not even the label.
 */
function Reasons({
  label,
  counts,
  textOf,
}: {
  label: string
  counts: Record<string, number>
  textOf: (reason: string) => string
}) {
  const reasons = Object.entries(counts)
  if (reasons.length === 0) return null
  return (
    <GroupSection label={label}>
      <Rows rows={reasons.map(([reason, count]) => [textOf(reason), formatCount(count)])} />
    </GroupSection>
  )
}

function GroupProgress({ item }: { item: BulkText }) {
  const { counts, status } = item
  // Kept unrounded for the width of the bar, while the value for screen readers is rounded: a
  // fraction of 0.456 draws 45.6% and announces 46.
  const percent = progressFraction(item) * 100
  // The keys serve as labels, as React keys and, through their order, as the order on screen.
  // Waiting is forced to 0 once the text is done or cancelled, because whatever item.remaining
  // still holds then will not be shown as people about to get a text.
  const figures = {
    Sent: counts.sent,
    Delivered: counts.delivered,
    Failed: counts.failed,
    Replies: item.replies,
    Waiting: status === 'cancelled' || status === 'done' ? 0 : item.remaining,
  }
  return (
    <GroupSection label="Progress">
      <div
        className="kivo-group-detail__bar"
        role="progressbar"
        aria-label="Progress"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={Math.round(percent)}
      >
        <div style={{ width: `${percent}%` }} />
      </div>
      <dl className="kivo-group-detail__figures">
        {Object.entries(figures).map(([label, count]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{formatCount(count)}</dd>
          </div>
        ))}
      </dl>
    </GroupSection>
  )
}

function Replies({ item, replyRows: rows, onOpenConversation }: GroupTextDetailProps) {
  // The count and the rows come from different places and may disagree. With no rows but 3
  // replies, the section falls back to a sentence with the count; with rows present, the rows are
  // listed and the count is not mentioned.
  if (rows.length === 0 && item.replies === 0) return null
  return (
    <GroupSection label="Replies">
      {rows.length === 0 && (
        <GroupHint>{peopleCount(item.replies)} replied. Their replies are in Messages › Texts.</GroupHint>
      )}
      {rows.map(({ conversationId, name, preview }) => (
        <button
          key={conversationId}
          type="button"
          className="kivo-group-detail__reply"
          onClick={() => onOpenConversation(conversationId)}
        >
          <strong>{name}</strong> <span>{preview}</span>
          <ChevronRightIcon size={14} />
        </button>
      ))}
    </GroupSection>
  )
}

/**
 * Covers appointments at three stages: still to be cancelled, failed to cancel, and the visits
 * found afterwards. The pending notice needs a requested cancellation that has not run and a group
 * text that is not itself cancelled. The plain count at the end is a fallback for when
 * useFoundVisits has no result or found no cancelled visits, so the same cancellations are not
 * reported twice.
 */
function Appointments({ item, lines }: Pick<GroupTextDetailProps, 'item' | 'lines'>) {
  const { cancel, status, send_at, cancelled_appointments: cancelled } = item
  const current = currentLines(lines)
  const found = useFoundVisits(item, current)
  // False for any status but scheduled, which drops the time from the sentence: it then ends at
  // "when sending starts".
  const startsAt = status === 'scheduled' && at(send_at)
  return (
    <>
      {cancel.requested && cancel.state === 'pending' && status !== 'cancelled' && (
        <GroupSection label="Appointments to cancel">
          <GroupHint>
            {plural(cancel.to_cancel, 'appointment is', 'appointments are')} cancelled when sending starts
            {startsAt && `, ${startsAt}`}.
          </GroupHint>
        </GroupSection>
      )}
      {cancel.failed > 0 && (
        <Banner>
          {plural(cancel.failed, 'appointment')} couldn’t be cancelled. Cancel {cancel.failed === 1 ? 'it' : 'them'} in
          Schedule.
        </Banner>
      )}
      {found && (
        <>
          <VisitRows
            label="Cancelled appointments"
            visits={found.cancelled}
            isToCall={found.isToCall}
            lines={current}
          />
          <VisitRows label="Still booked" visits={found.booked} isToCall={found.isToCall} lines={current} />
          {[...found.cancelled, ...found.booked].some(found.isToCall) && <AdminsOnly />}
          {found.incomplete && <UnreadCalendars />}
        </>
      )}
      {!found?.cancelled.length && cancelled.count > 0 && (
        <GroupSection label="Cancelled appointments">
          <GroupHint>{plural(cancelled.count, 'appointment was', 'appointments were')} cancelled.</GroupHint>
        </GroupSection>
      )}
    </>
  )
}

export function GroupTextDetail(props: GroupTextDetailProps) {
  const { item, lines, onChanged, onClose } = props
  // The single busy flag covers both actions, so neither button can be used while one of them is
  // running.
  const { busy, cancel, resume } = useGroupTextDetail(item, onChanged)
  const zone = usePracticeZone()
  const now = useNow().getTime()
  const { status, counts } = item
  // Searches the lines as passed in, not the result of currentLines. If the id is not among them,
  // the status line says "a line" instead.
  const line = lines.find(({ id }) => id === item.line_id)

  // False when the text is neither under way nor paused, which leaves the footer without buttons.
  // Resume needs more than Cancel: the text must be paused and isOver must be false for the
  // current time and practice zone, so a paused text that is over can still be cancelled but not
  // resumed.
  const actions = (isUnderWay(item) || status === 'paused') && (
    <>
      <LinkButton tone="urgent" disabled={busy} onClick={cancel}>
        Cancel group text
      </LinkButton>
      {status === 'paused' && !isOver(item, now, zone) && (
        <ActionButton look="filled" busy={busy} onClick={resume}>
          Resume
        </ActionButton>
      )}
    </>
  )

  return (
    <GroupPane title={groupTitle(item.moment, item.body)} onClose={onClose} footer={actions}>
      <div className="kivo-group-detail__status">
        <StatusTag tone={STATUS_TONE[status]} strong>
          {GROUP_STATUS_LABEL[status]}
        </StatusTag>
        <GroupHint>
          {groupStatusLine(item)} · from {line ? lineLabel(line) : 'a line'}
        </GroupHint>
      </div>
      {status === 'paused' && <Banner>{pausedText(item, now, zone)}</Banner>}
      {item.body && (
        <GroupSection label="Message">
          <GroupMessage>{item.body}</GroupMessage>
        </GroupSection>
      )}
      <GroupSection label="To">
        <div>
          <p>{audienceText(item.audience, zone)}</p>
          <GroupHint>
            {peopleCount(reachedCount(item))}
            {counts.skipped > 0 && `, ${formatCount(counts.skipped)} left out`}
          </GroupHint>
        </div>
      </GroupSection>
      {status !== 'scheduled' && <GroupProgress item={item} />}
      <Replies {...props} />
      <Appointments item={item} lines={lines} />
      <Reasons
        label="Why some failed"
        counts={item.failure_reasons}
        textOf={(reason) => item.failure_messages[reason] ?? 'The text couldn’t be sent.'}
      />
      <Reasons label="Left out" counts={item.skipped_reasons} textOf={skippedReasonText} />
      {counts.sent > 0 && (
        <GroupHint>Each text went to one person alone. Replies land in each person’s conversation.</GroupHint>
      )}
    </GroupPane>
  )
}
