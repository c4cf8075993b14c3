/*
 * Sends the practice's number transfer requests to the service and turns its answers into
 * `PortRecord`s or thrown errors. Calls awaiting only a session go through `ask`; start, submit,
 * resubmit, cancel and comment go through `unsettled.send`, with a look-up that reads the request
 * back to see whether the work was done. Records that come in through `get` and `list` also pass
 * to `giveKeys`, which makes key pairs in the background for lines that are finished. The
 * `handled` set and the `inTurn` queue live as long as the object that `createPortIn` returns.
 */
import { asApiError } from '#main/core/api/bodyOrThrow.ts'
import { type AskDeps } from '#main/core/api/createAsk.ts'
import { idInPath } from '#main/core/api/paths.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { ServiceAnswer, ServiceCall } from '#main/core/signedInRequest.ts'
import type { unsettled } from '#main/core/unsettled.ts'
import type { Sent } from '#main/core/unsettledCore.ts'
import { samePhone } from '#shared/clients/phone.ts'
import {
  BILL_MAX_BYTES,
  BILL_TYPES,
  isPortFinished,
  type BillUpload,
  type LoaPreview,
  type LoaSignature,
  type PortCheck,
  type PortRecord,
  type PortUpdate,
} from '#shared/lines/porting.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { listOf, recordOf } from '#shared/values/read.ts'

import { loaPreviewFromApi, portCheckFromApi, portFromApi } from './portInRecords.ts'

export interface PortInDeps extends AskDeps {
  unsettled: Pick<typeof unsettled, 'send'>
  /**
   * Only `created` and `has_key` settle a line; after `unknown` the next `get` or `list` that
   * shows the line tries again.
   */
  ensureLineKeypair: (lineId: string) => Promise<'created' | 'has_key' | 'unknown'>
  /** The earliest that the service's clock can have read at a local time. */
  earliestAt: (localTime: number) => number
  /**
   * Calling it marks the present moment, and the function it returns tells whether that moment
   * still holds.
   */
  epochGuard: () => () => boolean
  warn: LogEvent
}

const LIST = '/lines/ports'
const portPath = (portId: string, rest = '') => `/lines/port/${idInPath(portId)}${rest}`
const post = (body: unknown): ServiceCall => ({ method: 'POST', body })

/**
 * `data` wins, and `ports` is read only when `data` is null or absent, so one reader serves both
 * answer shapes.
 */
const recordIn = (body: unknown) => recordOf(body).data ?? recordOf(body).ports
const portIn = (body: unknown) => portFromApi(recordIn(body))
/**
 * A row that `portFromApi` can't read is dropped, so one bad row among three leaves a list of two
 * instead of failing the whole read.
 */
const portsIn = (body: unknown) => listOf(recordIn(body)).flatMap((row) => portFromApi(row) ?? [])

/** The practice's requests to bring numbers in. */
export function createPortIn(deps: PortInDeps) {
  const { request, requireSession, warn } = deps

  /** For reads, and for saves that can simply be repeated: a lost answer is a failure like any other. */
  async function ask<Found>(
    tag: string,
    path: string,
    read: (body: unknown) => Found | null,
    call?: ServiceCall,
  ): Promise<Found> {
    await requireSession()
    const answer = await request(path, call)
    // Null is kept for an answer that can't be used. An empty list is not null, so a practice
    // without requests gets `[]` and no error.
    const found = answer.outcome === 'done' && answer.data ? read(answer.data) : null
    // A lost answer is passed on with its data cleared, so it doesn't carry the `UNKNOWN` code
    // that `unsettledError` adds for work that may have been done.
    if (found === null) throw asApiError(tag, isLost(answer) ? { ...answer, data: null } : answer)
    return found
  }

  /** For what must not happen twice: after a lost answer, `find` looks for the request that shows the work as done. */
  async function once(
    tag: string,
    path: string,
    target: string,
    content: object,
    find: () => Promise<PortRecord | null | undefined>,
  ): Promise<PortRecord> {
    await requireSession()
    // The request posts the `body` that `send` hands back, not `content` directly. `usable`
    // applies the same reading as the line after the call, so a reply without a readable port is
    // not a usable one.
    const answer = await deps.unsettled.send(
      { operation: tag, target, content },
      () => content,
      ({ body }) => request(path, { ...post(body), usable: (data) => portIn(data) !== null }),
      async () => foundAnswer(await find()),
    )
    const port = answer.outcome === 'done' ? portIn(answer.data) : null
    if (!port) throw unsettledError(tag, answer)
    return port
  }

  const read = (portId: string) => ask('port_get_failed', portPath(portId), portIn)
  const readAll = () => ask('port_list_failed', LIST, portsIn)

  async function readIf(portId: string, isDone: (port: PortRecord) => boolean): Promise<PortRecord | null> {
    const port = await read(portId)
    return isDone(port) ? port : null
  }

  const handled = new Set<string>()
  const inTurn = createInTurn()

  /** A line that a number became has no key pair until one of the practice's computers makes it. */
  function giveKeys(ports: readonly PortRecord[]): void {
    // Both conditions count: a request can be done and still have no `line_id`, and then there is
    // no line to make keys for.
    const lineIds = ports.flatMap(({ stage, line_id }) => (stage === 'done' && line_id ? [line_id] : []))
    // `every` is true for an empty list, so a read without finished requests stops here and queues
    // nothing.
    if (lineIds.every((lineId) => handled.has(lineId))) return
    // Taken before the run is queued, so a run that has waited its turn is still judged by the
    // moment its ports were read.
    const isCurrent = deps.epochGuard()
    // One run at a time, so that no line gets two.
    void inTurn('keys', async () => {
      for (const lineId of lineIds) {
        // Checked again inside the queue, because an earlier run may have handled the line since
        // the check above. The guard is asked before each line, so a change halfway stops the
        // remaining ones.
        if (handled.has(lineId) || !isCurrent()) continue
        // A failure is logged and leaves `made` undefined, so the loop goes on with the next line
        // and this one stays open for a later read.
        const made = await deps.ensureLineKeypair(lineId).catch((error: unknown) => {
          warn('port_keypair_failed', { line_id: lineId, error: String(error) })
        })
        if (made === 'created' || made === 'has_key') handled.add(lineId)
      }
    })
  }

  return {
    check: (phoneNumber: string): Promise<PortCheck> =>
      ask(
        'port_check_failed',
        '/lines/port/check',
        (body) => portCheckFromApi(recordIn(body)),
        post({ phone_number: phoneNumber }),
      ),

    // `kind` is sent only for fax. The look-up compares number, kind and unfinished state, so an
    // earlier finished request for the same number, or an open fax request when voice was asked
    // for, is not taken for this one.
    start: (phoneNumber: string, displayName: string, kind: 'voice' | 'fax'): Promise<PortRecord> =>
      once(
        'port_start_failed',
        '/lines/port',
        phoneNumber,
        { phone_number: phoneNumber, display_name: displayName, ...(kind === 'fax' && { kind }) },
        // The service keeps one open request for a number.
        async () =>
          (await readAll()).find(
            (port) => samePhone(port.phone_number, phoneNumber) && port.kind === kind && !isPortFinished(port),
          ),
      ),

    // The record is returned without waiting for the keys; `giveKeys` only queues its work.
    async get(portId: string): Promise<PortRecord> {
      const port = await read(portId)
      giveKeys([port])
      return port
    },

    async list(): Promise<PortRecord[]> {
      const ports = await readAll()
      giveKeys(ports)
      return ports
    },

    update: (portId: string, details: PortUpdate): Promise<PortRecord> =>
      ask('port_update_failed', portPath(portId), portIn, { method: 'PATCH', body: details }),

    loaPreview: (portId: string): Promise<LoaPreview> =>
      ask('port_loa_failed', portPath(portId, '/loa'), (body) => loaPreviewFromApi(recordIn(body))),

    // The strokes go along only with a drawn signature; for another style they are left out even
    // if the caller passes them.
    signLoa: (portId: string, { typedName, consent, style, strokes, aspect }: LoaSignature): Promise<PortRecord> =>
      ask(
        'port_sign_failed',
        portPath(portId, '/loa'),
        portIn,
        post({
          typed_name: typedName,
          consent,
          signature_style: style,
          ...(style === 'drawn' && { signature_strokes: strokes }),
          signature_aspect: aspect,
        }),
      ),

    async uploadBill(portId: string, { name, mime, dataB64, documentType }: BillUpload): Promise<PortRecord> {
      // Counts the decoded bytes, not the characters: the four characters `QUJD` count as 3. The
      // limit therefore applies to the file itself, and a file that fails the check is never sent.
      const size = Buffer.byteLength(dataB64, 'base64')
      if (!Object.values(BILL_TYPES).includes(mime) || size === 0 || size > BILL_MAX_BYTES) {
        throw new Error('Choose a PDF, PNG or JPEG of up to 10 MB.')
      }
      const body = { filename: name, mime, data_b64: dataB64, ...(documentType && { document_type: documentType }) }
      return ask('port_bill_failed', portPath(portId, '/bill'), portIn, post(body))
    },

    // After a lost answer, a `submitted_at` that is no longer null shows that the request went in.
    submit: (portId: string): Promise<PortRecord> =>
      once('port_submit_failed', portPath(portId, '/submit'), portId, {}, () =>
        readIf(portId, ({ submitted_at }) => submitted_at !== null),
      ),

    // Any stage other than `needs_corrections` counts as proof that the corrections were sent,
    // since the request has then moved on.
    resubmit: (portId: string, note?: string): Promise<PortRecord> =>
      once('port_resubmit_failed', portPath(portId, '/resubmit'), portId, note ? { note } : {}, () =>
        readIf(portId, ({ stage }) => stage !== 'needs_corrections'),
      ),

    // Unlike `once`, this doesn't read a port from the reply: outcome `done` is enough. After a
    // lost answer the comment itself is looked for in the request.
    async comment(portId: string, body: string): Promise<void> {
      await requireSession()
      const answer = await deps.unsettled.send(
        { operation: 'port_comment_failed', target: portId, content: body },
        () => ({ body }),
        (sent) => request(portPath(portId, '/comments'), post(sent.body)),
        async (sent) => foundAnswer(await readIf(portId, (port) => hasComment(port, body, sent))),
      )
      if (answer.outcome !== 'done') throw unsettledError('port_comment_failed', answer)
    },

    // `cancelling` counts as done too, because the cancellation has then been taken up even if it
    // isn't complete.
    cancel: (portId: string): Promise<PortRecord> =>
      once('port_cancel_failed', portPath(portId, '/cancel'), portId, {}, () =>
        readIf(portId, ({ stage }) => stage === 'cancelling' || stage === 'cancelled'),
      ),
  }

  // The time bound keeps an older comment with the same words from passing for the new one. A
  // comment without `created_at` never matches, because `Date.parse('')` is NaN and any comparison
  // with NaN is false.
  function hasComment({ comments = [] }: PortRecord, body: string, { at }: Sent<unknown>): boolean {
    return comments.some(
      (one) => one.from === 'you' && one.body === body && Date.parse(one.created_at ?? '') >= deps.earliestAt(at),
    )
  }
}

const isLost = ({ status, outcome }: ServiceAnswer) => status === 0 && outcome === 'unknown'

/**
 * Wraps the found port as the service would, so `once` reads it through `portIn` like a direct
 * reply. This needs `portFromApi` to accept its own result.
 */
const foundAnswer = (port: PortRecord | null | undefined): ServiceAnswer | null =>
  port ? { status: 200, outcome: 'done', data: { data: port } } : null

/** The screens tell by the code that the work may have been done. */
const unsettledError = (tag: string, answer: ServiceAnswer): Error =>
  asApiError(tag, answer.outcome === 'unknown' ? { ...answer, data: { error: { code: 'UNKNOWN' } } } : answer)
