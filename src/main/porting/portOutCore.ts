/*
 * Serves the requests to move numbers away: reading and answering them, the details and PIN
 * another provider asks for, and the statement as a PDF. Service calls go through `ask`, which
 * gives either `ok` with a value read by `portOutRecords.ts` or a `Refused` with status, code and
 * a message to show. Unlike the port-in core, refusals are returned as values and not thrown.
 * `answer` adds a look-up after an unclear reply, and `saveStatement` has its own path because it
 * downloads bytes and writes a file.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import type { startSaving } from '#main/core/desktop/startSaving.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import { isPdf, type signedInDownload } from '#main/core/signedInDownload.ts'
import { refusalOf, type ApiRequest, type ServiceAnswer, type ServiceCall } from '#main/core/signedInRequest.ts'
import type {
  MovedAwayNumber,
  MoveDetails,
  PortOutRequest,
  PortOutResult,
  PortOutTarget,
} from '#shared/lines/portOut.ts'
import { errorIn, recordOf, textOrNull } from '#shared/values/read.ts'

import { toMoveDetails, toMovedAway, toPortOutRequest } from './portOutRecords.ts'

export interface PortOutDeps {
  request: ApiRequest
  download: typeof signedInDownload
  startSaving: typeof startSaving
  /** The help page on leaving the service. */
  helpUrl: string
  warn: LogEvent
}

const FAILED = 'Something went wrong. Try again.'
const OFFLINE = 'You’re offline. Try again when you’re back online.'
const UNKNOWN = 'Kivo can’t tell whether that went through. Check before you try again.'
const NO_PDF = 'The statement couldn’t be made. Try again.'
const NOT_SAVED = 'The PDF couldn’t be saved. Choose another folder and try again.'

type Refused = Extract<PortOutResult<unknown>, { ok: false }>

const refused = (status: number, code: string | null, message: string): Refused => ({
  ok: false,
  status,
  code,
  message,
})
const SIGNED_OUT = refused(401, 'unauthorized', 'Sign in again.')
const NOT_REACHED = refused(0, 'OFFLINE', OFFLINE)

/**
 * The service's own message comes first. Without one, a status such as 500 gives the general text
 * and status 0 the offline text.
 */
function refusalIn(status: number, body: unknown): Refused {
  const { code, message } = errorIn(body)
  return refused(status, typeof code === 'string' ? code : null, textOrNull(message) ?? (status ? FAILED : OFFLINE))
}

/** If a caller names both, the fax number counts. */
function targetBody(target: PortOutTarget): Record<string, string> {
  // An empty `faxNumberId` doesn't count as naming a fax number, so the line is used then.
  return 'faxNumberId' in target && target.faxNumberId
    ? { fax_number_id: target.faxNumberId }
    : { line_id: 'lineId' in target ? target.lineId : '' }
}

const targetQuery = (target: PortOutTarget) => new URLSearchParams(targetBody(target)).toString()
const requestPath = (id: string, rest = '') => `/port-outs/${idInPath(id)}${rest}`

/** Requests to move the practice's numbers to another provider, and what such a provider needs. */
export function createPortOut({ request, download, startSaving, helpUrl, warn }: PortOutDeps) {
  async function ask<Value>(
    tag: string,
    path: string,
    read: (body: unknown) => Value | null,
    call: ServiceCall = {},
  ): Promise<PortOutResult<Value>> {
    const answer = await request(path, call)
    // A call that names a method counts as a write, so `revealPin`, a POST, does too. For a write,
    // a lost answer is reported as uncertain instead of offline.
    if (answer.outcome !== 'done') return refusalFrom(tag, answer, call.method !== undefined)
    const value = read(answer.data)
    // Null is the readers' sign for an unreadable body, so a reader whose null is meaningful has
    // to wrap it, as `revealPin` does.
    return value === null ? refused(502, 'BAD_RESPONSE', FAILED) : { ok: true, value }
  }

  // The order matters. A missing session is told first and not logged; an uncertain write comes
  // before the status check, since with status 0 it would otherwise be shown as offline, and the
  // user might simply repeat it.
  function refusalFrom(tag: string, answer: ServiceAnswer, isWrite: boolean): Refused {
    const { code, status } = refusalOf(answer)
    if (code === 'NO_SESSION') return SIGNED_OUT
    if (status === 0) warn('port_out_call_failed', { tag, outcome: answer.outcome })
    if (isWrite && code === 'UNKNOWN') return refused(status, code, UNKNOWN)
    return status === 0 ? NOT_REACHED : refusalIn(status, answer.data)
  }

  const get = (id: string): Promise<PortOutResult<PortOutRequest>> =>
    ask('get', requestPath(id), (body) => toPortOutRequest(recordOf(body).port_out))

  // The reader ignores the body and returns true, so a 204 without data is a success and not a
  // `BAD_RESPONSE`.
  const write = (tag: string, method: string, target: PortOutTarget, more: object = {}) =>
    ask(tag, '/port-out/pin', () => true as const, { method, body: { ...targetBody(target), ...more } })

  return {
    get,

    async answer(id: string, answer: 'mine' | 'not_mine'): Promise<PortOutResult<PortOutRequest>> {
      const answered = await ask(
        'answer',
        requestPath(id, '/answer'),
        (body) => toPortOutRequest(recordOf(body).port_out),
        {
          method: 'POST',
          body: { answer },
        },
      )
      // An unreadable success is as unclear as a lost response, so both are looked up. Any other
      // refusal is final and returned at once.
      if (answered.ok || (answered.code !== 'UNKNOWN' && answered.code !== 'BAD_RESPONSE')) return answered
      // The response was lost, not necessarily the answer.
      const now = await get(id)
      // Only a record with the same answer proves success. If the look-up fails, or shows no
      // answer or the other one, the caller hears `UNKNOWN`; the status is that of the first call.
      return now.ok && now.value.answer?.value === answer ? now : refused(answered.status, 'UNKNOWN', UNKNOWN)
    },

    details: (target: PortOutTarget): Promise<PortOutResult<MoveDetails>> =>
      ask('details', `/port-out/details?${targetQuery(target)}`, (body) =>
        toMoveDetails(recordOf(body).details, helpUrl),
      ),

    movedAway: (): Promise<PortOutResult<MovedAwayNumber[]>> => ask('moved', '/port-outs/moved-away', toMovedAway),

    setPin: (target: PortOutTarget, pin: string) => write('pin_set', 'PUT', target, { pin }),
    clearPin: (target: PortOutTarget) => write('pin_clear', 'DELETE', target),

    // The null PIN sits inside an object, so "no PIN" comes back as a successful `{ pin: null }`.
    revealPin: (target: PortOutTarget): Promise<PortOutResult<{ pin: string | null }>> =>
      ask('pin_reveal', '/port-out/pin/reveal', (body) => ({ pin: textOrNull(recordOf(body).pin) }), {
        method: 'POST',
        body: targetBody(target),
      }),

    async saveStatement(target: PortOutTarget): Promise<PortOutResult<{ saved: boolean }>> {
      // The function it returns is called only once there are PDF bytes; every refusal below
      // leaves without it.
      const save = startSaving()
      const answer = await download(`/port-out/statement?${targetQuery(target)}`, 'application/pdf')
      // Comes before the status checks, so a lost session always gives the sign-in message,
      // whatever the status.
      if (errorIn(answer.data).code === 'NO_SESSION') return SIGNED_OUT
      if (answer.status === 0) return NOT_REACHED
      if (!succeeded(answer)) return refusalIn(answer.status, answer.data)
      // A success status alone isn't enough: a JSON page sent with 200 would otherwise be written
      // to disk as a PDF.
      if (!isPdf(answer)) return refused(502, 'BAD_RESPONSE', NO_PDF)
      const saved = await save({
        title: 'Save phone service statement',
        name: 'Kivo-phone-service-statement.pdf',
        isNeutral: true,
        bytes: answer.bytes,
      })
      // Cancelling the dialog is no failure. `{ canceled: true }` has neither `error` nor `path`,
      // so the result is `ok` with `saved` false.
      return 'error' in saved ? refused(0, 'NOT_SAVED', NOT_SAVED) : { ok: true, value: { saved: 'path' in saved } }
    },
  }
}
