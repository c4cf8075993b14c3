import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { lineSyncService } from '#main/lines/feed/lineSyncService.ts'
import { textOf, textOrNull } from '#shared/read.ts'

import { notifyAfter, notifyRenderer } from './screenEvents.ts'
import {
  faxChangeOf,
  parseFrame,
  paymentsChangeOf,
  toSignalEnvelopeEvent,
  type SignalMessage,
} from './signalRecords.ts'
import { startWork } from './signalWork.ts'

/** These have their own stores; every other change belongs to a line, whose feed is then read. */
const NOT_OF_A_LINE = [
  'people',
  'website_chat',
  'form_submission',
  'payment_request',
  'payments',
  'fax',
  'fax_contact',
  'mailing_list_signup',
  'call_settings',
  'quick_replies',
  'blocked_numbers',
  'port_out',
  'device_linked_by_recovery',
  'device_linked_no_approver',
  'link_request_expired',
  'practice_todos_changed',
  'link_request_decided',
  'scheduling_waitlist',
  'crisis_handled',
  'call_done',
  'emergency_alert',
]
const NOT_OF_A_LINE_IN_A_PRACTICE = [
  'team_message',
  'team_message_deleted',
  'email_address_wrap_pending',
  'email_address_rotation_required',
]
/** Their own features notify the screens. */
const TOLD_ELSEWHERE = [
  'payment_request',
  'payments',
  'emergency_alert',
  'email_address_wrap_pending',
  'email_address_rotation_required',
]
const FRAME_KINDS = [
  'presence:snapshot',
  'presence:update',
  'secure-chat:message',
  'secure-chat:read',
  'secure-chat:session-closed',
  'secure-chat:session-joined',
  'practice_todos_changed',
  'link_request_decided',
]

function tellAfter(work: Promise<unknown> | null, message: SignalMessage): void {
  const event = toSignalEnvelopeEvent(message)
  if (work) void notifyAfter(work, event)
  else notifyRenderer(event)
}

function envelopeChanged(message: SignalMessage): void {
  const contentType = textOf(message.content_type)
  if (contentType === 'payments' || contentType === 'payment_request') {
    const change = paymentsChangeOf(message)
    if (change) push.toAll('PAYMENTS_CHANGED', change)
  }
  if (contentType === 'fax' || contentType === 'fax_contact')
    push.toAll('FAX_CHANGED', faxChangeOf(message, contentType))
  const work = startWork(contentType, message)
  if (
    NOT_OF_A_LINE.includes(contentType) ||
    (kivoConfig.practiceScope && NOT_OF_A_LINE_IN_A_PRACTICE.includes(contentType))
  ) {
    if (!TOLD_ELSEWHERE.includes(contentType)) tellAfter(work, message)
    return
  }
  const lineId = textOrNull(message.line_id)
  tellAfter(lineId ? lineSyncService.sync(lineId) : lineSyncService.syncAll(), message)
}

/** Acts on one frame of the realtime socket. It never throws and waits for nothing. */
export function handleMessage(text: string): void {
  try {
    const message = parseFrame(text)
    const type = textOf(message.type)
    if (type === 'envelope:new') envelopeChanged(message)
    else if (FRAME_KINDS.includes(type)) tellAfter(startWork(type, message), message)
    else if (type !== 'pong') logger.info('signal_unknown_type', { type })
  } catch {
    logger.warn('signal_parse_error', { length: text.length })
  }
}
