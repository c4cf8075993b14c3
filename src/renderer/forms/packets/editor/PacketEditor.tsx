/*
 * Holds the editing of one packet and hands the result to either layout. usePatched supplies the
 * packet to show and a patch function, and edits to the forms, the name and the link go through
 * save, which also remembers whether the last one failed. The layouts get finished elements and
 * callbacks in one object, so they differ in looks and not in behaviour. Deleting goes its own
 * way, through its dialog, and then takes the packet off the shared list.
 */
import { useState } from 'react'

import './packetEditor.css'
import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import { NeededBy } from '#renderer/data/needs/NeededBy.tsx'
import { useConfirmNeeded } from '#renderer/data/needs/useNeeds.ts'
import type { Load } from '#renderer/data/reading/useLoad.ts'
import { useAction } from '#renderer/data/saving/useAction.ts'
import { usePatched } from '#renderer/data/saving/usePatched.ts'
import { DeletePacketDialog, PacketNameDialog } from '#renderer/forms/packets/PacketDialogs.tsx'
import { PACKET_FAILURE, packetBlocker } from '#renderer/forms/packets/packetWords.ts'
import type { Packet, PacketFormOption } from '#shared/forms/packets.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { SendIcon } from '#ui/icons/icons.ts'
import { LoadError } from '#ui/states/LoadError.tsx'
import { useToast } from '#ui/useToast.ts'

import { PacketDetail } from './PacketDetail.tsx'
import { PacketFormList } from './PacketFormList.tsx'
import type { PacketLayoutProps } from './packetLayout.ts'
import { PacketSpineEditor } from './PacketSpineEditor.tsx'

interface PacketEditorProps {
  packet: Packet
  packets: Load<Packet[]>
  forms: Load<PacketFormOption[]>
  admin: boolean
  spine: boolean
  onBack: () => void
}

/** The saving and the dialogs that both layouts share. Each change shows at once and is saved in turn. */
export function PacketEditor({ packet: saved, packets, forms, admin, spine, onBack }: PacketEditorProps) {
  const toast = useToast()
  const confirmNeeded = useConfirmNeeded()
  const sendForms = useSendForms()
  const [dialog, setDialog] = useState<'rename' | 'delete' | null>(null)
  // Set anew after every save, so a later success clears the failed mark.
  const [lastFailed, setLastFailed] = useState(false)
  const id = saved.bundle_id

  // Presents a single packet's setter on top of the list's. Only the entry with this id is
  // replaced, by a value or by a function of the old one. The others keep their identity, and an
  // id no longer in the list changes nothing.
  const set: Load<Packet>['set'] = (next) =>
    packets.set((all) => all.map((one) => (one.bundle_id !== id ? one : typeof next === 'function' ? next(one) : next)))
  const {
    value: packet = saved,
    patch,
    saving,
  } = usePatched(
    { data: saved, set, reload: packets.reload },
    (changes, { items }) => window.kivo.formsPackets.save(id, changes, items),
    PACKET_FAILURE,
  )
  const copyLink = useAction(() => window.kivo.system.copyToClipboard(packet.hosted_url ?? ''), {
    failure: 'The link couldn’t be copied.',
    onDone: () => toast.success('Link copied'),
  })

  // Resolves to whether the change was saved. The rename dialog relies on that: it closes on true
  // and stays open with the typed text on false.
  async function save(changes: Partial<Packet>): Promise<boolean> {
    const worked = await patch(changes)
    setLastFailed(!worked)
    return worked
  }

  async function toggleLink() {
    const thing = { kind: 'packet', id } as const
    const question = {
      title: `Turn off the link to ${packet.name}?`,
      text: (
        <>
          Clients who have the link can’t open it until you turn it on again.
          <NeededBy thing={thing} />
        </>
      ),
      confirmLabel: 'Turn link off',
      danger: true,
    }
    // Turning the link on needs no question, so the first test skips it. Turning it off saves only
    // after a yes: with enabled true and a declined question, nothing changes.
    if (!packet.enabled || (await confirmNeeded(thing, question))) await save({ enabled: !packet.enabled })
  }

  // One value both disables the send button and explains why in its title. The button is also
  // disabled during a save, so that a packet isn't sent halfway through a change.
  const blocker = packetBlocker(packet)
  // The form list is offered only once the items are loaded. Editing an unloaded list could save
  // it as if the packet held no other forms.
  const layout: PacketLayoutProps = {
    packet,
    admin,
    formList: packet.items_loaded ? (
      <PacketFormList
        items={packet.items}
        forms={forms}
        admin={admin}
        spine={spine}
        onChange={(items) => save({ items })}
      />
    ) : (
      <LoadError what="this packet’s forms" text="They can’t be changed until they load." onRetry={packets.reload} />
    ),
    sendButton: sendForms.canSend && (
      <ActionButton
        look="filled"
        disabled={!!blocker || saving}
        title={blocker ?? undefined}
        onClick={() => sendForms.open({ what: { kind: 'packet', id } })}
      >
        <SendIcon size={16} />
        Send to a client
      </ActionButton>
    ),
    onCopyLink: packet.enabled && packet.hosted_url ? () => copyLink.run() : null,
    // The promise is dropped on purpose, as the layout expects a plain callback.
    onToggleLink: () => void toggleLink(),
    onRename: () => setDialog('rename'),
    onDelete: () => setDialog('delete'),
  }

  return (
    <>
      {spine ? (
        <PacketSpineEditor
          {...layout}
          forms={forms.data}
          save={saving ? 'saving' : lastFailed ? 'failed' : 'idle'}
          onBack={onBack}
        />
      ) : (
        <PacketDetail {...layout} />
      )}
      {dialog === 'rename' && (
        <PacketNameDialog
          packet={packet}
          onClose={() => setDialog(null)}
          onSubmit={async (changes) => (await save(changes)) && setDialog(null)}
        />
      )}
      {dialog === 'delete' && (
        <DeletePacketDialog
          packet={packet}
          onClose={() => setDialog(null)}
          onDeleted={() => {
            // The entry is removed before going back, so the list that appears no longer shows the
            // deleted packet.
            packets.set((all) => all.filter(({ bundle_id }) => bundle_id !== id))
            onBack()
          }}
        />
      )}
    </>
  )
}
