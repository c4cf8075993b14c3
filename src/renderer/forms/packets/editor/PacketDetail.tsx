/*
 * Lays out one packet as a card: name, client note, actions, forms and due text. It holds no state
 * and saves nothing. The form list and the send button arrive as ready-made elements, and the
 * callbacks lead back to the editor that owns the saving and the dialogs. Rename, link and delete
 * sit in a menu shown to admins alone.
 */
import { PACKET_DUE_TEXT, PACKET_REMINDER_TEXT } from '#renderer/forms/packets/packetWords.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { RowMenu } from '#ui/RowMenu.tsx'

import type { PacketLayoutProps } from './packetLayout.ts'

/** The classic layout: a card beside the list. */
export function PacketDetail({
  packet,
  admin,
  formList,
  sendButton,
  onCopyLink,
  onToggleLink,
  onRename,
  onDelete,
}: PacketLayoutProps) {
  // The enabled flag drives both the "Link off" note and the wording of the menu entry.
  // onToggleLink is told no target, so its owner must work out the opposite from the same packet.
  const { name, description, enabled } = packet
  return (
    <section className="kivo-card kivo-packet-editor__card" aria-label={name}>
      <header>
        <h2 className="kivo-text-heading">{name}</h2>
        <p className="kivo-text-quiet">
          {description ? `What the client sees: “${description}”` : 'No note for the client yet.'}
        </p>
      </header>
      <div className="kivo-packet-editor__actions">
        {sendButton}
        {onCopyLink && <ActionButton onClick={onCopyLink}>Copy link</ActionButton>}
        {!enabled && <span className="kivo-text-quiet">Link off</span>}
        {admin && (
          <RowMenu
            label={`More for ${name}`}
            items={[
              { label: 'Rename', onSelect: onRename },
              { label: enabled ? 'Turn link off' : 'Turn link on', onSelect: onToggleLink },
              'divider',
              { label: 'Delete packet', danger: true, onSelect: onDelete },
            ]}
          />
        )}
      </div>
      <div>
        <h3 className="kivo-text-quiet">Forms, in the order the client sees them</h3>
        {formList}
      </div>
      <div>
        <h3 className="kivo-text-quiet">When it’s due</h3>
        <p>{PACKET_DUE_TEXT}</p>
        <p>Reminders: {PACKET_REMINDER_TEXT}</p>
      </div>
    </section>
  )
}
