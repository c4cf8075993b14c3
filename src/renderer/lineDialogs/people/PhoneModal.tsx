/*
 * Wraps `DeviceLinking` in a dialog for one line and turns `admin` into what may be done inside.
 */
import type { LineModalProps } from '#renderer/lineDialogs/LineDialog.tsx'
import { formatPhone } from '#shared/clients/phone.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'

import { DeviceLinking } from './DeviceLinking.tsx'

interface PhoneModalProps extends LineModalProps {
  admin: boolean
  onOpenRouting: () => void
}

/** The phone that gets a line. What changed there counts once the dialog closes. */
export function PhoneModal({ line, admin, onClose, onChanged, onOpenRouting }: PhoneModalProps) {
  // Takes the first that isn't empty: name, formatted number, then plain words.
  const label = line.display_name || formatPhone(line.telnyx_number) || 'this line'
  return (
    <Dialog
      title={`Phone for ${label}`}
      width={480}
      onClose={() => {
        // Closes first, then reports a change on every close, whether or not something changed.
        onClose()
        onChanged()
      }}
    >
      <DeviceLinking
        lineId={line.id}
        lineLabel={label}
        canRotate={admin}
        onOpenRouting={admin ? onOpenRouting : undefined}
      />
    </Dialog>
  )
}
