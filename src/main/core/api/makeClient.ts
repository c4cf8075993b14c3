import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { errorIn } from '#shared/values/read.ts'

import { recordApiResponse } from './apiHealth.ts'
import { clientIdentity, deviceHeaderForToken } from './clientHeaders.ts'
import { AnswerLostError, type HttpAnswer, type HttpOptions, httpRequest } from './httpRequest.ts'
import { isLegalExemptPath, legalHold } from './legalHold.ts'
import { offlineStamps } from './offlineStamps.ts'
import { parseLargeJson } from './parseLargeJson.ts'
import { readPause } from './readPause.ts'
import { passGates, type ClientOptions } from './responseGates.ts'
import { serviceClock } from './serviceClock.ts'

export interface CallOptions {
  method?: string
  /** Without one, the call is never held and its answer never ends a session. */
  token?: string | null
  /** Sent as JSON. */
  body?: unknown
  form?: FormData
  /** Merged last, so they replace the client's own. */
  headers?: Readonly<Record<string, string>>
  deviceHeader?: false
  /** See `httpRequest`; only for work that is known to keep the service quiet for longer. */
  silenceMs?: number
}

export interface ApiResponse {
  status: number
  /** Null when the body is empty, or a failure's isn't JSON. */
  data: unknown
}

export type ApiClient = (path: string, options?: CallOptions) => Promise<ApiResponse>

/** Every HTTP answer resolves; a call rejects only with `NotSentError` or `AnswerLostError`, and is never sent twice. */
export function makeClient(baseUrl: string, logPrefix: string, client: ClientOptions = {}): ApiClient {
  return async (path, call = {}) => {
    const { method = 'GET', token } = call
    if (client.legalGated && token && legalHold.isHeld() && !isLegalExemptPath(method, path)) {
      return legalHold.heldResponse()
    }
    const isRead = method === 'GET'
    if (client.pausesReads && isRead && readPause.holds(path)) return readPause.heldResponse()

    const headers: Record<string, string> = {
      'Content-Type': 'application/json',
      ...clientIdentity.headers(),
      ...(token ? { Authorization: `Bearer ${token}` } : {}),
      ...(client.deviceHeader && call.deviceHeader !== false ? await deviceHeaderForToken(token) : {}),
      ...call.headers,
    }
    const body = await bodyOf(call, headers)
    if (client.offlineStamps) offlineStamps.noteClockSeen()

    const url = baseUrl + path
    const silence = call.silenceMs === undefined ? {} : { silenceMs: call.silenceMs }
    const sentAt = runtime().now()
    const answer = await httpRequest(url, { method, headers, ...body, ...silence })
    const { status } = answer
    const parsed = parseJson(answer, logPrefix, url)
    // A page of a proxy, or of the service's own content network, stands in the place of the answer. With 403 it would read
    // as if the person had no rights here.
    if (parsed === undefined && (status < 400 || status === 403)) throw new AnswerLostError('ANSWER_NOT_JSON')
    const data = parsed ?? null
    if (client.serviceClock) serviceClock.noteResponse(answer.headers.date, sentAt)
    if (status === 429 && client.pausesReads && isRead) readPause.begin(path, answer.headers['retry-after'])
    recordApiResponse(status, errorIn(data).code)
    await passGates({ status, data }, token ?? null, client)
    return { status, data }
  }
}

async function bodyOf({ form, body }: CallOptions, headers: Record<string, string>): Promise<HttpOptions> {
  if (!form) return body ? { body: JSON.stringify(body) } : {}
  const encoded = new Response(form)
  for (const name of Object.keys(headers)) if (name.toLowerCase() === 'content-type') delete headers[name]
  headers['Content-Type'] = encoded.headers.get('content-type') ?? 'multipart/form-data'
  return { body: new Uint8Array(await encoded.arrayBuffer()) }
}

/** Undefined when the body isn't JSON. */
function parseJson({ status, headers, bytes }: HttpAnswer, logPrefix: string, url: string): unknown {
  if (bytes.length === 0) return null
  try {
    return parseLargeJson(bytes)
  } catch (error) {
    const meta = { error: (error as Error).message, url, status, content_type: headers['content-type'] ?? null }
    logger.warn(`${logPrefix}_parse_error`, meta)
    return undefined
  }
}
