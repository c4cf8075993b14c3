import { callDoneColumns, crisisHandledColumns } from '#main/calls/callColumns.ts'
import { callsStore } from '#main/calls/callFeedService.ts'
import { getDb } from '#main/core/database/db.ts'
import type { NotifyRequest } from '#main/core/desktop/noticeRules.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { createInTurn } from '#main/core/inTurn.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { shortError } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { quietly } from '#main/core/quietly.ts'
import { runtime } from '#main/core/runtime.ts'
import { decodeJwtPayload } from '#main/core/session/sessionClaims.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { within } from '#main/core/within.ts'
import { createLinesStore } from '#main/lines/linesStore.ts'
import { usersService } from '#main/lines/usersService.ts'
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

const NAMES_FRESH_MS = 600_000
const NAMES_LIMIT_MS = 3000

let names: { readAt: number; byId: Map<string, string> } | null = null
onSessionEnd('left', () => {
  names = null
})

/**
 * A colleague's name. The list is kept for ten minutes, and waited for no longer than a notice may. It is read again for
 * someone who isn't on it: they may be new, or it was only what this computer knows of the lines' members.
 */
async function memberName(sub: string | null): Promise<string | null> {
  if (!sub) return null
  const known = names && runtime().now() - names.readAt <= NAMES_FRESH_MS ? names.byId.get(sub) : null
  if (known) return known
  const isCurrent = sessionEpoch.guard()
  const users = await within(
    NAMES_LIMIT_MS,
    usersService.list().catch(() => null),
  )
  if (!users || !isCurrent()) return null
  const named = users.flatMap((user) => (user.name?.trim() ? [[user.user_id, user.name.trim()] as const] : []))
  names = { readAt: runtime().now(), byId: new Map(named) }
  return names.byId.get(sub) ?? null
}

const storedLines = createLinesStore(getDb)

async function me() {
  const session = await getActiveSession.run()
  const claims = session?.token ? decodeJwtPayload(session.token) : null
  return { sub: textOrNull(claims?.sub), role: textOf(claims?.role) }
}

/** Shows what a frame gives reason for. Nothing waits for it, and its failure is its own. */
function tell(
  names: string | string[],
  failed: string,
  noticeOf: (message: SignalMessage) => Promise<NotifyRequest | null>,
) {
  onSignal(names, (message) => {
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
  return waitlistNotice(message, line ? lineLabel(line) || 'your line' : null)
})
tell([...ACCOUNT_NOTICES], 'account_notice_failed', async (message) =>
  accountNotice(message, { sub: (await me()).sub, deviceId: deviceIdentity.currentOwnDeviceId() }, runtime().now()),
)
tell('port_out', 'port_out_notice_failed', async (message) => portOutNotice(message, (await me()).role))

tell('emergency_alert', 'emergency_alert_failed', async (message) => {
  // Nothing that can't be looked up keeps an alarm from showing.
  const alert = emergencyAlertFor(message, quietly(deviceIdentity.currentOwnDeviceId))
  if (!alert) return null
  // The screens show it at once; the names follow in the notice.
  notifyRenderer(toSignalEnvelopeEvent(message))
  const { code, lineId, envelopeId } = alert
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

const inTurn = createInTurn()

/** A colleague marked a call, or took that back. One mark may wait for a name and the next not: they keep their order. */
function keepMarks(
  name: 'crisis_handled' | 'call_done',
  flag: 'handled' | 'done',
  columnsOf: (mark: object | null) => Parameters<typeof callsStore.setColumns>[1] | null,
) {
  onSignal(name, (message) => {
    const callId = textOrNull(message.call_id)
    if (!callId) return
    return inTurn(callId, async () => {
      const at = message[flag] === true ? textOrNull(message[`${flag}_at`]) : null
      const by = at && { name: await memberName(textOrNull(message[`${flag}_by_sub`])) }
      const mark = by && { [`${flag}_at`]: at, [`${flag}_by`]: by, reason: message.reason }
      callsStore.setColumns(callId, columnsOf(mark || null) ?? {})
    })
  })
}

keepMarks('crisis_handled', 'handled', (crisis_handled) => crisisHandledColumns({ crisis_handled }))
keepMarks('call_done', 'done', (done) => callDoneColumns({ done }))
