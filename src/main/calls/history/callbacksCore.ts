/*
 * Turns stored callback requests into what the pages show, and marks them done on this computer.
 * Each row's encrypted details are opened with the active practice's id and merged with its plain
 * columns. Whether a request still waits, and when it was settled, comes from the standings rather
 * than from the row alone. Without an active practice nothing is decrypted, and the reads answer
 * with an empty list or null.
 */
import type { CallbackRow, CallbacksStore } from '#main/calls/feed/callbacksStore.ts'
import type { Standings } from '#main/calls/waiting/standingsCore.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { FieldUnreadableError, type FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import type { CallbackRequest } from '#shared/calls/callHistory.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

export interface CallbacksDeps extends Pick<FieldEncryption, 'decryptField'> {
  callbacks: CallbacksStore
  standings: () => Promise<Standings>
  activePractice: () => string | null
  /** Reads an item of the line's feed anew. */
  fetchAgain: (lineId: string, envelopeId: string) => void
  now: () => number
  info: LogEvent
  warn: LogEvent
}

export function createCallbacks({ callbacks, activePractice, ...deps }: CallbacksDeps) {
  // Never rejects because of unreadable details. It answers with an empty record, so the request
  // is still listed, only without its email and reason.
  async function detailsOf(
    practiceId: string,
    { id, lineId, detailsEnc }: CallbackRow,
  ): Promise<Record<string, unknown>> {
    if (!detailsEnc?.length) return {}
    try {
      return recordOf(JSON.parse((await deps.decryptField(practiceId, detailsEnc)).toString()))
    } catch (error) {
      // Only the name: a parser's message quotes what the caller said.
      deps.warn('callback_details_unreadable', { id, error: error instanceof Error ? error.name : 'unknown' })
      // Only details that can't be decrypted are dropped and fetched again. Other failures, such
      // as text that isn't JSON, leave the stored details in place.
      if (error instanceof FieldUnreadableError) {
        callbacks.dropDetails(id)
        deps.fetchAgain(lineId, id)
      }
      return {}
    }
  }

  // `listOpen` leaves `done_at` out and gets the row's own time. `forCall` passes the time from
  // the standings, and a null there is kept, since a default only replaces undefined.
  async function present(
    practiceId: string,
    row: CallbackRow,
    done_at: number | null = row.doneAt,
  ): Promise<CallbackRequest> {
    const details = await detailsOf(practiceId, row)
    // This also decides `caller_phone` below. With an email and no phone given, `caller_phone` is
    // null although `called_from` may hold a number. When the details can't be read there is no
    // email either, so the number the call came from is used.
    const caller_email = textOrNull(details.caller_email)
    return {
      id: row.id,
      line_id: row.lineId,
      call_id: row.callId,
      // Whoever named no way to be reached is called back where the call came from.
      caller_phone: row.callerPhone ?? (caller_email ? null : row.calledFrom),
      called_from: row.calledFrom,
      caller_email,
      best_time: row.bestTime,
      department: row.department,
      reason: textOrNull(details.reason),
      created_at: row.createdAt,
      done_at,
    }
  }

  return {
    async listOpen(): Promise<CallbackRequest[]> {
      const practiceId = activePractice()
      if (!practiceId) return []
      const { ofCallback } = await deps.standings()
      const open = callbacks.listOpen(practiceId).filter((row) => ofCallback(row).waits)
      return Promise.all(open.map((row) => present(practiceId, row)))
    },
    async forCall(callId: string): Promise<CallbackRequest | null> {
      const practiceId = activePractice()
      const row = callbacks.callbacksForCalls([callId]).get(callId)
      return practiceId && row ? present(practiceId, row, (await deps.standings()).ofCallback(row).done_at) : null
    },
    /** On this computer only: the service has no record of it. */
    markDone(id: string): void {
      // Logged only when the store reports a change.
      if (callbacks.markDone(id, deps.now())) deps.info('callback_request_done', { id })
    },
  }
}
