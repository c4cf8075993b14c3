/*
 * Asks for confirmation before a line is removed and spells out what is lost. It makes no server
 * call itself: the caller does the removal in `onConfirm`. Two ways out are offered alongside,
 * moving the number to another company or opening something that still needs the line, which also
 * cancels this dialog.
 */
import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { e911LossText } from '#renderer/lines/emergency/e911State.ts'
import { nameOfLine } from '#renderer/lines/lineWords.ts'
import { formatPhone } from '#shared/clients/phone.ts'
import type { ServerLine } from '#shared/lines/lines.ts'
import { ConfirmDanger } from '#ui/dialogs/ConfirmDanger.tsx'

import { MoveNumberFirst } from './MoveNumberFirst.tsx'

export interface RemoveLineDialogProps {
  line: ServerLine
  /** All lines of the practice. */
  lines: readonly ServerLine[]
  onMoveNumber: () => void
  onConfirm: () => Promise<unknown>
  onCancel: () => void
}

export function RemoveLineDialog({ line, lines, onMoveNumber, onConfirm, onCancel }: RemoveLineDialogProps) {
  const name = nameOfLine(line)
  // Depends on the other lines as well as this one. When there is nothing to say about 911, the
  // list below simply has one entry less.
  const emergency = e911LossText(line, lines)
  return (
    <ConfirmDanger
      open
      title={`Remove ${name}?`}
      consequencesTitle=""
      consequences={[
        `Calls and texts to ${formatPhone(line.telnyx_number)} stop right away.`,
        ...(emergency ? [emergency] : []),
        'The number goes back to the phone company. You may not get it back.',
        'Your call, voicemail and text history stays in Kivo.',
      ]}
      extra={
        <>
          <NeededBy thing={{ kind: 'line', id: line.id }} onOpen={onCancel} />
          <MoveNumberFirst onMoveNumber={onMoveNumber} />
        </>
      }
      confirmText={name}
      confirmLabel={`Remove ${name}`}
      onConfirm={onConfirm}
      onCancel={onCancel}
    />
  )
}
