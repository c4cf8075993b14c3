/*
 * Sets and takes back marks that the service keeps for a practice: crisis handled, done, and not
 * spam. Each is described by a `Mark`, and `send` handles them all: it makes the request, sorts
 * the answer into saved, gone, not counted, unknown or refused, and updates the local call to
 * match. After a lost answer it reads the call back instead of guessing. Local writes are skipped
 * when the session changed during the request.
 */
import { allowedColumns, callDoneColumns, crisisHandledColumns, isCrisisReason } from '#main/calls/feed/callColumns.ts'
import type { CallsStore } from '#main/calls/feed/callsStore.ts'
import { idInPath, linePath } from '#main/core/api/paths.ts'
import { shortError, type LogEvent } from '#main/core/logEvent.ts'
import { refusalOf, type ApiRequest, type ServiceAnswer } from '#main/core/signedInRequest.ts'
import type { AllowResult, MarkResult } from '#shared/calls/callHistory.ts'
import { errorCodeIn, recordOf } from '#shared/values/read.ts'

import type { CallHistoryStore } from './callHistoryStore.ts'
import type { ReadBack } from './historyFetchCore.ts'

export interface PracticeMarksDeps {
  request: ApiRequest
  /**
   * Called before a request. The function it returns tells afterwards whether the same session
   * still holds.
   */
  epochGuard: () => () => boolean
  calls: Pick<CallsStore, 'get' | 'setColumns'>
  history: Pick<CallHistoryStore, 'markDoneHere'>
  readBack: ReadBack
  changed: (lineId: string) => void
  now: () => number
  warn: LogEvent
}

interface Mark {
  path: string
  /** Where the service's answer carries the mark, and in it the time. */
  key: string
  at: string
  /**
   * The local column that shows after a read back whether the mark is set. Null means it isn't.
   */
  column: 'crisis_handled_at' | 'done_at' | 'allowed_at'
  /**
   * Turns an answer into columns for the local call. With null, nothing is written.
   */
  columnsOf: (source: Record<string, unknown>) => Record<string, string | number | null> | null
  failed: string
  offline?: string
  /** By error code. */
  refusals: ReadonlyMap<string | null, MarkResult>
}

const failure = (error: string) => ({ ok: false, error }) as const
const UNKNOWN = 'Kivo can’t tell whether that was saved. Check your connection, then look at the call again.'

/**
 * `send` compares with this very object to choose the crisis rules, so a copy of it would be
 * treated like the other marks.
 */
export const CRISIS_HANDLED: Mark = {
  path: 'crisis-handled',
  key: 'crisis_handled',
  at: 'handled_at',
  column: 'crisis_handled_at',
  columnsOf: crisisHandledColumns,
  failed: 'Couldn’t mark it handled. Try again.',
  refusals: new Map([['UNDO_EXPIRED', failure('It’s too late to undo this.')]]),
}

export const DONE: Mark = {
  path: 'done',
  key: 'done',
  at: 'done_at',
  column: 'done_at',
  columnsOf: callDoneColumns,
  failed: 'Couldn’t mark it done. Try again.',
  refusals: new Map(),
}

export const NOT_SPAM: Mark = {
  path: 'allow',
  key: 'allowed',
  at: 'at',
  column: 'allowed_at',
  columnsOf: (source) => allowedColumns({ allowed: source.allowed }),
  failed: 'Couldn’t save that. Try again.',
  offline: 'You’re offline. Try again when you’re connected.',
  refusals: new Map([
    ['ADMIN_REQUIRED', failure('Only owners and admins can change this.')],
    ['NOT_SCREENED_OUT', failure('This call wasn’t ended by call screening.')],
  ]),
}

/**
 * The general cases come first, then the mark's own refusals, and last the plain failure text. A
 * late undo of a crisis therefore gets its own message rather than "Couldn’t undo".
 */
function markRefusal(mark: Mark, answer: ServiceAnswer, undo: boolean): MarkResult {
  const { code, status } = refusalOf(answer)
  if (code === 'NO_SESSION') return failure('You’re signed out. Sign in and try again.')
  if (status === 404 && code === 'REFUSED') return failure('Your server doesn’t support this yet.')
  if (code === 'NOT_SENT' && mark.offline) return failure(mark.offline)
  return mark.refusals.get(code) ?? failure(undo ? 'Couldn’t undo. Try again.' : mark.failed)
}

/** Marks that hold for the whole practice. The service's answer is stored at once, ahead of the signal that follows. */
export function createPracticeMarks({ request, calls, history, warn, ...deps }: PracticeMarksDeps) {
  async function send(mark: Mark, lineId: string, callId: string, body: object | 'undo'): Promise<MarkResult> {
    const isCurrent = deps.epochGuard()
    const undo = body === 'undo'
    const path = linePath(lineId, `/calls/${idInPath(callId)}/${mark.path}`)
    const answer = await request(path, undo ? { method: 'DELETE' } : { method: 'POST', body })

    // Nobody else keeps the calls of a line that was given up, nor a crisis that the service has deleted, so the mark holds
    // on this computer. Other calls may not have reached the service yet.
    const code = errorCodeIn(answer.data)
    // The service doesn't count the call as missed, such as one that the AI receptionist put through in vain, or no longer as
    // a crisis, as after a voicemail.
    const isNotCounted =
      code === 'NOT_DONEABLE' || (mark === CRISIS_HANDLED && !undo && refusalOf(answer).status === 409)
    // A gone line or crisis counts as success, because the mark can still be kept here.
    const isGone = code === 'LINE_NOT_FOUND' || (mark === CRISIS_HANDLED && code === 'CALL_NOT_FOUND')
    if (answer.outcome === 'done' || isGone) {
      try {
        // Built in the shape of a service answer, so `columnsOf` can read it like a real one. For
        // a crisis it looks like `{ crisis_handled: { reason, handled_at } }`, with this
        // computer's time.
        const own = { [mark.key]: { ...recordOf(body), [mark.at]: new Date(deps.now()).toISOString() } }
        const columns = mark.columnsOf(undo ? { [mark.key]: null } : isGone ? own : recordOf(answer.data))
        if (columns && isCurrent()) calls.setColumns(callId, columns)
        // A crisis may also have been marked only here, after a 409. Without this, that local mark
        // would outlast the undo.
        if (undo && mark === CRISIS_HANDLED && isCurrent()) history.markDoneHere(callId, null)
      } catch (error) {
        // The result stays a success, since a failed local write doesn't undo what the service
        // saved.
        warn('call_mark_store_failed', { mark: mark.key, error: shortError(error) })
      }
    } else if (isNotCounted) {
      // The mark goes into the local store alone, and the result says so with `onlyHere`.
      if (isCurrent()) history.markDoneHere(callId, undo ? null : deps.now())
    } else if (answer.outcome === 'unknown') {
      const call = isCurrent() ? await deps.readBack(lineId, callId) : null
      // `readBack` looks only at the newest 100 calls, so an older call ends here as well, as does
      // a changed session.
      if (!call) return { ...failure(UNKNOWN), code: refusalOf(answer).code }
      // Fails when the call is not in the wanted state. After setting a mark, a null column gives
      // true against false, so it failed. After an undo, null gives true against true, so it
      // worked.
      if ((call[mark.column] === null) !== undo) return failure(undo ? 'Couldn’t undo. Try again.' : mark.failed)
    } else return markRefusal(mark, answer, undo)

    deps.changed(lineId)
    return isNotCounted ? { ok: true, onlyHere: true } : { ok: true }
  }

  async function setCrisisHandledOnServer(lineId: string, callId: string, change: 'undo' | { reason: unknown }) {
    if (change === 'undo') return send(CRISIS_HANDLED, lineId, callId, 'undo')
    // Checked before anything is sent. A null reason is allowed and goes out as an empty body.
    if (change.reason !== null && !isCrisisReason(change.reason)) return failure('Pick one of the reasons.')
    return send(CRISIS_HANDLED, lineId, callId, change.reason === null ? {} : change)
  }

  /** "Not spam": the caller of a call that screening ended rings through next time. */
  async function allow(lineId: string, callId: string, undo: boolean): Promise<AllowResult> {
    const result = await send(NOT_SPAM, lineId, callId, undo ? 'undo' : {})
    if (!result.ok) return result
    // Answers from the stored call, so the page gets the same time and name that the local table
    // holds.
    const call = calls.get(callId)
    return { ok: true, allowed: call?.allowed_at ? { at: call.allowed_at, by_name: call.allowed_by_name } : null }
  }

  return {
    setCrisisHandledOnServer,
    setDoneOnServer: (lineId: string, callId: string, change: 'done' | 'undo') =>
      send(DONE, lineId, callId, change === 'undo' ? 'undo' : {}),
    allow,
  }
}
