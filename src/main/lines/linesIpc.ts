/*
 * Connects the line channels to the lines service: input is checked against a schema where a
 * channel takes any, and the handler then passes the fields on. Most handlers only forward,
 * leaving the rules about lines to the service. A few do more here: the lists work out whose
 * practice to show, a refresh also tries to finish an order, and the line settings and the voice
 * preview ask the service over the signed-in request themselves. Those two require a session
 * first, so they reject before sending anything when nobody is signed in.
 */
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
import { checked, recordId, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { lines } from '#shared/ipcChannels/lines.ts'
import { parseCancelWho, type CancelWho } from '#shared/schedule/cancelWho.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import { provisionOptionsFrom } from './lineNumbers.ts'
import { linesService } from './linesService.ts'

/**
 * The base of nearly every schema below; handlers extend it with their own fields, so a line id
 * passes the same check on each of those channels.
 */
const ofLine = z.object({ lineId: recordId })
const settings = recordOfType()
/**
 * The optional keys may be left out but not sent as undefined, which exactOptional refuses. Where
 * null is allowed as well, a caller can state that there is no such address, line or number.
 */
const newLine = strings('phoneNumber', 'displayName').extend({
  assignedMembers: z.array(strings('userId', 'role')).exactOptional(),
  addSelf: z.boolean().exactOptional(),
  emergencyAddressId: z.string().nullable().exactOptional(),
  emergencyLineId: z.string().nullable().exactOptional(),
  forwardedFrom: z.string().nullable().exactOptional(),
})

/** A computer whose sign-in has ended may still ring for its lines, and shows them. */
async function practiceOfLines(): Promise<string | undefined> {
  // A failure to read either session counts as having none, so listing does not fail over it. The
  // ring-only session is asked for only when there is no active one. With neither, the practice is
  // undefined and the service is asked without one.
  const session =
    (await getActiveSession.run().catch(() => null)) ?? (await sessionStore.getRingOnlySession().catch(() => null))
  return session?.practiceId
}

/**
 * Typed by the shared channel list, so a channel added or renamed there has to be matched here
 * before this compiles.
 */
export const lineHandlers: HandlersOf<typeof lines> = {
  LINES_LIST: async () => linesService.list(await practiceOfLines()),
  LINES_LIST_KNOWN: async () => linesService.listKnown(await practiceOfLines()),
  LINES_LIST_SHUT: async () => linesService.listShut(await practiceOfLines()),
  LINES_REFRESH: async () => {
    // Comes before the refresh, so the next call asks anew for the lines it may go out from, even
    // when the refresh itself fails.
    linesService.clearCallFromLines()
    const lines = await linesService.refreshFromServer()
    // Runs only after a refresh that worked. A failure here is logged and the refreshed lines are
    // still returned; they were read before this step, so a line that it completes may not be
    // among them yet.
    await linesService.finishOrder().catch(warnOf(logger.warn, 'ordered_line_failed'))
    return lines
  },
  LINES_UPDATE: checked(ofLine.extend({ patch: settings }), ({ lineId, patch }) => linesService.update(lineId, patch)),
  LINES_SET_STATUS: checked(ofLine.extend({ status: z.string() }), ({ lineId, status }) =>
    linesService.setLineStatus(lineId, status),
  ),
  LINES_CALL_FROM: checked(z.object({ emergency: z.boolean().optional() }).optional(), (options) =>
    linesService.listCallFromLines({ emergency: options?.emergency === true }),
  ),

  LINES_LIST_MEMBERS: checked(ofLine, ({ lineId }) => linesService.listMembers(lineId)),
  LINES_ADD_MEMBER: checked(
    ofLine.extend({ userId: z.string(), role: z.string().optional() }),
    ({ lineId, userId, role }) => linesService.addMember(lineId, userId, role),
  ),
  LINES_REMOVE_MEMBER: checked(ofLine.extend({ userId: z.string() }), ({ lineId, userId }) =>
    linesService.removeMember(lineId, userId),
  ),

  LINES_GET_SETTINGS: checked(ofLine, async ({ lineId }) => {
    // Called for its rejection alone; the session it gives is not used.
    await requireSession()
    const answer = await signedInRequest(linePath(lineId))
    // Has to be tested before bodyOrThrow, so that a line the service does not have gives null
    // instead of being handled as a failed request.
    if (answer.status === 404) return null
    const body = bodyOrThrow('line_settings', answer)
    // Accepts settings with or without a wrapper: { data: { a: 1 } } gives { a: 1 }, and { a: 1 }
    // is returned as it is. A data field of null also falls back to the whole body.
    return recordOf(body).data ?? body
  }),

  LINES_SEARCH_AVAILABLE: checked(recordOfType(), (wanted) => linesService.searchAvailable(wanted)),
  LINES_PROVISION: checked(newLine, ({ phoneNumber, displayName, ...options }) =>
    linesService.provision(phoneNumber, displayName, provisionOptionsFrom(options)),
  ),
  LINES_DEACTIVATE: checked(ofLine, ({ lineId }) => linesService.deactivate(lineId)),

  LINES_ENABLE_SCHEDULING: checked(ofLine, ({ lineId }) => linesService.enableScheduling(lineId)),
  LINES_GET_SCHEDULING: checked(ofLine, ({ lineId }) => linesService.getScheduling(lineId)),
  LINES_UPDATE_SCHEDULING: checked(ofLine.extend({ config: settings }), ({ lineId, config }) =>
    linesService.updateScheduling(lineId, config),
  ),
  LINES_GET_SCHEDULING_APPOINTMENTS: checked(
    ofLine.extend({ from: z.string().exactOptional(), to: z.string().exactOptional() }),
    ({ lineId, ...range }) => linesService.getSchedulingAppointments(lineId, range),
  ),
  LINES_CANCEL_APPOINTMENT: checked(
    strings('appointmentId').extend({ who: recordOfType<CancelWho>().optional() }),
    ({ appointmentId, who }) => linesService.cancelAppointment(appointmentId, parseCancelWho(who, runtime().now())),
  ),
  LINES_LIST_SENDABLE_LINKS: () => linesService.listSendableLinks(),

  LINES_GET_FORWARDING: checked(ofLine, ({ lineId }) => linesService.getForwarding(lineId)),
  LINES_UPDATE_FORWARDING: checked(ofLine.extend({ rule: filledRecord<unknown>() }), ({ lineId, rule }) =>
    linesService.updateForwarding(lineId, rule),
  ),
  LINES_GET_AUTO_REPLY: checked(ofLine, ({ lineId }) => linesService.getAutoReply(lineId)),
  LINES_UPDATE_AUTO_REPLY: checked(ofLine.extend({ rules: settings }), ({ lineId, rules }) =>
    linesService.updateAutoReply(lineId, rules),
  ),
  LINES_GET_MISSED_CALL_TEXT: checked(ofLine, ({ lineId }) => linesService.getMissedCallText(lineId)),
  LINES_UPDATE_MISSED_CALL_TEXT: checked(ofLine.extend({ config: settings }), ({ lineId, config }) =>
    linesService.updateMissedCallText(lineId, config),
  ),
  LINES_GET_CALL_RECORDING: checked(ofLine, ({ lineId }) => linesService.getCallRecording(lineId)),
  LINES_UPDATE_CALL_RECORDING: checked(ofLine.extend({ config: settings }), ({ lineId, config }) =>
    linesService.updateCallRecording(lineId, config),
  ),
  LINES_GET_CALENDAR: checked(ofLine, ({ lineId }) => linesService.getCalendarConfig(lineId)),
  LINES_UPDATE_CALENDAR: checked(ofLine.extend({ config: settings }), ({ lineId, config }) =>
    linesService.updateCalendarConfig(lineId, config),
  ),
  LINES_CALENDAR_CONNECT_URL: checked(ofLine.extend({ provider: z.string() }), ({ lineId, provider }) =>
    linesService.calendarConnectUrl(lineId, provider),
  ),
  LINES_GET_EHR_CONFIG: checked(ofLine, ({ lineId }) => linesService.getEhrConfig(lineId)),
  LINES_UPDATE_EHR_CONFIG: checked(ofLine.extend({ config: settings }), ({ lineId, config }) =>
    linesService.updateEhrConfig(lineId, config),
  ),

  LINES_SEND_FAX: checked(
    ofLine.extend({ to: z.string(), mediaUrl: z.string(), quality: z.string().optional() }),
    ({ lineId, to, mediaUrl, quality }) => linesService.sendFax(lineId, to, mediaUrl, quality),
  ),

  LINES_REPAIR: checked(ofLine, ({ lineId }) => linesService.repairNumber(lineId)),

  LINES_TTS_PREVIEW: checked(strings('voice').extend({ text: z.string().optional() }), async ({ voice, text }) => {
    await requireSession()
    // A missing or empty text leaves the parameter out altogether. Encoding keeps the text in one
    // piece: "Hi & bye" is sent as Hi%20%26%20bye, where a bare & would begin another parameter.
    const spoken = text ? `&text=${encodeURIComponent(text)}` : ''
    const path = `/lines/tts-preview?voice=${encodeURIComponent(voice)}${spoken}`
    const { base64_audio, mime } = recordOf(dataOf(await signedInRequest(path)))
    // Sound without its type cannot be played reliably, nor a type without sound, so the preview
    // is null unless both are there and not empty.
    const [audio, kind] = [textOrNull(base64_audio), textOrNull(mime)]
    return audio && kind ? { base64_audio: audio, mime: kind } : null
  }),
}
