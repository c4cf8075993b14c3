/*
 * Lists clients whose words were opened but not answered, each with links to open the item or mark
 * it done. The rows arrive already chosen and sorted, while names, the current time and navigation
 * come from the page's context. Folding follows the same limit and label as the to-do groups.
 * Whether an item has a conversation decides both its icon and where it opens.
 */
import { useState } from 'react'

import { conversationPath, playPath } from '#renderer/frame/shell/navigation.ts'
import { placeholderWords } from '#renderer/messages/thread/threadWords.ts'
import { quoted } from '#renderer/today/needYou/needYouWords.ts'
import type { RowContext } from '#renderer/today/page/useRowNames.ts'
import { TaskRow } from '#renderer/today/TaskRow.tsx'
import { TodayCard } from '#renderer/today/TodayCard.tsx'
import { COLLAPSED_ROWS, showMoreLabel } from '#renderer/today/todos/todoRules.ts'
import { shortWhen } from '#shared/day.ts'
import { dots } from '#shared/words.ts'
import { MessageIcon, VoicemailIcon } from '#ui/icons/icons.ts'
import { LinkButton } from '#ui/LinkButton.tsx'

import type { HeardItem } from './unanswered.ts'
import { needsNoAnswer } from './useUnanswered.ts'

function wordsOf(text: string | undefined): string {
  // Undefined and empty mean different things: no text at all is a voicemail, while an empty one
  // is a message without words. Other texts are quoted unless placeholderWords has its own wording
  // for them.
  if (text === undefined) return 'Voicemail'
  return text ? (placeholderWords(text) ?? quoted(text)) : 'Text'
}

/** Below the day, so that nobody is forgotten who was read between two sessions. It counts nowhere. */
export function UnansweredCard({ rows, context }: { rows: readonly HeardItem[]; context: RowContext }) {
  // The hook stands before the early return, since React needs the same hooks to run on each
  // render, with or without rows.
  const [expanded, setExpanded] = useState(false)
  if (rows.length === 0) return null
  const { names, now, onNavigate } = context
  const toggleLabel = showMoreLabel(rows.length, expanded)
  return (
    <TodayCard title="Opened, but not answered" note={rows.length}>
      <ul>
        {(expanded ? rows : rows.slice(0, COLLAPSED_ROWS)).map(({ id, phone, at, text, conversationId, callId }) => {
          // The name also goes into the label of both links, which sets apart links that read just
          // "Done" or "Open" in each row.
          const name = names.person(phone, at)
          // Without a conversation the item opens by its call, as a voicemail to play.
          const path = conversationId ? conversationPath(conversationId) : playPath(callId ?? '')
          return (
            <TaskRow
              key={id}
              icon={conversationId ? MessageIcon : VoicemailIcon}
              title={name}
              detail={dots(wordsOf(text), shortWhen(at, now))}
              actions={
                <>
                  <LinkButton label={`Done: ${name}`} onClick={() => needsNoAnswer(id)}>
                    Done
                  </LinkButton>
                  <LinkButton label={`Open: ${name}`} onClick={() => onNavigate(path)}>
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
