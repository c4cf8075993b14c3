export interface QuickReplyWords {
  /** Names the reply in the menu. */
  label: string
  /** What goes into the text. */
  body: string
}

export interface QuickReply extends QuickReplyWords {
  id: string
  sort_order: number
}

export interface QuickRepliesState {
  replies: QuickReply[]
  /** Null when the list came from this computer's copy, which doesn't say. */
  can_edit: boolean | null
  source: 'practice' | 'cache'
}
