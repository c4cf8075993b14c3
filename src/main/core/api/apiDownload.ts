import { apiBaseUrl } from './apiClient.ts'
import { clientIdentity, deviceHeaderForToken } from './clientHeaders.ts'
import { httpRequest, type HttpAnswer } from './httpRequest.ts'

export interface Download {
  token: string
  /** The type of content that the caller can use. */
  accept: string
}

/** The raw response, for content that isn't JSON. */
export async function apiDownload(path: string, { token, accept }: Download): Promise<HttpAnswer> {
  const headers = {
    ...clientIdentity.headers(),
    ...(await deviceHeaderForToken(token)),
    Authorization: `Bearer ${token}`,
    Accept: accept,
  }
  return httpRequest(apiBaseUrl.replace(/\/$/, '') + path, { headers })
}
