/*
 * The packets page: it loads packets and forms, reads the chosen packet from the path, and shows a
 * list, an editor or both. In the spine layout the editor takes the place of the whole page. In
 * the classic layout it stands beside the list. Opening and going back are navigations, so the
 * path, not local state, holds the selection; only the dialog for a new packet is kept in state.
 */
import { useState } from 'react'

import './packetsPage.css'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'
import { Loaded } from '#renderer/data/reading/Loaded.tsx'
import type { PageProps } from '#renderer/frame/shell/feature.ts'
import type { NewPacket, Packet } from '#shared/forms/packets.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PlusIcon } from '#ui/icons/icons.ts'
import { Page } from '#ui/page/Page.tsx'
import { SkeletonList } from '#ui/page/SkeletonList.tsx'
import { Toolbar } from '#ui/page/Toolbar.tsx'
import { PageEmptyState } from '#ui/states/PageEmptyState.tsx'

import { PacketEditor } from './editor/PacketEditor.tsx'
import { PacketSpineFrame } from './editor/PacketSpineEditor.tsx'
import { PacketNameDialog } from './PacketDialogs.tsx'
import { PacketClassicList, PacketSpineList } from './PacketLists.tsx'
import { usePacketForms, usePackets } from './usePackets.ts'

const PACKET_BUILDER_SPINE_ENABLED = kivoConfig.packetBuilderSpine
const LIST_PATH = '/forms/packets'

const SUBTITLE = {
  spine: 'Forms a client fills out together, in order. Open one to change its forms, or send it from here.',
  classic: 'Forms a client fills out together, in order. Send one from here or from a contact.',
}

type PacketsPageProps = Pick<PageProps<'PacketsPage'>, 'admin' | 'subPath' | 'onNavigate'> & { spine?: boolean }

export function PacketsPage({ admin, subPath, onNavigate, spine = PACKET_BUILDER_SPINE_ENABLED }: PacketsPageProps) {
  const packets = usePackets()
  const forms = usePacketForms()
  const [creating, setCreating] = useState(false)
  // The first part of the path is the packet id: "abc/more" gives "abc". Without a sub path it is
  // undefined and no packet is named.
  const selectedId = subPath?.split('/')[0]
  const named = packets.data?.find(({ bundle_id }) => bundle_id === selectedId)
  // The classic layout always has a card to fill, so it falls back to the first packet. The spine
  // layout must stay undefined, or its list could never be reached.
  const chosen = named ?? (spine ? undefined : packets.data?.[0])
  const loading = packets.loading || forms.loading

  // Loads both sources again, since trying again after an error should also fetch forms that
  // failed.
  const reload = async () => void (await Promise.all([packets.reload(), forms.reload()]))
  const back = () => onNavigate(LIST_PATH)
  const open = ({ bundle_id }: Packet) => onNavigate(`${LIST_PATH}/${encodeURIComponent(bundle_id)}`)

  async function create(input: NewPacket) {
    // If this rejects, nothing below runs: the dialog stays open and the list is unchanged.
    const packet = await window.kivo.formsPackets.create(input)
    // The new packet may already be in the list if a reload brought it in meanwhile. Dropping that
    // entry keeps its bundle_id, which is also the row key, from appearing twice.
    const others = (all: Packet[]) => all.filter(({ bundle_id }) => bundle_id !== packet.bundle_id)
    // The stats are filled in by hand, with nothing sent and no average yet, and the packet goes
    // to the top.
    packets.set((all) => [{ ...packet, stats: { sent: 0, avg_days_to_finish: null } }, ...others(all)])
    if (!packets.data) await packets.reload()
    setCreating(false)
    open(packet)
  }

  // Keyed by id, so switching packets mounts a new editor. Otherwise an open dialog or a
  // failed-save mark would carry over to the next packet.
  const editor = chosen && (
    <PacketEditor
      key={chosen.bundle_id}
      packet={chosen}
      packets={packets}
      forms={forms}
      admin={admin}
      spine={spine}
      onBack={back}
    />
  )

  // While a named packet loads, the editor's frame is shown instead of the list, which would
  // otherwise flash by. An id that matches nothing after loading falls through to the list.
  if (spine && selectedId && loading) {
    return (
      <PacketSpineFrame title="Packet" onBack={back}>
        <SkeletonList rows={4} label="Loading packet" />
      </PacketSpineFrame>
    )
  }
  if (spine && editor) return editor

  function body(all: Packet[]) {
    // Only an admin gets the action for creating a packet from the empty page.
    if (all.length === 0)
      return <PageEmptyState kind="packets" onAction={admin ? () => setCreating(true) : undefined} />
    if (spine) return <PacketSpineList packets={all} forms={forms.data} onOpen={open} />
    return (
      <div className="kivo-packets-page__columns">
        <PacketClassicList packets={all} chosen={chosen} onOpen={open} />
        {editor}
      </div>
    )
  }

  return (
    <Page
      header={
        <Toolbar
          title="Packets"
          subtitle={spine ? SUBTITLE.spine : SUBTITLE.classic}
          actions={
            admin && (
              <ActionButton look="filled" onClick={() => setCreating(true)}>
                <PlusIcon size={16} />
                New packet
              </ActionButton>
            )
          }
        />
      }
    >
      <Loaded
        from={{ ...packets, data: loading ? undefined : packets.data, reload }}
        what="packets"
        placeholder={<SkeletonList rows={4} label="Loading packets" />}
      >
        {body}
      </Loaded>
      {creating && <PacketNameDialog onClose={() => setCreating(false)} onSubmit={create} />}
    </Page>
  )
}
