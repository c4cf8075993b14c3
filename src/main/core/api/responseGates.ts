import { notify } from '#main/core/desktop/notify.ts'
import { clearSession, getActiveSession, getNewestSessionToken, lockNow, revoke } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { isNoPracticeContext, practiceContext } from '#main/core/session/practiceContext.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import {
  endsByRemoval,
  endsSession,
  endsSessionOnly,
  removalReason,
  sessionEndReason,
} from '#main/core/session/sessionEndReason.ts'
import { errorIn, listOf, recordOf, textOrNull } from '#shared/values/read.ts'

import { isLegalAnswer, legalHold } from './legalHold.ts'
import { offlineStamps } from './offlineStamps.ts'
import { succeeded } from './succeeded.ts'
import { updateRequired, upgradeMinFrom } from './updateRequired.ts'

export interface ClientOptions {
  /** Refuses most signed-in requests locally while updated terms wait to be accepted. */
  legalGated?: boolean
  deviceHeader?: boolean
  offlineStamps?: boolean
  /** Recognises the answer that the session has no practice. */
  practiceContext?: boolean
  /** Its responses set the service's time. */
  serviceClock?: boolean
  /** Reads in the background wait as long as the service asks. */
  pausesReads?: boolean
}

/** Some responses mean the same for every endpoint. They are handled here, before the calling service sees them. */
export async function passGates(
  { status, data }: { status: number; data: unknown },
  token: string | null,
  client: ClientOptions,
): Promise<void> {
  const { code, details } = errorIn(data)

  if (token) {
    if (status === 401 && endsSession(code) && (await isCurrent(token))) endSession(token, code, details)
    if (client.practiceContext && isNoPracticeContext(status, data) && practiceContext.markMissing(token)) {
      logger.info('api_no_practice_context', {})
      tell(() => push.toAll('AUTH_PRACTICE_REQUIRED'))
    }
    if (client.offlineStamps && succeeded({ status })) offlineStamps.noteServerOk()
    if (status < 400 && (sessionEndReason.get() || sessionEndReason.revoked())) sessionEndReason.clear()
  }

  if (isLegalAnswer(status, code)) {
    const required = listOf(recordOf(details).required)
    if (client.legalGated) {
      if (!legalHold.isHeld()) tellOfSilence('Kivo has updated its terms')
      legalHold.hold(required)
    }
    tell(() => push.toAll('legal:required', required))
  }
  const minVersion = upgradeMinFrom(status, data)
  if (minVersion === null) return
  if (!updateRequired.get().required) tellOfSilence('Kivo needs an update')
  updateRequired.set(minVersion)
}

/** From now on, nothing that clients do raises a notice here, and with Kivo in the tray nobody would know. */
function tellOfSilence(title: string) {
  const body =
    'Open Kivo to go on. Until then, this computer can’t tell you of new texts, voicemails and possible crises.'
  tell(() => notify({ kind: 'other', title, body, generic: { title, body }, alwaysThrough: true }))
}

let lastEnded: string | null = null

// Starts its work without waiting for it.
function endSession(token: string, code: unknown, details: unknown) {
  sessionEndReason.record(code, details)
  if (code === 'SESSION_ROLE_CHANGED' || endsSessionOnly(code, details)) detach(clearSession.run())
  detach(lockNow.run())
  if (!endsByRemoval(code, details)) {
    // Each later request is refused, too.
    if (token !== lastEnded) tellOfSilence('You’ve been signed out')
    lastEnded = token
    return
  }
  const sub = tokenSub(token)
  const practiceId = textOrNull(recordOf(details).practice_id)
  detach(revoke.run(removalReason(details), { practiceId, ...(sub ? { sub } : {}) }))
}

let endedHere: string | null = null

/** The person ended this session on this computer, so the service's 401 for it needs no reaction. */
export function expectSessionEnd(token: string): void {
  endedHere = token
}

/** A request may still carry the token of a replaced session, whose end must not affect the new one. */
async function isCurrent(token: string): Promise<boolean> {
  if (token === endedHere) return false
  try {
    const active = await getActiveSession.run()
    return token === (active ? active.token : await getNewestSessionToken.run())
  } catch (error) {
    logger.warn('session_end_not_judged', { error: String(error) })
    return false
  }
}

function detach(task: Promise<unknown>) {
  task.catch((error: unknown) => logger.warn('session_end_step_failed', { error: String(error) }))
}

/** The response must reach its caller even if the push to a window fails. */
function tell(send: () => void) {
  try {
    send()
  } catch (error) {
    logger.warn('gate_push_failed', { error: String(error) })
  }
}
