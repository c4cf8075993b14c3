interface OfLine {
  lineId: string | null
}

/** What changed at the practice. It names things by their ids; the screens load what they show. */
export type SignalEnvelopeEvent =
  /** The connection is there, perhaps again. What changed before it was never announced. */
  | { type: 'opened' }
  /** A line's new items can't be fetched any more, or can again. */
  | { type: 'feeds' }
  | (OfLine & { type: 'sms' | 'calls' | 'team-messages' | 'line' })
  | { type: 'people' | 'website-chat' | 'forms' | 'my-calls' | 'quick-replies' | 'blocked-numbers' }
  | { type: 'fax'; faxId: string | null; status: string | null }
  | { type: 'mailing-lists'; listId: string | null }
  | { type: 'practice-todos'; requestId?: string | null }
  | { type: 'port-out'; portOutId: string | null; stage: string | null }
  | (OfLine & { type: 'waitlist'; event?: 'opening' | 'joined'; slotStart?: string })
  | (OfLine & { type: 'emergency-alert'; code: '911' | '933'; bySub: string | null; envelopeId: string | null })
  | { type: 'secure-chat:message'; sessionId: string | null; messageId: string | null }
  | { type: 'secure-chat:read'; sessionId: string | null; messageIds: string[] }
  | { type: 'secure-chat:session-closed' | 'secure-chat:session-joined'; sessionId: string | null }
