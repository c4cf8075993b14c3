import { samePhone } from '#shared/clients/phone.ts'
import type { SecureChatSession } from '#shared/messages/secureChat.ts'

/** An invitation to a secure chat answers what the client said or wrote on that line before. */
export const wasInvited = (
  chats: readonly Pick<SecureChatSession, 'line_id' | 'patient_phone' | 'created_at'>[],
  { phone, lineId, at }: { phone: string; lineId: string; at: number },
): boolean =>
  chats.some((chat) => chat.line_id === lineId && chat.created_at > at && samePhone(chat.patient_phone, phone))
