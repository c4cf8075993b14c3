/*
 * Draws the packets as rows, in one form for each of the two page layouts. Both report a click
 * through onOpen and keep no selection of their own. The spine list also checks every packet
 * against the loaded forms and flags problems, while the classic list marks the chosen packet.
 * They share a send button that decides for itself whether it appears.
 */
import { useSendForms } from '#renderer/data/clients/useSendForms.ts'
import type { Packet, PacketFormOption } from '#shared/forms/packets.ts'
import { dots } from '#shared/values/words.ts'
import { ActionButton } from '#ui/ActionButton.tsx'
import { PacketIcon, SendIcon } from '#ui/icons/icons.ts'
import { ListRow } from '#ui/page/ListRow.tsx'
import { StatusDot } from '#ui/spine/StatusDot.tsx'

import { linkWord, packetBlocker, packetProblems, packetSubtitle, problemsText } from './packetWords.ts'

interface PacketListProps {
  packets: Packet[]
  onOpen: (packet: Packet) => void
}

export function PacketSpineList({
  packets,
  forms,
  onOpen,
}: PacketListProps & { forms: PacketFormOption[] | undefined }) {
  return (
    <section className="kivo-packets-page__list" aria-label="Packets">
      {packets.map((packet) => {
        // The forms may be undefined here, as the page shows its packets even when the forms
        // couldn't be loaded.
        const count = packetProblems(packet, forms)
        // Either false or the text. The same value picks the attention dot over the packet icon
        // and adds the words to the subtitle, so the two can't disagree.
        const problems = count > 0 && problemsText(count)
        return (
          <ListRow
            key={packet.bundle_id}
            icon={
              <span className="kivo-packets-page__margin">
                {problems ? <StatusDot tone="attention" label={problems} /> : <PacketIcon size={18} />}
              </span>
            }
            title={packet.name}
            subtitle={dots(packetSubtitle(packet), problems)}
            meta={linkWord(packet.enabled)}
            trailing={
              <span className="kivo-packets-page__send">
                <SendButton packet={packet} />
              </span>
            }
            onClick={() => onOpen(packet)}
          />
        )
      })}
    </section>
  )
}

/**
 * The chosen row is found by object identity, so chosen must be taken from this same packets
 * array. A copy with equal fields would leave every row unselected.
 */
export function PacketClassicList({ packets, chosen, onOpen }: PacketListProps & { chosen: Packet | undefined }) {
  return (
    <section className="kivo-packets-page__list" aria-label="Packets">
      {packets.map((packet) => (
        <ListRow
          key={packet.bundle_id}
          icon={<PacketIcon size={18} />}
          title={packet.name}
          subtitle={dots(packetSubtitle(packet), !packet.enabled && 'link off')}
          trailing={<SendButton packet={packet} iconOnly />}
          selected={packet === chosen}
          onClick={() => onOpen(packet)}
        />
      ))}
    </section>
  )
}

function SendButton({ packet, iconOnly = false }: { packet: Packet; iconOnly?: boolean }) {
  const { canSend, open } = useSendForms()
  // A packet with a blocker gets no button at all here, unlike in the editor, where the button
  // stays and is disabled with the reason as its title.
  if (!canSend || packetBlocker(packet)) return null
  return (
    <ActionButton
      look={iconOnly ? 'icon' : 'tinted'}
      aria-label={`Send ${packet.name} to a client`}
      title="Send to a client"
      onClick={() => open({ what: { kind: 'packet', id: packet.bundle_id } })}
    >
      {iconOnly ? <SendIcon size={16} /> : 'Send'}
    </ActionButton>
  )
}
