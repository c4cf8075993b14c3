/*
 * Asks what should happen to the old number when forwarding ends, and carries out one of two
 * answers. Removing is done here with a request, whose progress and failure show in the dialog;
 * moving is left entirely to the caller. Neither answer changes anything at the phone company,
 * which is why the texts tell the user what to arrange there.
 */
import { useState } from 'react'

import { useAction } from '#renderer/data/saving/useAction.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { RadioCardGroup } from '#ui/RadioCardGroup.tsx'

import type { ForwardingLine } from './useForwardingCheck.ts'

export interface StopForwardingProps {
  line: ForwardingLine
  onClose: () => void
  onRemoved: () => void
  onMove: () => void
}

export function StopForwarding({ line, onClose, onRemoved, onMove }: StopForwardingProps) {
  const { name, number, forwardedFrom } = line
  // Preselects removal, so the dialog's button works without a choice being made first.
  const [choice, setChoice] = useState<'remove' | 'move'>('remove')
  // Null clears the old number stored for the line. `onRemoved` is the action's `onDone`, so the
  // caller drops the number from its own copy after the request, not at the click.
  const remove = useAction(() => window.kivo.lineControls.setForwardedFrom(line.id, null), {
    check: ['lines'],
    inline: true,
    onDone: onRemoved,
  })
  return (
    <Dialog
      title={`Stop forwarding from ${forwardedFrom}?`}
      busy={remove.busy}
      error={remove.error}
      action={
        choice === 'move'
          ? { label: 'Move it to Kivo', onClick: onMove }
          : { label: 'Remove old number', busyLabel: 'Removing…', onClick: remove.run }
      }
      onClose={onClose}
    >
      <p className="kivo-dialog__text">Forwarding is set at your phone company.</p>
      <RadioCardGroup
        aria-label="What Kivo should do"
        value={choice}
        onChange={setChoice}
        options={[
          {
            value: 'remove',
            label: 'Remove the old number',
            description: `Ask your phone company to turn forwarding off. Kivo stops showing and checking ${forwardedFrom}. ${name} keeps its Kivo number, ${number}.`,
          },
          {
            value: 'move',
            label: 'Move the old number to Kivo',
            description: `Bring ${forwardedFrom} to Kivo with Keep my number, so it rings here without forwarding. Leave forwarding on until it has moved.`,
          },
        ]}
      />
    </Dialog>
  )
}
