/*
 * Dialogs for naming a packet and for deleting one. The name dialog serves both creating and
 * renaming: it holds the typed text in its own state, tidies it on submit and passes it to
 * onSubmit, so it doesn't know which of the two is happening. The delete dialog calls the bridge
 * itself and leaves updating the list to onDeleted.
 */
import { Input } from 'antd'
import { useState } from 'react'

import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { useAction } from '#renderer/data/saving/useAction.ts'
import {
  MAX_PACKET_NAME,
  MAX_PACKET_NOTE,
  PACKET_NAME_MISSING,
  type NewPacket,
  type Packet,
} from '#shared/forms/packets.ts'
import { Dialog } from '#ui/dialogs/Dialog.tsx'
import { Field, Fields } from '#ui/Field.tsx'

import { PACKET_FAILURE } from './packetWords.ts'

interface PacketNameDialogProps {
  /** Without one, the dialog is for a new packet. */
  packet?: Packet
  /**
   * Wired to the dialog's own closing only. Submitting doesn't call it, which is why onSubmit has
   * to close the dialog.
   */
  onClose: () => void
  /** Closes the dialog if it succeeds. */
  onSubmit: (input: NewPacket) => Promise<unknown>
}

export function PacketNameDialog({ packet, onClose, onSubmit }: PacketNameDialogProps) {
  // The packet is read just once, when the dialog mounts. A later change to the prop doesn't
  // overwrite what is being typed.
  const [name, setName] = useState(packet?.name ?? '')
  const [note, setNote] = useState(packet?.description ?? '')
  // Holds back the missing-name error until the first submit, so a new packet doesn't open with a
  // complaint.
  const [tried, setTried] = useState(false)
  const save = useAction(onSubmit, { ...PACKET_FAILURE, check: ['forms', 'packets'], inline: true })

  function submit() {
    setTried(true)
    // A name of spaces counts as missing and nothing is sent. Otherwise both texts are trimmed,
    // and a blank note becomes null: "  Intake " with an empty note is saved as name "Intake",
    // description null.
    if (name.trim()) save.run({ name: name.trim(), description: note.trim() || null })
  }

  return (
    <Dialog
      centered
      title={packet ? 'Rename packet' : 'New packet'}
      onClose={onClose}
      busy={save.busy}
      error={save.error}
      action={{ label: packet ? 'Save' : 'Create packet', busyLabel: 'Saving…', onClick: submit }}
    >
      <Fields>
        <Field label="Name" error={tried && !name.trim() && PACKET_NAME_MISSING} announce>
          {(control) => (
            <Input
              {...control}
              autoFocus
              maxLength={MAX_PACKET_NAME}
              placeholder="New adult client"
              value={name}
              onChange={({ target }) => setName(target.value)}
            />
          )}
        </Field>
        <Field label="What the client sees (optional)">
          {(control) => (
            <Input
              {...control}
              maxLength={MAX_PACKET_NOTE}
              placeholder="A few forms before your first visit"
              value={note}
              onChange={({ target }) => setNote(target.value)}
            />
          )}
        </Field>
      </Fields>
    </Dialog>
  )
}

export function DeletePacketDialog({
  packet,
  onClose,
  onDeleted,
}: {
  packet: Packet
  onClose: () => void
  onDeleted: () => void
}) {
  const remove = useAction(() => window.kivo.formsPackets.remove(packet.bundle_id), {
    ...PACKET_FAILURE,
    check: ['forms', 'packets'],
    inline: true,
    onDone: onDeleted,
  })
  return (
    <Dialog
      centered
      title={`Delete ${packet.name}?`}
      onClose={onClose}
      busy={remove.busy}
      error={remove.error}
      action={{ label: 'Delete packet', busyLabel: 'Deleting…', danger: true, onClick: remove.run }}
    >
      <div className="kivo-dialog__text">
        <p>Its link stops working. The forms in it stay in My forms.</p>
        <NeededBy thing={{ kind: 'packet', id: packet.bundle_id }} />
      </div>
    </Dialog>
  )
}
