import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { currentSub, requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { practiceKeys, updateLineKeys } from '#main/keys/keysService.ts'

import { createPracticeInvites } from './practiceInvitesCore.ts'
import { createTeam } from './teamCore.ts'

/** The regular checks would do it too, but the practice key's come only every few minutes. */
async function replaceFlaggedKeys(): Promise<void> {
  await updateLineKeys().catch(warnOf(logger.warn, 'team_line_keys_not_replaced'))
  await practiceKeys.sync()
  // The first may have joined a check that began before the key was flagged.
  await practiceKeys.sync()
}

export const teamService = createTeam({
  request: signedInRequest,
  mySub: currentSub,
  replaceKeys: replaceFlaggedKeys,
  warn: logger.warn,
})

/** The invites as the line-only build sends them. */
export const practiceInvites = createPracticeInvites({ request: signedInRequest, requireSession, info: logger.info })
