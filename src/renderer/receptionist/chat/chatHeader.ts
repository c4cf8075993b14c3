// How the chat introduces itself to visitors.
import { DEFAULT_BOT_ROLE } from './chatPresets.ts'

export const CHAT_NOTE = 'Virtual assistant · private and encrypted. Please save health details for your provider.'

export const chatHeaderName = (botName: string | null | undefined, practiceName: string): string =>
  botName?.trim() || practiceName.trim() || 'Chat'

/** Visitors always learn that no person is answering. */
export function chatRoleLabel(role: string | null | undefined): string {
  const own = role?.trim()
  return !own || /^(ai|virtual) assistant$/i.test(own) ? DEFAULT_BOT_ROLE : `${own} · ${DEFAULT_BOT_ROLE}`
}
