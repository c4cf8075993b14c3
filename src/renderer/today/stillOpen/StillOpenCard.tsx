/*
 * Lists clients who are still waiting after somebody has begun to deal with them, one row each. A
 * row takes its icon, name, detail and link from the client's newest item, while the quoted words
 * come from all of their items. Opening only navigates; ticking the box hands the whole row to the
 * action from useStillOpen, which settles every item in it.
 */
import { playPath, textsPath } from '#renderer/frame/shell/navigation.ts'
import { quotedTexts } from '#renderer/today/needYou/needYouWords.ts'
import type { RowContext } from '#renderer/today/page/useRowNames.ts'
import { TaskRow } from '#renderer/today/TaskRow.tsx'
import { TodayCard } from '#renderer/today/TodayCard.tsx'
import { callPath } from '#shared/calls/callHistory.ts'
import { shortWhen } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'
import { MessageIcon, MessageLockIcon, PhoneMissedIcon, VoicemailIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'
import { DoneBox } from '#ui/spine/Done.tsx'

import type { OpenItem } from './stillOpenRows.ts'
import type { useStillOpen } from './useStillOpen.ts'

const ICONS = { voicemail: VoicemailIcon, missed: PhoneMissedIcon, secure: MessageLockIcon, text: MessageIcon }

const DETAILS = {
  voicemail: 'Voicemail',
  missed: 'Missed call · called back, not reached',
  secure: 'Secure chat · read, not settled yet',
  text: 'Text · read, not settled yet',
}

/**
 * An unread answer comes first, since "not settled yet" would hide that the client never saw what
 * was written.
 */
const detailOf = ({ kind, answerUnread }: OpenItem) =>
  answerUnread ? 'Secure chat · ended before they read it' : DETAILS[kind]

/**
 * The chat has to be checked first: the id of a secure item is that of a message, and would
 * otherwise end up in the path of a call. A voicemail opens where it can be played, a missed call
 * in the history.
 */
function pathOf({ kind, id, phone, lineId, chatId }: OpenItem): string {
  if (chatId) return `/messages/secure/${encodeURIComponent(chatId)}`
  if (kind === 'text') return textsPath(phone, lineId)
  return kind === 'voicemail' ? playPath(id) : callPath(id)
}

/** Below the day. It adds to no count, and hides no row: the last one may be the client who needs somebody most. */
export function StillOpenCard({ rows, done, context }: ReturnType<typeof useStillOpen> & { context: RowContext }) {
  // Without rows there is no card at all, not even its title.
  if (rows.length === 0) return null
  const { names, now, onNavigate } = context
  return (
    <TodayCard title="Still open" note={rows.length}>
      <ul>
        {rows.map((row) => {
          // The items are sorted newest first and never empty, so there is always one to take.
          const [newest] = row.items
          // An empty name also falls through to the general word, hence || and not ??.
          const name = names.person(newest.phone, newest.at) || (newest.kind === 'secure' ? 'A client' : 'A caller')
          // Calls and secure messages have no body and drop out. The rest is turned round to read
          // in the order in which it was written: texts at 12 and 9 are quoted as 9, then 12.
          const words = quotedTexts(row.items.flatMap(({ body }) => (body ? { body } : [])).toReversed())
          return (
            <TaskRow
              key={row.key}
              icon={ICONS[newest.kind]}
              title={name}
              detail={dots(detailOf(newest), shortWhen(newest.at, now))}
              actions={
                <>
                  <LinkButton label={`Open: ${name}`} onClick={() => onNavigate(pathOf(newest))}>
                    Open
                  </LinkButton>
                  <DoneBox aria-label={`Done: ${name}`} checked={done.isBusy(row.key)} onChange={() => done.run(row)} />
                </>
              }
            >
              {words && <p className="kivo-text-quiet">{words}</p>}
            </TaskRow>
          )
        })}
      </ul>
    </TodayCard>
  )
}
