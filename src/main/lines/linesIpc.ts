import { z } from 'zod'

import { bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { linePath } from '#main/core/api/paths.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { requireSession } from '#main/core/session/currentSession.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'
import { dataOf, signedInRequest } from '#main/core/signedInRequest.ts'
import { filledRecord } from '#main/ipc/filledRecord.ts'
import { checked, recordId, type HandlersOf } from '#main/ipc/handlers.ts'
import { parseCancelWho } from '#shared/cancelWho.ts'
import type { lines } from '#shared/ipcChannels/lines.ts'
import { recordOf, textOrNull } from '#shared/read.ts'

import { provisionOptionsFrom } from './lineNumbers.ts'
import { linesService } from './linesService.ts'

/** A computer whose sign-in has ended may still ring for its lines, and shows them. */
async function practiceOfLines(): Promise<string | undefined> {
  const session =
    (await getActiveSession.run().catch(() => null)) ?? (await sessionStore.getRingOnlySession().catch(() => null))
  return session?.practiceId
}

export const lineHandlers: HandlersOf<typeof lines> = {
  LINES_LIST: async () => linesService.list(await practiceOfLines()),
  LINES_LIST_KNOWN: async () => linesService.listKnown(await practiceOfLines()),
  LINES_LIST_SHUT: async () => linesService.listShut(await practiceOfLines()),
  LINES_GET: ({ lineId }) => linesService.get(lineId),
  LINES_REFRESH: async () => {
    linesService.clearCallFromLines()
    const lines = await linesService.refreshFromServer()
    await linesService.finishOrder().catch(warnOf(logger.warn, 'ordered_line_failed'))
    return lines
  },
  LINES_UPDATE: ({ lineId, patch }) => linesService.update(lineId, patch),
  LINES_SET_STATUS: ({ lineId, status }) => linesService.setLineStatus(lineId, status),
  LINES_CALL_FROM: (options) => linesService.listCallFromLines({ emergency: options?.emergency === true }),

  LINES_LIST_MEMBERS: ({ lineId }) => linesService.listMembers(lineId),
  LINES_ADD_MEMBER: ({ lineId, userId, role }) => linesService.addMember(lineId, userId, role),
  LINES_REMOVE_MEMBER: ({ lineId, userId }) => linesService.removeMember(lineId, userId),

  LINES_GET_SETTINGS: async ({ lineId }) => {
    await requireSession()
    const answer = await signedInRequest(linePath(lineId))
    if (answer.status === 404) return null
    const body = bodyOrThrow('line_settings', answer)
    return recordOf(body).data ?? body
  },

  LINES_SEARCH_AVAILABLE: (wanted) => linesService.searchAvailable(wanted),
  LINES_PROVISION: ({ phoneNumber, displayName, ...options }) =>
    linesService.provision(phoneNumber, displayName, provisionOptionsFrom(options)),
  LINES_DEACTIVATE: ({ lineId }) => linesService.deactivate(lineId),

  LINES_ENABLE_SCHEDULING: ({ lineId }) => linesService.enableScheduling(lineId),
  LINES_GET_SCHEDULING: ({ lineId }) => linesService.getScheduling(lineId),
  LINES_UPDATE_SCHEDULING: ({ lineId, config }) => linesService.updateScheduling(lineId, config),
  LINES_PREVIEW_SCHEDULING: ({ lineId, draft }) => linesService.previewScheduling(lineId, draft),
  LINES_GET_SCHEDULING_APPOINTMENTS: ({ lineId, ...range }) => linesService.getSchedulingAppointments(lineId, range),
  LINES_CANCEL_APPOINTMENT: ({ appointmentId, who }) =>
    linesService.cancelAppointment(appointmentId, parseCancelWho(who, runtime().now())),
  LINES_LIST_SENDABLE_LINKS: () => linesService.listSendableLinks(),

  LINES_GET_FORWARDING: ({ lineId }) => linesService.getForwarding(lineId),
  LINES_UPDATE_FORWARDING: checked(z.object({ lineId: recordId, rule: filledRecord<unknown>() }), ({ lineId, rule }) =>
    linesService.updateForwarding(lineId, rule),
  ),
  LINES_GET_AUTO_REPLY: ({ lineId }) => linesService.getAutoReply(lineId),
  LINES_UPDATE_AUTO_REPLY: ({ lineId, rules }) => linesService.updateAutoReply(lineId, rules),
  LINES_GET_MISSED_CALL_TEXT: ({ lineId }) => linesService.getMissedCallText(lineId),
  LINES_UPDATE_MISSED_CALL_TEXT: ({ lineId, config }) => linesService.updateMissedCallText(lineId, config),
  LINES_GET_CALL_RECORDING: ({ lineId }) => linesService.getCallRecording(lineId),
  LINES_UPDATE_CALL_RECORDING: ({ lineId, config }) => linesService.updateCallRecording(lineId, config),
  LINES_GET_CALENDAR: ({ lineId }) => linesService.getCalendarConfig(lineId),
  LINES_UPDATE_CALENDAR: ({ lineId, config }) => linesService.updateCalendarConfig(lineId, config),
  LINES_CALENDAR_CONNECT_URL: ({ lineId, provider }) => linesService.calendarConnectUrl(lineId, provider),
  LINES_GET_EHR_CONFIG: ({ lineId }) => linesService.getEhrConfig(lineId),
  LINES_UPDATE_EHR_CONFIG: ({ lineId, config }) => linesService.updateEhrConfig(lineId, config),

  LINES_SEND_REMINDER: ({ lineId, to, template, variables }) =>
    linesService.sendReminder(lineId, to, template, variables),
  LINES_SEND_FAX: ({ lineId, to, mediaUrl, quality }) => linesService.sendFax(lineId, to, mediaUrl, quality),

  LINES_REPAIR: ({ lineId }) => linesService.repairNumber(lineId),

  LINES_TTS_PREVIEW: async ({ voice, text }) => {
    await requireSession()
    const spoken = text ? `&text=${encodeURIComponent(text)}` : ''
    const path = `/lines/tts-preview?voice=${encodeURIComponent(voice)}${spoken}`
    const { base64_audio, mime } = recordOf(dataOf(await signedInRequest(path)))
    const [audio, kind] = [textOrNull(base64_audio), textOrNull(mime)]
    return audio && kind ? { base64_audio: audio, mime: kind } : null
  },
}
