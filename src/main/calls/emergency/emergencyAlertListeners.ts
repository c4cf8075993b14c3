/*
 * Turns an "emergency_alert" signal into an alarm on this computer. On loading, it registers two
 * handlers: one gives the screens an event without waiting for anything, the other looks up the
 * colleague and the line and builds a notice. Both decide through alertFor, so the computer that
 * dialled gets neither.
 */
import { quietly } from '#main/core/async/quietly.ts'
import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { logger } from '#main/core/logger.ts'
import { idIn, type SignalMessage } from '#main/lines/signal/signalRecords.ts'
import { onSignal } from '#main/lines/signal/signalRegistry.ts'
import { memberName } from '#main/practice/users/memberName.ts'
import { emergencyAlertText } from '#shared/calls/emergencyWording.ts'
import { digitsOf } from '#shared/clients/phone.ts'
import { textOf } from '#shared/values/read.ts'

/**
 * A 933 call is only a test of the 911 service. An id is null where the message has none.
 */
export interface EmergencyAlert {
  envelopeId: string | null
  lineId: string | null
  code: '911' | '933'
  bySub: string | null
}

/** The number that a colleague dialled: with its country code and separators it is still 911. */
function alertCodeOf(value: unknown): '911' | '933' | null {
  // The digits 1911 become 911. The lookahead takes off a leading 1 only if exactly three digits
  // follow, so a full phone number stays whole and matches neither code.
  const digits = digitsOf(textOf(value)).replace(/^1(?=\d{3}$)/, '')
  return digits === '911' || digits === '933' ? digits : null
}

/** Null for the computer that dialled. */
export function emergencyAlertFor(message: SignalMessage, ownDeviceId: string | null): EmergencyAlert | null {
  const code = alertCodeOf(message.code)
  const dialledOn = idIn(message.device_id)
  // If either device id is unknown, the alarm shows: one too many is better than none.
  if (!code || (dialledOn && dialledOn === ownDeviceId)) return null
  return { envelopeId: idIn(message.envelope_id), lineId: idIn(message.line_id), code, bySub: idIn(message.by_sub) }
}

/** A failed lookup must never keep an alarm from showing. */
const alertFor = (frame: SignalMessage) => emergencyAlertFor(frame, quietly(deviceIdentity.currentOwnDeviceId))

const storedLines = createLinesStore(getDb)

onSignal('emergency_alert', {
  event: (frame) => {
    const alert = alertFor(frame)
    return alert && { type: 'emergency-alert', ...alert }
  },
  notice: async (frame) => {
    const alert = alertFor(frame)
    if (!alert) return null
    const { code, lineId, envelopeId, bySub } = alert
    // The screens show the alert at once; the names follow in the notice.
    const who = await memberName(bySub)
    logger.info('emergency_alert_shown', { envelope_id: envelopeId, line_id: lineId })
    return {
      kind: 'emergency',
      title: code === '933' ? '911 test call' : '911 call',
      body: emergencyAlertText(who, quietly(() => storedLines.get(lineId ?? ''))?.display_name, code),
      lineId,
      ...(envelopeId ? { key: envelopeId } : {}),
      crisis: true,
      evenWhenFocused: true,
    }
  },
  noticeFailed: 'emergency_alert_failed',
})
