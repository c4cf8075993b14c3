import { recordOf, textOf } from '#shared/values/read.ts'

import { apiBaseUrl } from './apiClient.ts'
import { httpRequest, type HttpAnswer } from './httpRequest.ts'
import { isProxyPage } from './proxyPage.ts'
import { succeeded } from './succeeded.ts'

/** Only a development service is reached without TLS. */
function isStorageAddress(address: string): boolean {
  if (!URL.canParse(address)) return false
  const { protocol, origin } = new URL(address)
  return protocol === 'https:' || origin === new URL(apiBaseUrl).origin
}

/** Fetches a signed address that the service handed out, with none of our headers. Rejects like `httpRequest`. */
export async function getFromStorage(address: string, maxBytes = Infinity): Promise<HttpAnswer> {
  if (!isStorageAddress(address)) throw new Error('INVALID_STORAGE_URL')
  return httpRequest(address, { maxBytes })
}

/**
 * Sends bytes to the signed address that the service handed out as `upload_url`, with its method and headers and none of
 * ours. Resolves with whether the storage host took them; rejects like `httpRequest`.
 */
export async function putToStorage(grant: unknown, bytes: Uint8Array, signal?: AbortSignal): Promise<boolean> {
  const { upload_url: url, upload_method: method, upload_headers: given } = recordOf(grant)
  const address = textOf(url)
  if (!isStorageAddress(address)) return false
  const headers = Object.fromEntries(Object.entries(recordOf(given)).map(([name, value]) => [name, String(value)]))
  const call = { method: textOf(method) || 'PUT', headers, body: bytes, ...(signal && { signal }) }
  const answer = await httpRequest(address, call)
  return succeeded(answer) && !isProxyPage(answer)
}
