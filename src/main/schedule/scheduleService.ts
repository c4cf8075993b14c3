import { openPrivately } from '#main/core/desktop/openPrivately.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { catchUpFormsInbox, localSubmissionContact } from '#main/core/lateBound.ts'
import { runtime } from '#main/core/runtime.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { CALENDAR_FILES_FOLDER } from '#main/core/wipeClasses.ts'
import { openSealedForLine } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { MINUTE_MS } from '#shared/day.ts'

import { createSchedule } from './scheduleCore.ts'
import { createWaitlist } from './waitlistCore.ts'

const api = { request: signedInRequest, requireSession }

export const scheduleService = {
  ...createSchedule({
    ...api,
    now: () => runtime().now(),
    openSealedForLine,
    isOwnOrGone: (lineId) => linesService.listKnown().some(({ id, gone, mine }) => id === lineId && (gone || mine)),
    icsUidDomain: kivoConfig.icsUidDomain,
    openFile: (name, bytes) => openPrivately({ folder: CALENDAR_FILES_FOLDER, name, bytes, lifetimeMs: MINUTE_MS }),
  }),
  ...createWaitlist({
    ...api,
    openSealedForLine,
    localSubmissionContact: localSubmissionContact.run,
    syncFormsInbox: catchUpFormsInbox.run,
  }),
}
