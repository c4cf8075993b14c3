/*
 * Joins the schedule and the waitlist into one service and gives them the app's session, signed-in
 * requests, lines and file opening. Both halves share the same request and lookup functions. They
 * are merged by spreading, so a method of the waitlist would replace one of the same name in the
 * schedule.
 */
import { openPrivately } from '#main/core/desktop/openPrivately.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { catchUpFormsInbox, contactNameFor, localSubmissionContact } from '#main/core/lateBound.ts'
import { runtime } from '#main/core/runtime.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { CALENDAR_FILES_FOLDER } from '#main/core/wipeClasses.ts'
import { openSealedForLine } from '#main/lines/feed/lineSyncService.ts'
import { linesService } from '#main/lines/linesService.ts'
import { bareNumber } from '#shared/clients/phone.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { idOf, textOrNull } from '#shared/values/read.ts'

import { createSchedule } from './scheduleCore.ts'
import { createWaitlist } from './waitlistCore.ts'

const api = {
  request: signedInRequest,
  requireSession,
  openSealedForLine,
  // A failed lookup gives null, so one unknown name doesn't fail a whole list. A missing session
  // still rejects, because it is asked for outside the catch.
  nameFor: async (phone: string | null, at: unknown, email: unknown, visitId?: unknown) => {
    if (!phone) return null
    const { practiceId } = await requireSession()
    return contactNameFor
      .run(practiceId, bareNumber(phone), textOrNull(at), textOrNull(email), idOf(visitId))
      .catch(() => null)
  },
}

export const scheduleService = {
  ...createSchedule({
    ...api,
    now: () => runtime().now(),
    // A line that isn't in the known list gives false, and formsBookings then skips its visits.
    isOwnOrGone: (lineId) => linesService.listKnown().some(({ id, gone, mine }) => id === lineId && (gone || mine)),
    icsUidDomain: kivoConfig.icsUidDomain,
    openFile: (name, bytes) => openPrivately({ folder: CALENDAR_FILES_FOLDER, name, bytes, lifetimeMs: MINUTE_MS }),
  }),
  ...createWaitlist({
    ...api,
    localSubmissionContact: localSubmissionContact.run,
    syncFormsInbox: catchUpFormsInbox.run,
  }),
}
