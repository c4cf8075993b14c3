/*
 * Lays out the packet editor as a page with a toolbar, a main card for the form list and an aside
 * for the settings. It keeps no state: the list and the send button arrive ready-made as nodes,
 * and each action is a callback from the parent. The status under the title is worked out at each
 * render from the link, the save state and the number of forms with a problem.
 */
import { Button } from 'antd'
import type { ReactNode } from 'react'

import {
  PACKET_DUE_TEXT,
  PACKET_REMINDER_TEXT,
  packetProblems,
  packetStatusLine,
  type SaveState,
} from '#renderer/forms/packets/packetWords.ts'
import type { PacketFormOption } from '#shared/forms/packets.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { LinkButton } from '#ui/LinkButton.tsx'
import { CrumbPage } from '#ui/page/CrumbPage.tsx'
import type { ToolbarProps } from '#ui/page/Toolbar.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import type { PacketLayoutProps } from './packetLayout.ts'

/**
 * Takes `onBack` and `children` out and passes every other toolbar prop on to CrumbPage untouched,
 * so a caller can set a title, subtitle or actions without this frame naming them.
 */
export function PacketSpineFrame({
  onBack,
  children,
  ...toolbar
}: ToolbarProps & { onBack: () => void; children: ReactNode }) {
  return (
    <CrumbPage crumb="Packets" onBack={onBack} {...toolbar}>
      {children}
    </CrumbPage>
  )
}

interface PacketSpineEditorProps extends PacketLayoutProps {
  /**
   * Undefined while the forms aren't known. No problems are counted then, so the status line
   * doesn't warn about forms that merely haven't loaded.
   */
  forms: PacketFormOption[] | undefined
  /**
   * Describes the latest change to the packet. While it is 'saving' or 'failed', the status line
   * shows that instead of the problem count.
   */
  save: SaveState
  onBack: () => void
}

/**
 * Without `admin`, the page still shows the settings but leaves out Rename, Delete, the link
 * switch and the note button. `onCopyLink` has its own rule: it may be null for an admin too, and
 * the Copy link button goes away with it. `onRename` serves both the Rename button and the note
 * button, so whatever it opens has to cover the name and the note.
 */
export function PacketSpineEditor(props: PacketSpineEditorProps) {
  const { packet, forms, admin, save, onCopyLink, onRename } = props
  const { enabled, description } = packet
  // A packet with its link on, nothing being saved and two deleted forms gives the texts "Link
  // on", "Saved" and "2 forms need attention", with the dot shown.
  const status = packetStatusLine({ enabled, save, problems: packetProblems(packet, forms) })

  return (
    <PacketSpineFrame
      title={packet.name}
      onBack={props.onBack}
      subtitle={
        <span className="kivo-packet-editor__status" role="status">
          {status.attention && <StatusDot tone="attention" />}
          {status.text}
        </span>
      }
      actions={
        <>
          {admin && (
            <>
              <ActionButton onClick={onRename}>Rename</ActionButton>
              <Button danger onClick={props.onDelete}>
                Delete
              </Button>
            </>
          )}
          {props.sendButton}
        </>
      }
    >
      <div className="kivo-packet-editor">
        <section className="kivo-card kivo-packet-editor__main">
          <h2 className="kivo-text-heading">{packet.name}</h2>
          <p className="kivo-text-quiet">
            Forms, in the order the client sees them.
            {admin && packet.items.length > 1 && ' Drag to reorder, or use Move up and Move down.'}
          </p>
          {props.formList}
        </section>
        <aside className="kivo-packet-editor__settings" aria-label="Packet settings">
          <dl>
            <dt>When it’s due</dt>
            <dd>{PACKET_DUE_TEXT}</dd>
            <dt>Reminders</dt>
            <dd>{PACKET_REMINDER_TEXT}</dd>
            <dt>Link</dt>
            <dd>
              <p>{enabled ? 'On' : 'Off · clients can’t open it and it can’t be sent'}</p>
              {onCopyLink && <LinkButton onClick={onCopyLink}>Copy link</LinkButton>}
              {admin && (
                <LinkButton onClick={props.onToggleLink}>{enabled ? 'Turn link off' : 'Turn link on'}</LinkButton>
              )}
            </dd>
            <dt>Note for the client</dt>
            <dd>
              <p className={description ? undefined : 'kivo-text-quiet'}>{description ?? 'No note yet.'}</p>
              {admin && <LinkButton onClick={onRename}>{description ? 'Change note' : 'Add a note'}</LinkButton>}
            </dd>
          </dl>
          <p className="kivo-text-quiet">
            Only published forms can be added. Clients fill them in one after another, in this order.
          </p>
        </aside>
      </div>
    </PacketSpineFrame>
  )
}
