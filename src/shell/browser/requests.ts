import type { Protocol } from 'devtools-protocol/types/protocol.js'

import type { PageOptions, Reply } from '#shell/api.ts'

import type { Connection, Session } from './connection.ts'

/** A page as the requests see it. */
export interface Requester {
  readonly targetId: string
  readonly options: Pick<PageOptions, 'origin' | 'answer'>
  /** The page wanted to leave its origin. */
  navigationRefused: (url: string) => void
}

/** The origins that answer for a host, by its name. */
export type StandIns = Readonly<Record<string, string | undefined>>

export interface RequestOptions {
  /** What a window is called until its own page has loaded. */
  title: string
  reachableHosts: string[]
  standIns?: StandIns | undefined
}

type Paused = Protocol.Fetch.RequestPausedEvent

/** An empty page on every made-up host: a window opens there until its own page is ready to load. */
export const BLANK_PATH = '/.blank'
const blankPage = (title: string): Reply => ({
  headers: {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': "default-src 'none'; frame-ancestors 'none'",
  },
  body: `<meta name="color-scheme" content="light dark"><title>${title}</title>`,
})

/** A page may use nothing but what its own answer allows. */
const NO_PERMISSIONS =
  'microphone=(), camera=(), geolocation=(), display-capture=(), speaker-selection=(), local-fonts=(), midi=(), clipboard-read=()'

/**
 * Handles every request of every page: a page's own origin from memory, and subresources (never documents) of the
 * allowed hosts from the network. The made-up hosts exist only inside this browser; no socket listens for them.
 */
export async function answerRequests(
  browser: Connection,
  pages: () => Iterable<Requester>,
  served: Map<string, Reply>,
  { title, reachableHosts, standIns = {} }: RequestOptions,
) {
  function ownerOf({ frameId, request }: Paused): Requester | undefined {
    const { origin } = new URL(request.url)
    const there = [...pages()].filter((page) => page.options.origin === origin)
    return there.find((page) => page.targetId === frameId) ?? there[0]
  }

  async function respond(paused: Paused) {
    const { requestId, request, resourceType, frameId } = paused
    const own = new URL(request.url).pathname === BLANK_PATH ? blankPage(title) : served.get(request.url)
    if (own) return fulfil(browser, requestId, own)
    const leaving = resourceType === 'Document' && [...pages()].find((page) => page.targetId === frameId)
    const owner = ownerOf(paused)

    if (leaving && leaving !== owner) {
      leaving.navigationRefused(request.url)
      return browser.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    }
    if (owner?.options.answer) return fulfil(browser, requestId, await owner.options.answer(request.url))
    const isPart = resourceType !== 'Document'
    const standIn = isPart && !owner && standIns[new URL(request.url).hostname]
    if (standIn) return fulfil(browser, requestId, await fetchFrom(standIn, request.url))
    if (owner || (isPart && isReachable(request.url, reachableHosts)))
      return browser.tell('Fetch.continueRequest', { requestId })
    browser.tell('Fetch.failRequest', { requestId, errorReason: 'BlockedByClient' })
  }

  browser.on('Fetch.requestPaused', (paused) => {
    respond(paused).catch(() => fulfil(browser, paused.requestId, { status: 500, body: '' }))
  })
  await browser.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] })
}

/** Null is "not found". */
export function fulfil(session: Session, requestId: string, reply: Reply | null): void {
  const { status = 200, headers = {}, body } = reply ?? { status: 404, body: '' }
  session.tell('Fetch.fulfillRequest', {
    requestId,
    responseCode: status,
    responseHeaders: Object.entries({ 'Permissions-Policy': NO_PERMISSIONS, ...headers }).map(([name, value]) => ({
      name,
      value,
    })),
    body: Buffer.from(body).toString('base64'),
  })
}

async function fetchFrom(origin: string, url: string): Promise<Reply | null> {
  const answer = await fetch(new URL(new URL(url).pathname, origin))
  if (!answer.ok) return null
  const type = answer.headers.get('content-type') ?? 'application/octet-stream'
  return { headers: { 'Content-Type': type }, body: new Uint8Array(await answer.arrayBuffer()) }
}

function isReachable(url: string, hosts: string[]): boolean {
  const { protocol, hostname } = new URL(url)
  return protocol === 'https:' && hosts.includes(hostname)
}
