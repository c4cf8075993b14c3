import type { ReactNode } from 'react'

import type { Packet } from '#shared/forms/packets.ts'

/** What either layout of the editor arranges. */
export interface PacketLayoutProps {
  packet: Packet
  admin: boolean
  formList: ReactNode
  sendButton: ReactNode
  /** Null while there is no link to copy. */
  onCopyLink: (() => void) | null
  onToggleLink: () => void
  onRename: () => void
  onDelete: () => void
}
