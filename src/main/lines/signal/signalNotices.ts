/*
 * Connects the notice rules to the running app: importing this module registers a handler for each
 * kind of frame that can lead to a desktop notice. A handler looks up what its rule needs, such as
 * the signed-in person, the line or the device, and `tell` shows the result if the session is
 * still the same. An emergency alert goes to the screens first and to the desktop afterwards,
 * since its text needs a name that has to be looked up.
 */
import { quietly } from '#main/core/async/quietly.ts'
import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { shortError } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { memberName } from '#main/lines/memberName.ts'
import { emergencyAlertText } from '#shared/emergencyWording.ts'
import { lineLabel } from '#shared/placeText.ts'
import { textOf, textOrNull } from '#shared/read.ts'

import { notifyRenderer } from './screenEvents.ts'
import {
  ACCOUNT_NOTICES,
  accountNotice,
  arrivalNotice,
  emergencyAlertFor,
  portOutNotice,
  waitlistNotice,
} from './signalNoticeRules.ts'
import { toSignalEnvelopeEvent, type SignalMessage } from './signalRecords.ts'
import { onSignal } from './signalWork.ts'

const storedLines = createLinesStore(getDb)

/**
 * Read anew for each frame, so a change of session or role counts from the next frame on. Without
 * a session `sub` is null, and the rules that need a recipient then give no notice.
 */
async function me() {
  const session = await getActiveSession.run()
  const claims = session?.token ? decodeJwtPayload(session.token) : null
  return { sub: textOrNull(claims?.sub), role: textOf(claims?.role) }
}

/** Shows the notice for a frame, without blocking other work; a failure is logged. */
function tell(
  names: string | string[],
  failed: string,
  noticeOf: (message: SignalMessage) => Promise<NotifyRequest | null>,
) {
  // The callback returns no promise, so whoever runs it can't wait for the notice.
  onSignal(names, (message) => {
    // Taken before the lookups begin: if the session changes while they run, the notice is dropped
    // instead of appearing for the next person.
    const isCurrent = sessionEpoch.guard()
    noticeOf(message)
      .then((notice) => notice && isCurrent() && notify(notice))
      .catch((error: unknown) => logger.warn(failed, { content_type: message.content_type, error: shortError(error) }))
  })
}

tell(['website_chat', 'form_submission'], 'arrival_notice_failed', async (message) =>
  arrivalNotice(message, (await me()).sub),
)
tell('scheduling_waitlist', 'waitlist_notice_failed', async (message) => {
  const line = storedLines.get(textOf(message.line_id))
  // Null is reserved for an unknown line, which suppresses the notice. A known line without a
  // label therefore becomes "your line", as in "2 people are on the waitlist for your line."
  return waitlistNotice(message, line ? lineLabel(line) || 'your line' : null)
})
tell([...ACCOUNT_NOTICES], 'account_notice_failed', async (message) =>
  accountNotice(message, { sub: (await me()).sub, deviceId: deviceIdentity.currentOwnDeviceId() }, runtime().now()),
)
tell('port_out', 'port_out_notice_failed', async (message) => portOutNotice(message, (await me()).role))

tell('emergency_alert', 'emergency_alert_failed', async (message) => {
  // A failed lookup must never keep an alarm from showing.
  const alert = emergencyAlertFor(message, quietly(deviceIdentity.currentOwnDeviceId))
  // Returning before the screens are told keeps the computer that dialled from alarming its own
  // screens here.
  if (!alert) return null
  // The screens show it at once; the names follow in the notice.
  notifyRenderer(toSignalEnvelopeEvent(message))
  const { code, lineId, envelopeId } = alert
  // This wait is why the screens are notified above it: a slow lookup delays only the desktop
  // notice.
  const who = await memberName(alert.bySub)
  const text = emergencyAlertText(who, quietly(() => storedLines.get(lineId ?? ''))?.display_name, code)
  logger.info('emergency_alert_shown', { envelope_id: envelopeId, line_id: lineId })
  return {
    kind: 'emergency',
    title: code === '933' ? '911 test call' : '911 call',
    body: text,
    lineId,
    ...(envelopeId ? { key: envelopeId } : {}),
    crisis: true,
    evenWhenFocused: true,
  }
})
