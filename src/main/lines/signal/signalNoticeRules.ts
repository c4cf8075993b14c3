/*
 * Decides which desktop notice a frame of the realtime socket deserves, or null when this person
 * or computer should get none. Who is signed in, the role, the own device, the line's label and
 * the time are all passed in, so the rules read no session, database or clock and can be tested
 * with plain objects. The handlers in signalNotices.ts look those values up and show the result.
 * Since a frame's fields are unknown values, they are narrowed here before they reach a title, a
 * route or a key.
 */
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { listOf, oneOf, textOrNull } from '#shared/read.ts'

import { alertCodeOf, idIn, type SignalMessage } from './signalRecords.ts'

type Words = Pick<NotifyRequest, 'title' | 'body'>

/**
 * `satisfies` checks that each entry has a title and a body, yet keeps the three names as literal
 * types. signalNotices.ts subscribes to these same names, so an entry added here is also listened
 * for.
 */
const ACCOUNT_NOTICE_COPY = {
  device_linked_by_recovery: {
    title: 'New device linked',
    body: 'A device was linked to your Kivo account with your recovery code. If this wasn’t you, change your password.',
  },
  device_linked_no_approver: {
    title: 'A new device was linked',
    body: "A new device was linked to your Kivo account. If this wasn't you, remove it in Sign-in and devices and change your password.",
  },
  link_request_expired: {
    title: 'Approval request expired',
    body: "A device's approval request expired. Open Kivo on it to ask again.",
  },
} satisfies Record<string, Words>

export const ACCOUNT_NOTICES = Object.keys(ACCOUNT_NOTICE_COPY) as (keyof typeof ACCOUNT_NOTICE_COPY)[]

/**
 * Without a string id the key is left out entirely.
 */
const keyOf = ({ envelope_id }: SignalMessage) => (typeof envelope_id === 'string' ? { key: envelope_id } : {})

export function arrivalNotice(message: SignalMessage, mySub: string | null): NotifyRequest | null {
  if (message.content_type === 'website_chat')
    return {
      kind: 'website_chats',
      title: 'Website chat',
      body: 'A visitor left their details.',
      routeTo: '/website-chat',
      ...keyOf(message),
    }
  // Unlike a website chat, a form needs a signed-in person who is named among the recipients.
  if (!mySub || !listOf(message.recipient_subs).includes(mySub)) return null
  return {
    kind: 'forms',
    title: 'Form submission',
    body: 'A form was sent to you.',
    routeTo: '/forms/inbox',
    ...keyOf(message),
  }
}

/** `lineLabel` is null for a line that this computer doesn't know. */
export function waitlistNotice(message: SignalMessage, lineLabel: string | null): NotifyRequest | null {
  const { event, waiting } = message
  const lineId = textOrNull(message.line_id)
  // 2.7 counts as 2, and 0.9, NaN or the text "3" as 0, which gives no notice.
  const count = typeof waiting === 'number' && Number.isFinite(waiting) ? Math.floor(waiting) : 0
  // An unknown line suppresses the notice, but a frame that names no line still gets one, without
  // a label.
  if (event !== 'opening' || count < 1 || (lineId && lineLabel === null)) return null
  const people = count === 1 ? '1 person is' : `${count} people are`
  return {
    kind: 'other',
    title: 'A time opened up',
    body: `${people} on the waitlist${lineId ? ` for ${lineLabel}` : ''}.`,
    routeTo: '/schedule?view=waitlist',
    ...(lineId ? { lineId } : {}),
    ...keyOf(message),
  }
}

export function accountNotice(
  message: SignalMessage,
  me: { sub: string | null; deviceId: string | null },
  now: number,
): NotifyRequest | null {
  const type = oneOf(ACCOUNT_NOTICES, message.content_type)
  const { recipient_subs, device_ids } = message
  const devices = listOf(device_ids)
  // A frame without a recipient list is meant for whoever is signed in; a list that is there, even
  // an empty one, has to name them.
  if (!type || !me.sub || (Array.isArray(recipient_subs) && !recipient_subs.includes(me.sub))) return null
  // No devices named means all of them. If some are named, a computer that doesn't know its own id
  // stays silent.
  if (devices.length > 0 && !(me.deviceId && devices.includes(me.deviceId))) return null
  const words = ACCOUNT_NOTICE_COPY[type]
  // The time is the last resort, so that two frames without any id don't share a key.
  const id = textOrNull(message.envelope_id) ?? textOrNull(message.request_id) ?? String(now)
  return {
    kind: 'other',
    ...words,
    generic: words,
    routeTo: '/settings',
    key: `${type}:${id}`,
    evenWhenFocused: true,
  }
}

export function portOutNotice({ stage, port_out_id }: SignalMessage, role: string): NotifyRequest | null {
  if (stage !== 'needs_answer' || typeof port_out_id !== 'string') return null
  if (!['owner', 'admin'].includes(role.toLowerCase())) return null
  const words = { title: 'A request to move a Kivo number', body: 'Open Kivo to answer.' }
  // The id comes from the frame, so it is encoded to remain one segment of the route.
  return {
    kind: 'other',
    ...words,
    generic: words,
    routeTo: `/lines/port-out/${encodeURIComponent(port_out_id)}`,
    key: `port_out:${port_out_id}`,
  }
}

export interface EmergencyAlert {
  envelopeId: string | null
  lineId: string | null
  code: '911' | '933'
  bySub: string | null
}

/** Null for the computer that dialled. */
export function emergencyAlertFor(message: SignalMessage, ownDeviceId: string | null): EmergencyAlert | null {
  const code = alertCodeOf(message.code)
  const dialledOn = idIn(message.device_id)
  // The check of `dialledOn` matters when both ids are null: they would be equal, and the alarm
  // would be dropped.
  if (!code || (dialledOn && dialledOn === ownDeviceId)) return null
  return { envelopeId: idIn(message.envelope_id), lineId: idIn(message.line_id), code, bySub: idIn(message.by_sub) }
}
