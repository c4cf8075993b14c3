/*
 * Joins the team message logic to the running app: its requests, session, keys, database, clock
 * and notices. The logic gets these as functions, so session, lines and database are looked up
 * when an operation needs them and not on import. Changes go out to the renderer by line, and a
 * reset of the decrypted views also clears what the service holds.
 */
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { getDb } from '#main/core/database/db.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { practiceKeys } from '#main/keys/keysService.ts'
import { lineSyncService, openSealedForLine } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { notifyRenderer } from '#main/lines/signal/screenEvents.ts'
import { usersService } from '#main/practice/users/usersService.ts'
import { myLines } from '#shared/lines/lines.ts'

import { createTeamMessages } from './teamMessagesCore.ts'
import { createTeamMessagesStore } from './teamMessagesStore.ts'

async function session() {
  // Taken before the first wait: a guard made after it would belong to whatever session is current
  // by then, and a switch during the wait would go unnoticed.
  const isCurrent = sessionEpoch.guard()
  const active = await getActiveSession.run()
  if (!active?.token) throw new Error('No active session')
  const sub = tokenSub(active.token) ?? ''
  return { practiceId: active.practiceId, email: active.userEmail ?? '', sub, isCurrent }
}

export const teamMessagesService = createTeamMessages({
  request: signedInRequest,
  unsettled,
  session,
  epochGuard: sessionEpoch.guard,
  hasLineKey: lineSyncService.hasKeyFor,
  openForLine: (lineId, ciphertext_b64, version) => openSealedForLine(lineId, { ciphertext_b64 }, version),
  practiceKeys,
  colleagues: usersService.list,
  fields: { encryptFieldFor, decryptFieldFor },
  store: createTeamMessagesStore(getDb),
  // Read at each call, because the person's lines can change while the app runs.
  lineIds: () => myLines(linesService.list()).map(({ id }) => id),
  notify,
  now: serviceClock.now,
  warn: logger.warn,
  error: logger.error,
  changed: (lineId) => notifyRenderer({ type: 'team-messages', lineId }),
})

// The function is handed over without its object, so `clear` can't rely on `this`.
onDecryptedViewsReset(teamMessagesService.clear)
