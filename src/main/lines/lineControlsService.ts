/*
 * Wires the line controls to the app's own session, request, database and refresh, as the one
 * instance the IPC handlers use.
 */
import { getDb } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { practicePlace } from '#main/core/session/practicePlace.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'

import { createLineControls } from './lineControlsCore.ts'

/**
 * requireSession is passed uncalled, so the session is looked up at each use.
 */
export const lineControls = createLineControls({
  request: signedInRequest,
  requireSession,
  unsettled,
  store: createLinesStore(getDb),
  refreshPlace: practicePlace.refresh,
})
