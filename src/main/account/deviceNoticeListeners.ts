/*
 * Turns three kinds of account signal into desktop notices. onSignal is called when this module is
 * loaded, so importing it is what starts the listening. For a matching message the listener looks
 * up who is signed in and which device this is, and accountNotice, which reads nothing else,
 * decides whether to show a notice and with what words.
 */
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { runtime } from '#main/core/runtime.ts'
import { currentSub } from '#main/core/session/currentSession.ts'
import { eventOfLine, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { listOf, oneOf, textOrNull } from '#shared/values/read.ts'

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
} satisfies Record<string, Pick<NotifyRequest, 'title' | 'body'>>

/**
 * Taken from the texts, so a kind added there is also listened for and accepted.
 */
const KINDS = Object.keys(ACCOUNT_NOTICE_COPY) as (keyof typeof ACCOUNT_NOTICE_COPY)[]

export function accountNotice(
  message: SignalMessage,
  me: { sub: string | null; deviceId: string | null },
  now: number,
): NotifyRequest | null {
  const type = oneOf(KINDS, message.content_type)
  const { recipient_subs, device_ids } = message
  const devices = listOf(device_ids)
  // Needs a known kind and a signed-in person. A recipient list must include that person; a
  // message without such a list passes.
  if (!type || !me.sub || (Array.isArray(recipient_subs) && !recipient_subs.includes(me.sub))) return null
  // An empty or missing device list means every computer. A named list excludes a computer whose
  // own id isn't known.
  if (devices.length > 0 && !(me.deviceId && devices.includes(me.deviceId))) return null
  const words = ACCOUNT_NOTICE_COPY[type]
  // The same envelope gives the same key each time, such as device_linked_by_recovery:e. With
  // neither id, the time makes the key.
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

onSignal([...KINDS], {
  event: eventOfLine('line'),
  notice: async (message) => {
    // Looked up for each message, because the person signed in can change while the listener
    // stays.
    const me = { sub: await currentSub(), deviceId: deviceIdentity.currentOwnDeviceId() }
    return accountNotice(message, me, runtime().now())
  },
  noticeFailed: 'account_notice_failed',
})
