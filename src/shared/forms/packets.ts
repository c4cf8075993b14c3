export const MAX_PACKET_NAME = 120
export const MAX_PACKET_NOTE = 240
export const PACKET_NAME_MISSING = 'Give the packet a name.'

export interface PacketItem {
  form_id: string
  required: boolean
  /** The service orders the forms by this, not by their place in the list. */
  order_index: number
  title_override?: string | null | undefined
  description_override?: string | null | undefined
}

export interface PacketStats {
  sent: number
  avg_days_to_finish: number | null
}

/** Forms that a client fills out together, in order. The service calls it a bundle. */
export interface Packet {
  bundle_id: string
  name: string
  /** The note that the client sees. */
  description: string | null
  slug: string | null
  /** Whether its link is on. */
  enabled: boolean
  hosted_url: string | null
  items: PacketItem[]
  /** False when the packet's own record couldn't be read. `items` may then be incomplete, and must not be saved. */
  items_loaded: boolean
  updated_at: string | null
  /** Only in the list; null when the sends couldn't be read. */
  stats?: PacketStats | null
}

export interface NewPacket {
  name: string
  description: string | null
}

export interface PacketPatch {
  name?: string | undefined
  description?: string | null | undefined
  items?: PacketItem[] | undefined
  enabled?: boolean | undefined
}

export interface PacketFormOption {
  form_id: string
  name: string
  question_count: number
  /** Clients can open it. */
  publishable: boolean
}
