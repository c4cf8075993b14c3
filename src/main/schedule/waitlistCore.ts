/*
 * Reads the waitlist, offers times to the people on it and removes entries. A read joins the
 * service's row with the contact sealed to the line and with the form submission kept here. The
 * submissions are gathered first for the whole list, with at most one inbox sync, and then the
 * entries are built side by side. The ids that were still missing are remembered from one read to
 * the next.
 */
import { asApiError, bodyOrThrow } from '#main/core/api/bodyOrThrow.ts'
import { createAsk, type AskDeps } from '#main/core/api/createAsk.ts'
import { within } from '#main/core/async/within.ts'
import type { OpenSealed } from '#main/lines/feed/openSealed.ts'
import { openSealedCaller } from '#main/lines/feed/sealedCaller.ts'
import type { OfferOpeningResult, WaitlistEntry } from '#shared/schedule/schedule.ts'
import { errorCodeIn, isRecordObject, listOf, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import type { CallerName } from './scheduleCore.ts'
import { offerResultFromApi, waitlistEntryFromApi, type Contact } from './scheduleRecords.ts'
import { cleanOfferOpening, requiredId } from './scheduleRequests.ts'

const INBOX_WAIT_MS = 8000

export interface WaitlistDeps extends AskDeps {
  openSealedForLine: OpenSealed['openSealedForLine']
  nameFor: CallerName
  localSubmissionContact: (submissionId: string) => Promise<Contact | null>
  syncFormsInbox: () => Promise<unknown>
}

export function createWaitlist(deps: WaitlistDeps) {
  const ask = createAsk(deps)
  /** A submission that never arrives must not hold up every read, so each is waited for once. */
  let waitedFor = new Set<string>()

  // If a is here and b is not, the first read syncs the inbox and looks for b again. When b is
  // still missing at the next read, it was already waited for and the read goes on at once.
  async function localContacts(submissionIds: string[]): Promise<Map<string, Contact>> {
    const found = new Map<string, Contact>()
    async function lookUp(ids: string[]): Promise<string[]> {
      for (const id of ids) {
        // A lookup that fails counts as not found, so the id gets its second chance after the
        // sync.
        const contact = await deps.localSubmissionContact(id).catch(() => null)
        if (contact) found.set(id, contact)
      }
      return ids.filter((id) => !found.has(id))
    }

    const missing = await lookUp([...new Set(submissionIds)])
    // Must be worked out before the set is replaced, or no id would ever look new.
    const isNew = missing.some((id) => !waitedFor.has(id))
    // Replacing the set instead of adding to it drops ids that have arrived or left the list, so
    // it can't grow without end. It happens before the wait, so a read that starts meanwhile
    // doesn't wait for the same ids.
    waitedFor = new Set(missing)
    if (!isNew) return found
    await within(
      INBOX_WAIT_MS,
      deps.syncFormsInbox().catch(() => {}),
    )
    // Some submissions may have come in even when the sync failed, so the missing ones are looked
    // up either way.
    await lookUp(missing)
    return found
  }

  // Null means that no contact could be opened, and the entry then relies on the row and the local
  // form.
  async function sealedContact(row: Record<string, unknown>) {
    const caller = openSealedCaller(deps.openSealedForLine, row.line_id, row.contact_sealed_b64, row.key_version)
    if (!caller) return null
    const { number: phone, name } = caller
    return { phone, name: name ?? (await deps.nameFor(phone, row.created_at, row.client_email)) }
  }

  async function waitlist(): Promise<WaitlistEntry[]> {
    await deps.requireSession()
    const answer = await deps.request('/scheduling/waitlist')
    if (answer.status === 404) return []
    const rows = listOf(recordOf(bodyOrThrow('schedule_waitlist_failed', answer)).entries).map(recordOf)
    const local = await localContacts(rows.flatMap((row) => textOrNull(row.submission_id) ?? []))
    // The entries keep the order of the rows. They are built together, so one that rejects fails
    // the whole read.
    return Promise.all(
      rows.map(async (row) =>
        waitlistEntryFromApi(row, await sealedContact(row), local.get(textOf(row.submission_id))),
      ),
    )
  }

  async function offerWaitlist(id: string, text: unknown) {
    const path = `/scheduling/waitlist/${requiredId(id)}/offer`
    const call = { method: 'POST', body: { text: text === true }, usable: isRecordObject }
    const answer = recordOf(await ask(path, 'schedule_waitlist_offer_failed', asApiError, call))
    return { texted: answer.texted === true, reason: textOrNull(answer.reason) }
  }

  async function offerOpening(request: unknown): Promise<OfferOpeningResult | null> {
    const body = cleanOfferOpening(request)
    await deps.requireSession()
    const usable = (data: unknown) => Array.isArray(recordOf(data).results)
    const answer = await deps.request('/scheduling/waitlist/offer-opening', { method: 'POST', body, usable })
    // A plain 404 gives null. One with the code NO_CALENDAR goes on to bodyOrThrow, so it isn't
    // mistaken for that case.
    if (answer.status === 404 && errorCodeIn(answer.data) !== 'NO_CALENDAR') return null
    return offerResultFromApi(bodyOrThrow('schedule_waitlist_offer_opening_failed', answer))
  }

  async function removeWaitlist(id: string): Promise<void> {
    const path = `/scheduling/waitlist/${requiredId(id)}/remove`
    await ask(path, 'schedule_waitlist_remove_failed', asApiError, { method: 'POST' })
  }

  return { waitlist, offerWaitlist, offerOpening, removeWaitlist }
}
