/** A staff message of the line-only build, where people are named by their e-mail addresses. */
export interface TeamMessageRecord {
  id: string
  line_id: string
  sender_id: string
  sender_name: string
  body: string
  created_at: number
  /** It was the newest of its conversation when this person last looked there on this computer. */
  seen: boolean
}

export interface DmContact {
  user_id: string
  name: string
  last_message_at: number
}

export interface LineChannel {
  id: string
  name: string
  line_id: string | null
  visibility: string
  created_at: number
}

/** With neither, the line's general messages. */
export interface TeamMessageQuery {
  limit?: number | undefined
  offset?: number | undefined
  dmWith?: string | undefined
  channelId?: string | undefined
}
