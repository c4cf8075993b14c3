import type { IncomingHttpHeaders } from 'node:http'
import { get, type RequestOptions } from 'node:https'

const SILENCE_MS = 3000
const MOST_REDIRECTS = 3

export interface FetchRules {
  /** Asked before every request, the first and each redirect. */
  isAllowed: (url: string) => boolean
  connection: Pick<RequestOptions, 'lookup' | 'ca' | 'port'>
  /** Ends the fetch however lively the server keeps it. */
  signal: AbortSignal
}

interface Response {
  status: number
  headers: IncomingHttpHeaders
  body: Buffer
}

export interface Fetched {
  /** The address after redirects. */
  url: string
  contentType: string
  body: Buffer
}

/** Reads at most `maxBytes` of a stranger's address. Null when a rule or the status says no; rejects without an answer. */
export async function fetchFollowing(
  start: string,
  maxBytes: number,
  accept: string,
  rules: FetchRules,
): Promise<Fetched | null> {
  let url = start
  for (let redirects = 0; redirects <= MOST_REDIRECTS && rules.isAllowed(url); redirects += 1) {
    const { status, headers, body } = await request(url, maxBytes, accept, rules)
    if (status >= 200 && status < 300) return { url, contentType: headers['content-type']?.toLowerCase() ?? '', body }
    const target = status >= 300 && status < 400 ? headers.location : undefined
    if (!target || !URL.canParse(target, url)) return null
    url = new URL(target, url).href
  }
  return null
}

function request(url: string, maxBytes: number, accept: string, { connection, signal }: FetchRules): Promise<Response> {
  const headers = {
    'User-Agent': 'Mozilla/5.0 (compatible; LinkPreview/1.0)',
    Accept: accept,
    'Accept-Language': 'en-US,en;q=0.8',
  }
  return new Promise((resolve, reject) => {
    // Without an agent no socket is reused, so every request goes through the lookup.
    const outgoing = get(url, { ...connection, agent: false, headers, timeout: SILENCE_MS, signal }, (response) => {
      const chunks: Buffer[] = []
      let size = 0
      const finish = () =>
        resolve({
          status: response.statusCode ?? 0,
          headers: response.headers,
          body: Buffer.concat(chunks, Math.min(size, maxBytes)),
        })
      response.on('data', (chunk: Buffer) => {
        chunks.push(chunk)
        size += chunk.length
        if (size < maxBytes) return
        finish()
        response.destroy()
      })
      response.on('end', finish).on('error', reject)
    })
    outgoing.on('timeout', () => outgoing.destroy(new Error('timeout'))).on('error', reject)
  })
}
