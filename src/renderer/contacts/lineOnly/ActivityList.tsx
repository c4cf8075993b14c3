/*
 * Renders a number's messages, calls and voicemails as one list, in the order in which the
 * activity hands them over. Loaded covers the wait for data; then each shown item goes through
 * lookOf, which turns its type and data into an icon, a tone, a title and sometimes a detail.
 * Nothing is read or sorted here: the caller owns the activity and may cap the rows.
 */
import './activityList.css'
import { Loaded, StaleNote } from '#renderer/data/reading/Loaded.tsx'
import type { KnownLine } from '#shared/lines/lines.ts'
import { shortDate, timeLabel } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import {
  MessageIcon,
  PaperclipIcon,
  PhoneIncomingIcon,
  PhoneMissedIcon,
  PhoneOutgoingIcon,
  VoicemailIcon,
} from '#ui/icons/icons.ts'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { useNow } from '#ui/useNow.ts'

import type { ContactActivityItem, NumberActivity } from './useNumberActivity.ts'

const CALL_ICONS = { missed: PhoneMissedIcon, outbound: PhoneOutgoingIcon, inbound: PhoneIncomingIcon }

function lookOf({ type, data }: ContactActivityItem, lines: readonly KnownLine[]) {
  if (type === 'message') {
    const outbound = data.direction === 'outbound'
    // An empty body reads as an attachment, so a picture sent without text shows "You:
    // [attachment]".
    const title = `${outbound ? 'You: ' : ''}${data.body || '[attachment]'}`
    return { Icon: MessageIcon, tone: outbound ? 'outbound' : 'quiet', title, attachments: data.attachments }
  }
  // Rounded before it is tested and split: 59.6 s becomes "1m 0s" rather than "0m 60s", and 0.4 s
  // counts as no duration at all, like null.
  const seconds = Math.round(data.duration_s ?? 0)
  if (type === 'voicemail') {
    return { Icon: VoicemailIcon, tone: 'voicemail', title: dots('Voicemail', seconds > 0 && `${seconds}s`) }
  }
  const direction = data.direction === 'outbound' ? 'outbound' : 'inbound'
  // Nobody here missed a call that they placed.
  const outcome = direction === 'outbound' && data.outcome === 'missed' ? 'no_answer' : data.outcome
  // The tone is also the key into CALL_ICONS, so it must stay one of that table's three keys. An
  // outbound call can't end up as missed, because its outcome was changed just above.
  const tone = outcome === 'missed' ? 'missed' : direction
  // 125 seconds give "2m 5s"; zero gives false instead of "0m 0s".
  const duration = seconds > 0 && `${Math.floor(seconds / 60)}m ${seconds % 60}s`
  return {
    Icon: CALL_ICONS[tone],
    tone,
    title: dots(direction === 'outbound' ? 'Outbound call' : 'Inbound call', duration),
    detail: dots(outcome.replaceAll('_', ' '), lines.find(({ id }) => id === data.line_id)?.display_name),
  }
}

export interface ActivityListProps {
  activity: NumberActivity
  /** Given where a call's row should name its line. */
  lines?: readonly KnownLine[]
  /**
   * Without it, slice gets undefined as its end and keeps the whole list.
   */
  max?: number
}

/**
 * The text for an empty list waits for a complete answer, since an incomplete one doesn't prove
 * that there was no contact.
 */
export function ActivityList({ activity, lines = [], max }: ActivityListProps) {
  const today = useNow('day').getTime()
  return (
    <Loaded from={activity} what="calls and texts" placeholder={<SkeletonList rows={5} label="Loading activity" />}>
      {({ rows, incomplete }) => (
        <>
          <StaleNote from={{ stale: incomplete && !activity.stale, reload: activity.reload }} what="calls and texts" />
          {rows.length === 0 && !incomplete && (
            <p className="kivo-text-quiet kivo-activity-list__sub">No interactions yet</p>
          )}
          <ul className="kivo-activity-list">
            {rows.slice(0, max).map((item) => {
              // The row's key joins type and id, so that a call and a message with equal ids don't
              // clash.
              const { Icon, tone, title, detail, attachments } = lookOf(item, lines)
              return (
                <li key={`${item.type} ${item.data.id}`} className="kivo-activity-list__row" data-tone={tone}>
                  <span className="kivo-activity-list__icon">
                    <Icon size={16} />
                  </span>
                  <span className="kivo-text-cut kivo-activity-list__title">{title}</span>
                  <span className="kivo-text-quiet kivo-activity-list__sub">
                    {dots(`${shortDate(item.timestamp, today)}, ${timeLabel(item.timestamp)}`, detail)}
                    {!!attachments && (
                      <>
                        <PaperclipIcon size={12} />
                        {attachments}
                      </>
                    )}
                  </span>
                </li>
              )
            })}
          </ul>
        </>
      )}
    </Loaded>
  )
}
