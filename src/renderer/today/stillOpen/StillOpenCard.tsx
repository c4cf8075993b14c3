import { playPath, textsPath } from '#renderer/frame/shell/navigation.ts'
import type { OpenItem } from '#renderer/messages/stillOpen.ts'
import type { RowContext } from '#renderer/today/page/useRowNames.ts'
import { TaskRow } from '#renderer/today/TaskRow.tsx'
import { TodayCard } from '#renderer/today/TodayCard.tsx'
import { callPath } from '#shared/calls/callHistory.ts'
import { shortWhen } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { MessageIcon, MessageLockIcon, PhoneMissedIcon, VoicemailIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DoneBox } from '#ui/spine/Done.tsx'

import { closeItem } from './useStillOpen.ts'

const ICONS = {
  voicemail: VoicemailIcon,
  missed: PhoneMissedIcon,
  mailbox: PhoneMissedIcon,
  secure: MessageLockIcon,
  text: MessageIcon,
}

/** Of a read text, somebody may have promised an answer. */
const DETAILS = {
  voicemail: 'Voicemail',
  missed: 'Missed call · called back, not reached',
  mailbox: 'Missed call · called back, perhaps only their mailbox',
  secure: 'Secure chat · read, not settled yet',
  text: 'Text · read, not settled yet',
}

/** Whoever has answered would take "not settled yet" for a mistake, and the client for served. */
const detailOf = ({ kind, answerUnread }: OpenItem) =>
  answerUnread ? 'Secure chat · ended before they read it' : DETAILS[kind]

function pathOf({ kind, id, phone, lineId, chatId }: OpenItem): string {
  if (chatId) return `/messages/secure/${encodeURIComponent(chatId)}`
  if (kind === 'text') return textsPath(phone, lineId)
  return kind === 'voicemail' ? playPath(id) : callPath(id)
}

/**
 * Below the day, so that nobody is forgotten whose voicemail was heard or text read, and never answered. It adds to no count,
 * and hides no row: the last one may be the client who needs somebody most.
 */
export function StillOpenCard({ rows, context }: { rows: readonly OpenItem[]; context: RowContext }) {
  if (rows.length === 0) return null
  const { names, now, onNavigate } = context
  return (
    <TodayCard title="Still open" note={rows.length}>
      <ul>
        {rows.map((item) => {
          const name = names.person(item.phone, item.at) || (item.kind === 'secure' ? 'A client' : 'A caller')
          return (
            <TaskRow
              key={item.id}
              icon={ICONS[item.kind]}
              title={name}
              detail={dots(detailOf(item), shortWhen(item.at, now))}
              actions={
                <>
                  <LinkButton label={`Open: ${name}`} onClick={() => onNavigate(pathOf(item))}>
                    Open
                  </LinkButton>
                  <DoneBox aria-label={`Done: ${name}`} checked={false} onChange={() => closeItem(item)} />
                </>
              }
            >
              {item.words && <p className="kivo-text-quiet">{item.words}</p>}
            </TaskRow>
          )
        })}
      </ul>
    </TodayCard>
  )
}
