import type { SignalEnvelopeEvent } from '#shared/account/signalEvents.ts'
import { SECURE_CHAT_STATUSES, type SecureChatSession, type SecureChatStatus } from '#shared/messages/secureChat.ts'
import { HOUR_MS, MINUTE_MS } from '#shared/time/day.ts'
import { dots } from '#shared/values/words.ts'

export const WAITING_TO_JOIN = 'Invite sent · waiting to join'
export const EXPIRED = 'Expired'
export const LAST_UNSENT = 'Your last message may not have arrived'

/** Whoever writes in one of several chats must see whose it is. Without a contact, the last four digits are shown. */
export const secureChatTitle = (name: string | null | undefined, maskedPhone: string): string =>
  dots('Secure chat', name || (/\d/.test(maskedPhone) && maskedPhone))

export function secureStatusText(session: Pick<SecureChatSession, 'status' | 'expires_at'>, now: number): string {
  if (session.status === 'pending') return WAITING_TO_JOIN
  if (session.status !== 'active') return 'Ended'
  const left = session.expires_at - now
  if (left <= 0) return 'Ending'
  const hours = Math.floor(left / HOUR_MS)
  return `Joined · ends in ${hours > 0 ? `${hours} h ` : ''}${Math.floor((left % HOUR_MS) / MINUTE_MS)} min`
}

export type SecureChatEvent = Extract<SignalEnvelopeEvent, { sessionId: unknown }>

export const isSecureChatEvent = (event: SignalEnvelopeEvent): event is SecureChatEvent =>
  event.type.startsWith('secure-chat:')

/** Reports arrive in any order, so a status never moves back. */
export function advanceSecureStatus(shown: SecureChatStatus, reported: SecureChatStatus): SecureChatStatus {
  return SECURE_CHAT_STATUSES.indexOf(reported) > SECURE_CHAT_STATUSES.indexOf(shown) ? reported : shown
}

/** "3 h 59 min", then "59:07", then "Expired". */
export function formatTimeLeft(expiresAt: number, now: number): string {
  const seconds = Math.floor((expiresAt - now) / 1000)
  if (seconds <= 0) return EXPIRED
  const minutes = Math.floor(seconds / 60)
  if (minutes >= 60) return `${Math.floor(minutes / 60)} h ${minutes % 60} min`
  return `${minutes}:${String(seconds % 60).padStart(2, '0')}`
}

export function linkExpiryLine(timeLeft: string): string | null {
  return timeLeft && timeLeft !== EXPIRED ? `The link expires in ${timeLeft}.` : null
}

/** A preview only: the server writes and delivers the real invite. */
export function inviteWording(method: 'sms' | 'email', practiceName?: string | null): string {
  if (method === 'sms') return 'You’ve been invited to a secure message. This link expires in 4 hours: [link]'
  return `${practiceName || 'Your practice'} has invited you to a secure message. Open this link to get started: [link] This link expires in 4 hours.`
}

const SEND_FAILURES: [reason: RegExp, text: string][] = [
  [/SESSION_EXPIRED|SESSION_CLOSED|_410$/, 'Not sent: this chat has ended.'],
  [/ATTACHMENT_LIMIT/, 'Not sent: this chat has reached its limit of 50 photos.'],
  [/RATE_LIMITED|_429$/, 'Not sent: too many photos at once. Wait a minute, then retry.'],
  [/ATTACHMENT_TOO_LARGE|^too_large$/, 'Not sent: photos must be 10 MB or smaller.'],
  [/^no_session_key$/, 'Not sent: this computer can’t open this chat’s key.'],
  [
    /(UNAUTHORIZED|NOT_MEMBER|FORBIDDEN|_401|_403|AUTH_[A-Z_]+)$/,
    'Not sent: Kivo didn’t accept this photo from your account. Retrying won’t help; let Kivo support know.',
  ],
]

/** Why a photo wasn't sent. The reason is the failed step followed by the server's code or status. */
export function sendFailureText(reason = ''): string {
  return SEND_FAILURES.find(([pattern]) => pattern.test(reason))?.[1] ?? 'Not sent. Check your connection and retry.'
}
