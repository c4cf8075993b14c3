import { getDb, meta } from '#main/core/db.ts'
import { getActiveSession, noteServiceLines } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { requireSession } from '#main/core/requireSession.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { lineKeyManager } from '#main/keys/keysService.ts'

import { createCallableLines } from './callableLines.ts'
import { createCallFromLines } from './callFromLines.ts'
import { createLineMembers } from './lineMembers.ts'
import { createLinesCore } from './linesCore.ts'
import { createLinesStore } from './linesStore.ts'
import { createPracticeInvites } from './practiceInvites.ts'

const deps = {
  request: signedInRequest,
  session: requireSession,
  activeSession: getActiveSession.run,
  epochGuard: sessionEpoch.guard,
  store: createLinesStore(getDb),
  callable: createCallableLines(meta),
  keys: lineKeyManager,
  noteLines: noteServiceLines.run,
  packaged: () => runtime().packaged,
  now: () => runtime().now(),
  info: logger.info,
  log: logger,
}

/** The practice's lines, as this computer knows them and as the service changes them. */
export const linesService = {
  ...createLinesCore(deps),
  ...createLineMembers(deps),
  ...createPracticeInvites(deps),
  ...createCallFromLines(deps),
}
