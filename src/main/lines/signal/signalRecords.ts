import { digitsOf } from '#shared/phone.ts'
import { listOf, matching, RECORD_ID, recordOf, textOf, textOrNull } from '#shared/read.ts'
import type { SignalEnvelopeEvent } from '#shared/signalEvents.ts'

/** One frame of the realtime socket. It names what changed; every field is untrusted. */
export type SignalMessage = Readonly<Record<string, unknown>>

const CALLS = [
  'call_event',
  'call_log',
  'callback_request',
  'crisis_handled',
  'call_done',
  'voicemail',
  'recording',
  'voicemail_transcript',
  'ai_call_transcript',
]

export function idIn(value: unknown): string | null {
  const text = textOrNull(value)
  return text && text.length <= 256 ? text : null
}

/** The number that a colleague dialled: with its country code and separators it is still 911. */
export function alertCodeOf(value: unknown): '911' | '933' | null {
  const digits = digitsOf(textOf(value)).replace(/^1(?=\d{3}$)/, '')
  return digits === '911' || digits === '933' ? digits : null
}

/** The event that the screens get for a frame; null when they need none. */
export function toSignalEnvelopeEvent(message: SignalMessage): SignalEnvelopeEvent | null {
  const { type } = message
  const sessionId = idIn(message.session_id)
  if (type === 'envelope:new') return envelopeEvent(message)
  if (type === 'practice_todos_changed') return { type: 'practice-todos' }
  if (type === 'link_request_decided') return { type: 'practice-todos', requestId: idIn(message.request_id) }
  if (!sessionId) return null
  if (type === 'secure-chat:message') return { type, sessionId, messageId: idIn(message.message_id) }
  if (type === 'secure-chat:read')
    return { type, sessionId, messageIds: listOf(message.message_ids).flatMap((id) => idIn(id) ?? []) }
  if (type === 'secure-chat:session-closed' || type === 'secure-chat:session-joined') return { type, sessionId }
  return null
}

function envelopeEvent(message: SignalMessage): SignalEnvelopeEvent | null {
  const lineId = idIn(message.line_id)
  const contentType = textOf(message.content_type)
  if (CALLS.includes(contentType)) return { type: 'calls', lineId }
  switch (contentType) {
    case 'sms_message':
      return { type: 'sms', lineId }
    case 'team_message':
    case 'team_message_deleted':
      return { type: 'team-messages', lineId }
    case 'people':
      return { type: 'people' }
    case 'website_chat':
      return { type: 'website-chat' }
    case 'form_submission':
      return { type: 'forms' }
    case 'fax':
      return { type: 'fax', faxId: idIn(message.fax_id), status: matching(message.status, /^[a-z_]{1,32}$/) }
    case 'mailing_list_signup':
      return { type: 'mailing-lists', listId: idIn(message.list_id) }
    case 'call_settings':
      return { type: 'my-calls' }
    case 'quick_replies':
      return { type: 'quick-replies' }
    case 'blocked_numbers':
      return { type: 'blocked-numbers' }
    case 'practice_todos_changed':
      return { type: 'practice-todos' }
    case 'link_request_decided':
      return { type: 'practice-todos', requestId: idIn(message.request_id) }
    case 'port_out':
      return {
        type: 'port-out',
        portOutId: idIn(message.port_out_id),
        stage: matching(message.stage, /^[a-z_]{1,24}$/),
      }
    case 'scheduling_waitlist':
      return waitlistEvent(message, lineId)
    case 'emergency_alert': {
      const code = alertCodeOf(message.code)
      const ids = { bySub: idIn(message.by_sub), envelopeId: idIn(message.envelope_id) }
      return code && { type: 'emergency-alert', lineId, code, ...ids }
    }
    default:
      return { type: 'line', lineId }
  }
}

function waitlistEvent({ event, slot_start }: SignalMessage, lineId: string | null): SignalEnvelopeEvent {
  if (event !== 'opening' && event !== 'joined') return { type: 'waitlist', lineId }
  const slot = event === 'opening' && typeof slot_start === 'string' ? Date.parse(slot_start) : Number.NaN
  return {
    type: 'waitlist',
    lineId,
    event,
    ...(Number.isNaN(slot) ? {} : { slotStart: new Date(slot).toISOString() }),
  }
}

export function paymentsChangeOf(message: SignalMessage): { requestId: string; status: string | null } | null {
  const named = typeof message.request_id === 'string' ? message.request_id : message.payment_request_id
  const requestId = matching(named, RECORD_ID)
  return requestId ? { requestId, status: matching(message.status, /^[a-z_]{1,32}$/) } : null
}

export function faxChangeOf({ fax_id, status }: SignalMessage, kind: 'fax' | 'fax_contact') {
  return {
    kind,
    faxId: matching(fax_id, RECORD_ID),
    status: typeof status === 'string' ? status.slice(0, 32) : null,
  }
}

export function parseFrame(text: string): SignalMessage {
  return recordOf(JSON.parse(text))
}
