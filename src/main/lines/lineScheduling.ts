/*
 * Reads and changes a line's booking calendar through the service, and turns the sealed contacts
 * of its appointments into a number, a name and a line to act from. Listing appointments fills two
 * maps as it goes: opened contacts, which later listings reuse, and phone numbers by hash, which
 * bookedPhoneOf reads. A hash is therefore known only after a listing that contained it.
 * forgetCallers empties both maps, and the next listing has to open the contacts anew.
 */
import { asApiError, byStatus, inWords } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, recordIn, type AskDeps } from '#main/core/api/createAsk.ts'
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { createBreather } from '#main/core/async/createBreather.ts'
import { bareNumber } from '#shared/clients/phone.ts'
import type { ClientName } from '#shared/clients/phoneOwners.ts'
import type { LineAppointment, LineScheduling } from '#shared/lines/lines.ts'
import type { CancelWho } from '#shared/schedule/cancelWho.ts'
import { idOf, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { checkedSettings } from './checkedSettings.ts'
import type { OpenSealed } from './feed/openSealed.ts'
import { openSealedCaller, type SealedCaller } from './feed/sealedCaller.ts'

export interface LineSchedulingDeps extends AskDeps {
  requireSession: () => Promise<{ practiceId: string }>
  openSealedForLine: OpenSealed['openSealedForLine']
  /** The practice's own name for the visit's client, or for whoever had the number at that time. */
  nameFor: (
    practiceId: string,
    phone: string,
    at: string | null,
    email: string | null,
    visitId: string | null,
  ) => Promise<ClientName>
}

/** A line's booking calendar. */
export function createLineScheduling(deps: LineSchedulingDeps) {
  const ask = createAsk(deps)
  // A year's appointments are reloaded every few minutes, so each decrypted contact is cached until the keys close.
  const opened = new Map<string, SealedCaller>()
  /** By the service's hash of the number, which is all that it tells of a secure chat's client. */
  const phones = new Map<string, string>()

  const pathOf = (lineId: string, rest = '') => linePath(lineId, `/scheduling${rest}`)

  async function enableScheduling(lineId: string): Promise<{ ok: boolean; form_id: string }> {
    const call = { method: 'POST' }
    const answer = recordOf(await ask(pathOf(lineId, '/enable'), 'scheduling_enable_failed', inWords, call))
    return { ok: answer.ok === true, form_id: textOf(answer.form_id) }
  }

  // Reads the answer field by field, so that a missing or mistyped value becomes null, false or an
  // absent field. The two hours fields appear only if the service sent hours_source, which lets a
  // caller tell a service that doesn't know of practice hours from a line with hours of its own.
  async function getScheduling(lineId: string): Promise<LineScheduling> {
    const answer = recordOf(await ask(pathOf(lineId), 'scheduling_get_failed', byStatus))
    const formId = textOrNull(answer.form_id)
    return {
      data: answer.data ? recordOf(answer.data) : null,
      ...(formId ? { form_id: formId } : {}),
      enabled: answer.enabled === true,
      notify_line_id: textOrNull(answer.notify_line_id),
      ...('hours_source' in answer
        ? {
            hours_source: answer.hours_source === 'practice' ? 'practice' : 'own',
            practice_hours_summary: textOrNull(answer.practice_hours_summary),
          }
        : {}),
      ...(answer.booking_pages_link === true ? { booking_pages_link: true } : {}),
    }
  }

  async function updateScheduling(lineId: string, settings: unknown): Promise<{ ok: boolean; data: unknown }> {
    // The settings are checked while the call is being built, so settings that checkedSettings
    // throws on are never sent.
    const call = { method: 'PATCH', body: checkedSettings(settings), repeatable: true }
    const answer = recordOf(await ask(pathOf(lineId), 'scheduling_update_failed', inWords, call))
    // An answer without data gives back the settings as the caller passed them, not the checked
    // form that was sent.
    return { ok: answer.ok === true, data: answer.data ?? settings }
  }

  async function getSchedulingAppointments(
    lineId: string,
    { from, to }: { from?: string; to?: string } = {},
  ): Promise<LineAppointment[]> {
    // The session comes first: without a practice there is nobody to look names up for, and
    // nothing is requested.
    const { practiceId } = await deps.requireSession()
    const query = new URLSearchParams({ ...(from ? { from } : {}), ...(to ? { to } : {}) }).toString()
    // With neither from nor to, the query is empty and the path gets no question mark.
    const path = pathOf(lineId, `/appointments${query && `?${query}`}`)
    const appointments = listOf(recordIn(await ask(path, 'scheduling_appointments_failed', byStatus))).map(recordOf)

    // The client named at the booking comes first: families share numbers, and carriers reuse them.
    const nameOf = ({ name, number }: SealedCaller, { id, created_at, client_email }: Record<string, unknown>) =>
      name ??
      deps
        .nameFor(practiceId, bareNumber(number ?? ''), textOrNull(created_at), textOrNull(client_email), idOf(id))
        .catch(() => null)
    const breathe = createBreather()
    const listed: LineAppointment[] = []
    for (const appointment of appointments) {
      await breathe()
      const found = callerOf(appointment, lineId)
      // An unopened contact has the same null fields as a caller who gave nothing; only
      // caller_shut, added below, tells the two apart.
      const caller = found === 'shut' ? null : found
      // The sealed contacts and the hash are taken out here, so they don't reach whoever asked for
      // the list.
      const { contact_sealed_b64: _own, alert_contact_sealed_b64: _alert, from_hash, ...rest } = appointment
      // Needs both the hash and an opened number. If two appointments share a hash, the later one
      // in the list sets the number.
      if (caller?.number && textOrNull(from_hash)) phones.set(textOf(from_hash), bareNumber(caller.number))
      // The appointment's own fields are spread first, so that the values worked out here win: a
      // line_id of x becomes cal when cal's calendar was asked for.
      listed.push({
        ...rest,
        line_id: lineId,
        caller_number: caller?.number ?? null,
        caller_name: caller && (await nameOf(caller, appointment)),
        action_line_id: caller?.lineId ?? null,
        ...(found === 'shut' && { caller_shut: true }),
      })
    }
    return listed
  }

  /**
   * The line that was alerted about the booking comes first: it is the one to call back from. "shut" if no key here opens any,
   * and null for a caller who gave neither number nor name.
   */
  function callerOf(appointment: Record<string, unknown>, lineId: string): SealedCaller | 'shut' | null {
    const { alert_line_id, alert_contact_sealed_b64, alert_key_version, contact_sealed_b64, key_version } = appointment
    // The order decides who is asked first. A pair without a line or a contact is dropped, so it
    // can't count as one that failed to open.
    const sealed = [
      [alert_line_id, alert_contact_sealed_b64, alert_key_version],
      [lineId, contact_sealed_b64, key_version],
    ].filter(([line, contact]) => textOrNull(line) && textOrNull(contact))
    // Starts as true only if there is something to open; an appointment without sealed contacts
    // gives null, not "shut".
    let isShut = sealed.length > 0
    let named: SealedCaller | null = null
    for (const [line, contact, version] of sealed) {
      const caller = openCaller(line, contact, version)
      // A number ends the search, so the line's own contact isn't opened when the alerted line's
      // already gave one.
      if (caller?.number) return caller
      if (caller) isShut = false
      // A name alone is only kept in reserve. If the alerted line's contact says just Cleo and the
      // line's own has a number, the second is returned whole, with its own name and line.
      if (caller?.name) named ??= caller
    }
    return isShut ? 'shut' : named
  }

  function openCaller(line: unknown, sealed: unknown, version: unknown): SealedCaller | null {
    // The line is part of the key, because the same sealed text may open for one line and not for
    // another.
    const key = `${textOf(line)}|${textOf(sealed)}`
    const caller = opened.get(key) ?? openSealedCaller(deps.openSealedForLine, line, sealed, version)
    // Failures aren't kept, so a contact that no key opened is tried again at the next listing.
    if (caller) opened.set(key, caller)
    return caller
  }

  /** Frees the time; the caller isn't told. */
  async function cancelAppointment(appointmentId: string, who?: CancelWho): Promise<void> {
    const path = `/scheduling/appointments/${idInPath(appointmentId)}/cancel`
    // Without a choice of who cancels, the request has no body at all.
    await ask(path, 'appointment_cancel_failed', asApiError, { method: 'POST', ...(who ? { body: who } : {}) })
  }

  return {
    enableScheduling,
    getScheduling,
    updateScheduling,
    getSchedulingAppointments,
    cancelAppointment,
    bookedPhoneOf: (hash: string) => phones.get(hash),
    // Both maps hold what was read from sealed contacts, so they have to be emptied together.
    forgetCallers: () => {
      opened.clear()
      phones.clear()
    },
  }
}
