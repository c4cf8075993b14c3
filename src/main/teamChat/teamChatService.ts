/*
 * Creates the one team chat of the main process by giving createTeamChat its real requests, keys,
 * database, files and notices. Importing the module is enough to build it and to tie its reset to
 * that of the decrypted views. The chat's own code reaches these services through the object
 * passed here.
 */
import { getFromStorage, putToStorage } from '#main/core/api/fileStorage.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { getDb, meta } from '#main/core/database/db.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { currentMember } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { practiceKeys } from '#main/keys/keysService.ts'
import { lineSyncService, openSealedForLine } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { notifyRenderer } from '#main/lines/signal/screenEvents.ts'
import { myLines } from '#shared/lines/lines.ts'

import type { Member } from './teamChatContext.ts'
import { createTeamChat } from './teamChatCore.ts'
import { createTeamChatStore } from './teamChatStore.ts'
import { createTeamFiles } from './teamFiles.ts'

async function member(): Promise<Member | null> {
  // Taken before the wait, so that a session change while the member is being looked up already
  // makes isCurrent false. Taken afterwards, it would belong to the new session though the member
  // came from the old one.
  const isCurrent = sessionEpoch.guard()
  const member = await currentMember()
  return member && { ...member, isCurrent }
}

export const teamChat = createTeamChat({
  available: kivoConfig.practiceScope,
  request: signedInRequest,
  unsettled,
  member,
  keys: {
    newestHeld: practiceKeys.newestHeld,
    hasVersion: practiceKeys.hasVersion,
    openPractice: (ciphertextB64, version) => practiceKeys.open(ciphertextB64, version),
    hasLineKey: lineSyncService.hasKeyFor,
    openLine: (lineId, ciphertext_b64, version) => openSealedForLine(lineId, { ciphertext_b64 }, version),
  },
  fields: { encryptFieldFor, decryptFieldFor },
  lines: (practiceId) => myLines(linesService.list(practiceId)),
  epochGuard: sessionEpoch.guard,
  meta,
  store: createTeamChatStore(getDb),
  files: createTeamFiles({ request: signedInRequest, putToStorage, getFromStorage }),
  // The runtime is asked when files are being chosen, not while this module loads.
  chooseFiles: () => runtime().shell.chooseFiles({ title: 'Choose files', filters: [], several: true }),
  startSaving,
  notify,
  // No line is named, since a change can concern channels and private conversations too.
  changed: () => notifyRenderer({ type: 'team-messages', lineId: null }),
  now: serviceClock.now,
  info: logger.info,
  warn: logger.warn,
})

// Otherwise the people list and the repaired ids would outlast the views they belong with.
onDecryptedViewsReset(teamChat.reset)
