/*
 * Shows a corner card for the one closed line that the closed-lines state picks as its reminder,
 * or nothing. Both buttons report back to that state: opening clears the closure, and keeping it
 * closed, like Escape, stores the closure's key as dismissed. The next reminder, if there is one,
 * then takes the card's place.
 */
import { useAction } from '#renderer/data/saving/useAction.ts'
import type { ShellProps } from '#renderer/frame/shell/feature.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { CornerCard } from '#ui/dialogs/CornerCard.tsx'
import { logoSmall } from '#ui/pictures/logos.ts'

import { reminderBody, type ClosedLineRow } from './closedLineRows.ts'
import { useClosedLines } from './useClosedLines.ts'

export function ClosedLineReminder(shell: Pick<ShellProps, 'session' | 'lines'>) {
  const { reminder, reopen, keepClosed } = useClosedLines(shell)
  if (!reminder) return null
  return (
    <ReminderCard
      key={reminder.key}
      row={reminder}
      onOpen={() => reopen(reminder.lineId)}
      onKeep={() => keepClosed(reminder.key)}
    />
  )
}

interface ReminderCardProps {
  row: ClosedLineRow
  onOpen: () => Promise<void>
  onKeep: () => void
}

/**
 * Mounted under the reminder's key, so a failed or running attempt for one line doesn't carry over
 * to the card of the next.
 */
function ReminderCard({ row, onOpen, onKeep }: ReminderCardProps) {
  const open = useAction(onOpen, { check: ['lines'], inline: true })
  return (
    <CornerCard
      eyebrow={
        <>
          <img src={logoSmall} alt="" width={16} height={16} />
          Kivo · now
        </>
      }
      title={row.title}
      text={reminderBody(row)}
      error={open.failure && 'Couldn’t open the line. Try again.'}
      onEscape={onKeep}
    >
      <ActionButton onClick={onKeep}>Keep closed</ActionButton>
      <ActionButton look="filled" busy={open.busy} onClick={() => open.run()}>
        {open.busy ? 'Opening…' : 'Open line'}
      </ActionButton>
    </CornerCard>
  )
}
