import type { IncomingHttpHeaders } from 'node:http'

import { quietly } from '#main/core/async/quietly.ts'

import { apiBaseUrl } from './api/apiClient.ts'
import { clientIdentity, deviceHeaderForToken } from './api/clientHeaders.ts'
import { httpRequest } from './api/httpRequest.ts'
import { succeeded } from './api/succeeded.ts'
import { currentToken } from './session/currentSession.ts'
import { NO_SESSION_ANSWER } from './signedInRequest.ts'

export interface FileAnswer {
  /** 0 without a response, 401 without a session. */
  status: number
  headers: IncomingHttpHeaders
  bytes: Buffer
  /** What a refusal says, as in the responses of `signedInRequest`. */
  data: unknown
}

const NO_FILE = { status: 0, headers: {}, bytes: Buffer.alloc(0), data: null }

/** Fetches a file from the service. Like `signedInRequest`, it doesn't reject for a network failure. */
export async function signedInDownload(path: string, accept: string): Promise<FileAnswer> {
  const token = await currentToken().catch(() => null)
  if (!token) return { ...NO_FILE, status: NO_SESSION_ANSWER.status, data: NO_SESSION_ANSWER.data }
  const headers = {
    ...clientIdentity.headers(),
    ...(await deviceHeaderForToken(token)),
    Authorization: `Bearer ${token}`,
    Accept: accept,
  }
  const answer = await httpRequest(apiBaseUrl.replace(/\/$/, '') + path, { headers }).catch(() => null)
  if (!answer) return NO_FILE
  const data = succeeded(answer) ? null : quietly((): unknown => JSON.parse(answer.bytes.toString('utf8')))
  return { ...answer, data }
}

export const isPdf = ({ headers }: Pick<FileAnswer, 'headers'>): boolean =>
  headers['content-type']?.toLowerCase().startsWith('application/pdf') ?? false
