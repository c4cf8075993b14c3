import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'

import { unknownFields } from './unknownFields.ts'
import { WRITES } from './writes.ts'

export interface Request {
  method: string
  path: string
  /** The named parts of the path, decoded. */
  params: Record<string, string>
  query: URLSearchParams
  headers: IncomingMessage['headers']
  body: unknown
  /** As it came, for uploads and forms. */
  bytes: Buffer
}

export interface Answer {
  status: number
  body?: unknown
  headers?: Record<string, string>
}

export type Handler = (request: Request) => Answer | Promise<Answer>

/** "POST /lines/:id/sms" and what answers it. */
export type Routes = Record<string, Handler>

export type Failure =
  /** The server does nothing, and the caller waits until it gives up. */
  | { kind: 'silent' }
  /** The server does its work, and the answer never arrives. */
  | { kind: 'lost-answer' }
  | { kind: 'late'; ms: number }
  /** The answer arrives when the test says so: this one, or that of the server's work. */
  | { kind: 'held'; until: Promise<void>; answer: Answer | undefined }
  | { kind: 'answer'; answer: Answer }

export const ok = (body: unknown = {}): Answer => ({ status: 200, body })
export const refuse = (status: number, code: string, details: unknown = {}, message = code): Answer => ({
  status,
  body: { error: { code, message, details } },
})

/** The same for `fail`. */
export const refusing = (...refusal: Parameters<typeof refuse>): Failure => ({
  kind: 'answer',
  answer: refuse(...refusal),
})

interface Route {
  method: string
  pattern: string
  match: RegExp
  names: string[]
  handler: Handler
  /** What a write may hold, in the words of `WRITES`. */
  fields: string
}

function routeOf([key, handler]: [string, Handler]): Route {
  const [method = '', pattern = ''] = key.split(' ')
  const fields = method === 'GET' ? '*' : WRITES[key]
  if (fields === undefined) throw new Error(`Say in writes.ts what ${key} may hold`)
  const names = [...pattern.matchAll(/:(\w+)/g)].map(([, name = '']) => name)
  return { method, pattern, names, handler, fields, match: new RegExp(`^${pattern.replace(/:\w+/g, '([^/]+)')}$`) }
}

/** One HTTP server over a table of routes, which can be told to fail as real ones do. */
export function createRouter(tables: Routes[], now: () => number = Date.now) {
  const routes = tables.flatMap((table) => Object.entries(table)).map(routeOf)
  const failures: { key: string; failure: Failure; times: number }[] = []
  const refused: string[] = []
  const seen: { method: string; path: string; body: unknown; headers: IncomingMessage['headers'] }[] = []

  let reachable = (_path: string) => true

  function failureFor(keys: string[]): Failure | null {
    const planned = failures.find((entry) => entry.times > 0 && keys.includes(entry.key))
    if (!planned) return null
    planned.times -= 1
    return planned.failure
  }

  async function answer(incoming: IncomingMessage, response: ServerResponse) {
    const url = new URL(incoming.url ?? '/', 'http://standin')
    const method = incoming.method ?? 'GET'
    if (!reachable(url.pathname)) return void incoming.socket.destroy()
    const parts: Buffer[] = []
    for await (const part of incoming) parts.push(part as Buffer)
    const bytes = Buffer.concat(parts)
    const body = jsonOf(bytes)
    seen.push({ method, path: url.pathname + url.search, body, headers: incoming.headers })

    const route = routes.find((one) => one.method === method && one.match.test(url.pathname))
    const unknown = unknownFields(route?.fields ?? '*', body, url.searchParams)
    if (unknown.length > 0) {
      refused.push(`${method} ${route?.pattern} may not hold ${unknown.join(', ')}`)
      return write(response, refuse(422, 'UNKNOWN_FIELD', { fields: unknown }), now())
    }
    const failure = failureFor([`${method} ${route?.pattern ?? url.pathname}`, '*'])
    if (failure?.kind === 'silent') return
    const prepared = failure && 'answer' in failure && failure.answer
    if (prepared) {
      if (failure.kind === 'held') await failure.until
      return write(response, prepared, now())
    }

    const values = route?.match.exec(url.pathname)?.slice(1) ?? []
    const params = Object.fromEntries(
      (route?.names ?? []).map((name, at) => [name, decodeURIComponent(values[at] ?? '')]),
    )
    const given = route
      ? await route.handler({
          method,
          path: url.pathname,
          params,
          query: url.searchParams,
          headers: incoming.headers,
          body,
          bytes,
        })
      : refuse(404, 'ROUTE_NOT_FOUND')
    if (failure?.kind === 'lost-answer') return void incoming.socket.destroy()
    if (failure?.kind === 'late') await wait(failure.ms)
    if (failure?.kind === 'held') await failure.until
    write(response, given, now())
  }

  const server: Server = createServer((incoming, response) => {
    answer(incoming, response).catch((error: unknown) => {
      console.error(error)
      write(response, refuse(500, 'STANDIN_FAILED', {}, String(error)), now())
    })
  })

  const fail = (key: string, failure: Failure, times = 1) => void failures.push({ key, failure, times })

  return {
    server,
    /** Fails the next calls of a route, named as in its table; "*" stands for all. */
    fail,
    /** Keeps back the answer to the next call of a route until the returned function is called. */
    hold(key: string, answer?: Answer): () => void {
      let release = () => {}
      fail(key, { kind: 'held', until: new Promise((done) => (release = done)), answer })
      return release
    },
    /** Drops the connection of every request whose path is refused here, as a broken network does. */
    reachOnly: (isReachable: typeof reachable) => void (reachable = isReachable),
    /** For routes that need the router itself. */
    add: (table: Routes) => void routes.push(...Object.entries(table).map(routeOf)),
    heal: () => void failures.splice(0),
    seen,
    /** Requests with fields that the service doesn't know. */
    refused,
    listen: (port = 0) =>
      new Promise<string>((done, failed) => {
        server.once('error', failed)
        server.listen(port, '127.0.0.1', () => done(`http://127.0.0.1:${(server.address() as AddressInfo).port}`))
      }),
    close: () =>
      new Promise<void>((done) => {
        server.close(() => done())
        server.closeAllConnections()
      }),
  }
}

function jsonOf(bytes: Buffer): unknown {
  try {
    return JSON.parse(bytes.toString('utf8'))
  } catch {
    return null
  }
}

function write(response: ServerResponse, { status, body, headers }: Answer, now: number) {
  response.setHeader('Date', new Date(now).toUTCString())
  const raw = Buffer.isBuffer(body) || typeof body === 'string'
  response.writeHead(status, { 'Content-Type': raw ? 'text/html; charset=utf-8' : 'application/json', ...headers })
  response.end(body === undefined || raw ? body : JSON.stringify(body))
}

export type Router = ReturnType<typeof createRouter>
