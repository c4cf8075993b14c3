import { useState } from 'react'

import { conversationPath, playPath } from '#renderer/frame/shell/navigation.ts'
import { placeholderWords } from '#renderer/messages/thread/threadWords.ts'
import { quoted } from '#renderer/today/needYou/needYouWords.ts'
import { callPath } from '#renderer/today/page/todayRules.ts'
import type { RowContext } from '#renderer/today/page/useRowNames.ts'
import { TaskRow } from '#renderer/today/TaskRow.tsx'
import { TodayCard } from '#renderer/today/TodayCard.tsx'
import { COLLAPSED_ROWS, showMoreLabel } from '#renderer/today/todos/todoRules.ts'
import { shortWhen } from '#shared/day.ts'
import { dots } from '#shared/words.ts'
import { MessageIcon, PhoneMissedIcon, VoicemailIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { OpenItem } from './stillOpen.ts'
import { closeItem } from './useStillOpen.ts'

const ICONS = { text: MessageIcon, voicemail: VoicemailIcon, missed: PhoneMissedIcon }

function detailOf({ kind, text, calledBack }: OpenItem): string {
  if (kind === 'text') return text ? (placeholderWords(text) ?? quoted(text)) : 'Text'
  if (kind === 'voicemail') return 'Voicemail'
  return dots('Missed call', calledBack && 'called back, not reached')
}

function pathOf({ kind, conversationId = '', callId = '' }: OpenItem): string {
  if (kind === 'text') return conversationPath(conversationId)
  return kind === 'voicemail' ? playPath(callId) : callPath(callId)
}

/** Below the day, so that nobody is forgotten whose text was read between two sessions. It adds to no count. */
export function StillOpenCard({ rows, context }: { rows: readonly OpenItem[]; context: RowContext }) {
  const [expanded, setExpanded] = useState(false)
  if (rows.length === 0) return null
  const { names, now, onNavigate } = context
  const toggleLabel = showMoreLabel(rows.length, expanded)
  return (
    <TodayCard title="Still open" note={rows.length}>
      <ul>
        {(expanded ? rows : rows.slice(0, COLLAPSED_ROWS)).map((item) => {
          const name = names.person(item.phone, item.at)
          return (
            <TaskRow
              key={item.id}
              icon={ICONS[item.kind]}
              title={name}
              detail={dots(detailOf(item), shortWhen(item.at, now))}
              actions={
                <>
                  <LinkButton label={`Done: ${name}`} onClick={() => closeItem(item)}>
                    Done
                  </LinkButton>
                  <LinkButton label={`Open: ${name}`} onClick={() => onNavigate(pathOf(item))}>
                    Open
                  </LinkButton>
                </>
              }
            />
          )
        })}
      </ul>
      {toggleLabel && (
        <LinkButton expanded={expanded} onClick={() => setExpanded(!expanded)}>
          {toggleLabel}
        </LinkButton>
      )}
    </TodayCard>
  )
}
