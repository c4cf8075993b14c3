/*
 * Reads and saves a practice's messaging settings through the service, and lists the reminders of
 * a booking. Whatever the service sends passes through one conversion that fills gaps with
 * defaults, so screens get a complete object or null. Reading rejects on failure, while a refused
 * save resolves to an answer with a message. A successful save also reports the link preview
 * switch to a single listener.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { dataOf, refusalOf, type ApiRequest } from '#main/core/signedInRequest.ts'
import type { MessagingAnswer } from '#shared/ipcChannels/core.ts'
import type { MessagingSettings, ReminderSettings } from '#shared/messages/messagingSettings.ts'
import {
  booleanOrNull,
  errorMessageIn,
  isRecordObject,
  listOf,
  recordOf,
  textOr,
  textOrNull,
} from '#shared/values/read.ts'

const NOT_SAVED = 'That couldn’t be saved. Try again.'

const DEFAULT_REMINDERS: ReminderSettings = {
  enabled: true,
  hours_before: [24],
  channels: { sms: true, email: false },
  sms_text:
    '{practice}: reminder of your appointment on {date} at {time}. Call us to change it. Reply STOP to opt out.',
  email_subject: '{practice} — Appointment reminder',
  email_body: 'Hi {first_name}, this is a reminder of your appointment with {clinician} on {date} at {time}.',
}

export interface MessagingSettingsDeps {
  request: ApiRequest
  /** Rejects without a session. */
  requireSession: () => Promise<unknown>
}

export function createMessagingSettings({ request, requireSession }: MessagingSettingsDeps) {
  // There is one slot, not a list: a later listener replaces the earlier one. Until one is set,
  // saves notify nobody.
  let onLinkPreviewSwitch: (enabled: boolean) => void = () => {}

  async function get(): Promise<MessagingSettings | null> {
    await requireSession()
    const { outcome, status, data } = await request('/practice/messaging-settings')
    // A 404 means that there are no settings to show, so it isn't treated as a failure.
    if (status === 404) return null
    if (outcome !== 'done') throw new Error(errorMessageIn(data) ?? `HTTP ${status}`)
    return messagingFrom(data)
  }

  async function save(patch: unknown): Promise<MessagingAnswer> {
    const { quiet_hours, reminders, link_previews } = recordOf(patch)
    const { enabled } = recordOf(link_previews)
    // Only these three parts are sent on, and a link preview switch only if it is a real boolean.
    // A patch of { link_previews: { enabled: 'no' } } leaves the body empty and ends below without
    // a request.
    const body = {
      ...(quiet_hours ? { quiet_hours } : {}),
      ...(reminders ? { reminders } : {}),
      ...(typeof enabled === 'boolean' ? { link_previews: { enabled } } : {}),
    }
    if (Object.keys(body).length === 0) return { ok: false, message: 'Nothing to change.' }

    await requireSession()
    // A success without quiet_hours can't be the settings. Without this check, the conversion
    // below would fill such an answer with defaults and report them as saved.
    const usable = (answer: unknown) => isRecordObject(recordOf(answer).quiet_hours)
    const call = { method: 'PUT', body, usable, repeatable: true }
    const answer = await request('/practice/messaging-settings', call)
    const settings = messagingFrom(dataOf(answer))
    if (settings) {
      // Passes on the value the service answered with, not the one in the patch, and does so even
      // when the patch left link previews alone.
      onLinkPreviewSwitch(settings.link_previews.enabled)
      return { ok: true, settings }
    }
    const { code, status, message } = refusalOf(answer)
    if (status === 403) return { ok: false, code, message: 'Only the practice owner or an admin can change this.' }
    // The service's own words are used only for a 400, where they can say what was wrong with the
    // input. Other failures get the general text.
    return { ok: false, code, message: (status === 400 ? message : null) ?? NOT_SAVED }
  }

  /** The reminders of one booking, as the service lists them; null when it doesn't know the booking. */
  async function appointmentReminders(bookingId: unknown): Promise<unknown[] | null> {
    const id = textOrNull(bookingId)
    // An unusable id gives an empty list without asking the service. A slash is refused because
    // the id becomes one segment of the path.
    if (!id || id.includes('/')) return []
    await requireSession()
    const { outcome, status, data } = await request(`/scheduling/bookings/${idInPath(id)}/reminders`)
    if (status === 404) return null
    if (outcome !== 'done') throw new Error(`HTTP ${status}`)
    return listOf(recordOf(data).reminders)
  }

  return {
    get,
    save,
    appointmentReminders,
    /** Notifies the link previews of every save. */
    onLinkPreviewSwitchChange: (listener: (enabled: boolean) => void) => {
      onLinkPreviewSwitch = listener
    },
  }
}

function messagingFrom(raw: unknown): MessagingSettings | null {
  if (!isRecordObject(raw)) return null
  const { quiet_hours: quiet, timezone, reminders, reminder_defaults, link_previews, can_edit } = raw
  // For a missing or malformed quiet_hours, the fields come out undefined and take the defaults
  // below.
  const { start, end, enabled } = recordOf(quiet)
  // The switches fail in different directions: quiet hours and link previews are on unless the
  // service sends exactly false, so the text 'false' counts as on, while can_edit needs exactly
  // true.
  return {
    quiet_hours: { start: textOr(start, '08:00'), end: textOr(end, '20:00'), enabled: enabled !== false },
    timezone: textOrNull(timezone),
    reminders: remindersFrom(reminders),
    reminder_defaults: remindersFrom(reminder_defaults),
    link_previews: { enabled: recordOf(link_previews).enabled !== false },
    can_edit: can_edit === true,
  }
}

function remindersFrom(raw: unknown): ReminderSettings {
  const {
    enabled,
    hours_before: hours,
    channels,
    sms_text: sms,
    email_subject: subject,
    email_body: body,
  } = recordOf(raw)
  const defaults = DEFAULT_REMINDERS
  // Each field falls back by itself, so one bad value doesn't discard the rest. The default hours
  // apply only when hours_before isn't a list; in a list, entries that aren't numbers are dropped,
  // so [48, '2', 2] becomes [48, 2].
  return {
    enabled: booleanOrNull(enabled) ?? defaults.enabled,
    hours_before: (Array.isArray(hours) ? listOf(hours) : defaults.hours_before).filter(
      (hour) => typeof hour === 'number',
    ),
    channels: {
      sms: booleanOrNull(recordOf(channels).sms) ?? defaults.channels.sms,
      email: booleanOrNull(recordOf(channels).email) ?? defaults.channels.email,
    },
    sms_text: textOr(sms, defaults.sms_text),
    email_subject: textOr(subject, defaults.email_subject),
    email_body: textOr(body, defaults.email_body),
  }
}
