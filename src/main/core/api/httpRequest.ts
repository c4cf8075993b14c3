import { type ClientRequest, type IncomingHttpHeaders, request as plainRequest } from 'node:http'
import { type AgentOptions, request as secureRequest } from 'node:https'

import type { certificateIsPinned } from './certificatePins.ts'
import { SecureAgent } from './secureAgent.ts'

/** No byte of the request can have arrived: whatever it asked for has not happened. */
export class NotSentError extends Error {
  override readonly name = 'NotSentError'
}

/** The request may have arrived and done its work; only its answer is missing. */
export class AnswerLostError extends Error {
  override readonly name = 'AnswerLostError'
}

/** The response was cut off at `maxBytes`. */
export class AnswerTooLargeError extends AnswerLostError {}

export interface HttpOptions {
  method?: string
  headers?: Readonly<Record<string, string>>
  body?: string | Uint8Array
  /** How long the connection may be idle before the response counts as lost. */
  silenceMs?: number
  signal?: AbortSignal
  /** For a response whose size a stranger decides. */
  maxBytes?: number
}

export interface HttpAnswer {
  status: number
  headers: IncomingHttpHeaders
  bytes: Buffer
}

/** The largest Content-Length that is allocated in advance. */
const FITS_BYTES = 256 * 1024 * 1024
const SILENCE_MS = { read: 60_000, write: 30_000 }

class ClosedWhileIdleError extends AnswerLostError {}

/** The reads that have no answer yet, and haven't been repeated, with the time when each was sent. */
const waitingReads = new Map<AbortController, number>()

/**
 * After an outage, what was asked during it is asked once more: those connections may stay open and silent, and a client's
 * text would come a minute late. Before the last answer the network was there, so what was asked by then has arrived: a
 * service that is only slow would have to do it twice.
 */
export function repeatWaitingReads(lastAnswerAt: number): void {
  for (const [read, sentAt] of waitingReads) if (sentAt > lastAnswerAt) read.abort()
}

export type HttpRequest = (url: string, options?: HttpOptions) => Promise<HttpAnswer>

export function createHttpRequest(trust: AgentOptions = {}, isPinned?: typeof certificateIsPinned): HttpRequest {
  const kept = new SecureAgent({ ...trust, keepAlive: true }, isPinned)
  const fresh = new SecureAgent({ ...trust, keepAlive: false }, isPinned)

  return async (url, options = {}) => {
    const reads = ['GET', 'HEAD'].includes(options.method ?? 'GET')
    if (!reads) return send(url, { silenceMs: SILENCE_MS.write, ...options }, fresh)

    // A server may close an idle connection while a request is in flight, and then nobody knows whether it arrived. A
    // read can be retried; other requests never reuse such a connection.
    const patient = { silenceMs: SILENCE_MS.read, ...options }
    const read = new AbortController()
    const { signal } = read
    const answered = () => void waitingReads.delete(read)
    waitingReads.set(read, performance.now())
    kept.dropStale()
    return send(
      url,
      { ...patient, signal: options.signal ? AbortSignal.any([options.signal, signal]) : signal },
      kept,
      answered,
    )
      .finally(answered)
      .catch((error: unknown) => {
        if (options.signal?.aborted) throw error
        if (error instanceof ClosedWhileIdleError || signal.aborted) return send(url, patient, fresh)
        throw error
      })
  }
}

/** Sends one request and resolves with any HTTP response. Rejects only with `NotSentError` or `AnswerLostError`. */
export const httpRequest = createHttpRequest()

function send(
  url: string,
  { body, silenceMs = 0, maxBytes = Infinity, ...options }: HttpOptions,
  agent: SecureAgent,
  answered = () => {},
): Promise<HttpAnswer> {
  return new Promise((resolve, reject) => {
    let sent = false
    let answering = false
    // Node announces no length for a DELETE, and the server would take its body for the next request.
    const length = body === undefined ? {} : { 'Content-Length': String(Buffer.byteLength(body)) }
    const request = open(url, { ...options, headers: { ...options.headers, ...length } }, agent)
    const fail = (error: NodeJS.ErrnoException) => {
      // A host with several addresses fails with one error for all, which has only a code.
      const reason = error.message || error.code
      if (!sent) return reject(new NotSentError(reason, { cause: error }))
      const wasIdle = request.reusedSocket && !answering && error.code === 'ECONNRESET'
      reject(new (wasIdle ? ClosedWhileIdleError : AnswerLostError)(reason, { cause: error }))
    }

    request.on('error', fail)
    request.once('socket', (socket) => {
      if (socket.connecting) socket.once('connect', () => (sent = true))
      else sent = true
    })
    request.setTimeout(silenceMs, () => request.destroy(new Error('SERVER_SILENT')))
    request.once('response', (response) => {
      answering = true
      answered()
      response.on('error', fail)
      const cutOff = () => {
        reject(new AnswerTooLargeError('ANSWER_TOO_LARGE'))
        request.destroy()
      }
      const length = Number(response.headers['content-length'])
      if (length > maxBytes) return cutOff()
      const body = createBody(length)
      let received = 0
      response.on('data', (part: Buffer) => ((received += part.length) > maxBytes ? cutOff() : body.add(part)))
      response.on('end', () =>
        resolve({ status: response.statusCode ?? 0, headers: response.headers, bytes: body.bytes() }),
      )
    })
    request.end(body)
  })
}

/** Concatenating a large response only at its end would block the event loop. */
function createBody(length: number) {
  const parts: Buffer[] = []
  if (!(length <= FITS_BYTES))
    return { add: (part: Buffer) => void parts.push(part), bytes: () => Buffer.concat(parts) }
  const bytes = Buffer.allocUnsafe(length)
  let filled = 0
  return { add: (part: Buffer) => void (filled += part.copy(bytes, filled)), bytes: () => bytes.subarray(0, filled) }
}

function open(url: string, options: HttpOptions, agent: SecureAgent): ClientRequest {
  try {
    if (new URL(url).protocol === 'https:') return secureRequest(url, { ...options, agent })
    // Plain HTTP only reaches a service on this computer, during development.
    return plainRequest(url, { ...options, agent: agent.options.keepAlive ? undefined : false })
  } catch (error) {
    throw new NotSentError((error as Error).message, { cause: error })
  }
}
