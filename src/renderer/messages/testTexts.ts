/*
 * Builds a whole conversation or message for tests, in which `more` is spread last and so replaces
 * any default.
 */
import type { DecryptedMessage, ListedConversation } from '#shared/messages/messages.ts'

/**
 * Two defaults follow other fields: with last_message_at set to 5, said_at is 5 as well, unless
 * `more` sets it too.
 */
export const testConversation = (more: Partial<ListedConversation> = {}): ListedConversation => ({
  id: 'c1',
  line_id: 'front',
  contact_phone: '+15035550142',
  contact_phone_norm: more.contact_phone ?? '+15035550142',
  last_message_at: 1,
  unread_count: 0,
  channel: 'sms',
  contact_hash: null,
  preview: null,
  unread_texts: [],
  unread_since: null,
  said_at: more.last_message_at ?? 1,
  ...more,
})

export const testText = (more: Partial<DecryptedMessage> = {}): DecryptedMessage => ({
  id: 'm1',
  conversation_id: 'c1',
  direction: 'inbound',
  body: 'Hello',
  attachments_count: 0,
  files_pending: false,
  sender_id: null,
  sender_verified: 0,
  status: 'read',
  created_at: 1,
  send_at: null,
  automatic: null,
  opt_out: null,
  ...more,
})
