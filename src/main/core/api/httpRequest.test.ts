/*
 * Runs the HTTP request against a local TLS server and checks how failures are told apart, which
 * requests are sent again, and how pins and size limits act. A test first sets `stage`, which
 * decides how the server reacts, then makes its calls. `arrived` collects the methods of requests
 * that the server has read to their end, which shows whether something was sent twice or not at
 * all.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import type { AddressInfo, Server } from 'node:net'

import { generate } from 'selfsigned'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'

import {
  AnswerLostError,
  AnswerTooLargeError,
  createHttpRequest,
  type HttpRequest,
  NotSentError,
  repeatWaitingReads,
} from './httpRequest.ts'

type Stage = (request: IncomingMessage, response: ServerResponse) => void

let server: Server
let address: string
let certificate: string
let request: HttpRequest
let arrived: string[] = []
let stage: Stage

const answers: Stage = (_, response) => void response.end('{"ok":true}')
const listening = (one: Server) =>
  new Promise<number>((done) => one.listen(0, '127.0.0.1', () => done((one.address() as AddressInfo).port)))
/**
 * Turns a rejection into a value that can be compared; a call that succeeds gives a string, which
 * fails the checks for an error class.
 */
const outcomeOf = (call: Promise<unknown>) => call.then(() => 'answered').catch((error: unknown) => error)

beforeAll(async () => {
  // The certificate names only `localhost`, so the same server fails verification when it is
  // called as 127.0.0.1.
  const made = await generate([{ name: 'commonName', value: 'localhost' }], {
    extensions: [{ name: 'subjectAltName', altNames: [{ type: 2, value: 'localhost' }] }],
  })
  certificate = made.cert
  server = createSecureServer({ key: made.private, cert: made.cert }, (incoming, response) => {
    // The body must be drained, or `end` wouldn't fire and the stage wouldn't run.
    incoming.resume().on('end', () => {
      arrived.push(incoming.method ?? '')
      stage(incoming, response)
    })
  })
  address = `https://localhost:${await listening(server)}/lines`
  request = createHttpRequest({ ca: certificate })
})

afterEach(() => {
  arrived = []
})

afterAll(() => new Promise((done) => void server.close(done)))

test.each<{ why: string; stage: Stage }>([
  { why: 'the connection drops once the request has arrived', stage: (incoming) => void incoming.socket.destroy() },
  {
    why: 'it drops in the middle of the answer',
    stage: (incoming, response) => {
      response.writeHead(200, { 'Content-Length': 100 })
      response.write('{"id":', () => incoming.socket.destroy())
    },
  },
  { why: 'the server keeps silent', stage: () => {} },
  {
    why: 'the server falls silent in the middle of the answer',
    stage: (_, response) => void response.writeHead(200, { 'Content-Length': 100 }).write('{'),
  },
])('the response counts as lost when $why, and nothing is sent twice', async ({ stage: given }) => {
  stage = given
  const lost = await outcomeOf(request(address, { method: 'POST', body: '{}', silenceMs: 100 }))
  expect(lost).toBeInstanceOf(AnswerLostError)
  expect(arrived).toEqual(['POST'])
})

test('nothing was sent when the service is unreachable or its certificate is refused', async () => {
  stage = answers
  // Opening a server and closing it again yields a port on which nobody listens.
  const closed = createServer()
  const port = await listening(closed)
  await new Promise((done) => void closed.close(done))

  const stranger = createHttpRequest({}, () => false)
  const calls = [
    request(`https://localhost:${port}/`, { method: 'POST' }),
    request(`http://127.0.0.1:${port}/`, { method: 'POST' }),
    request('https://api.kivo.invalid/', { method: 'POST' }),
    request(address.replace('localhost', '127.0.0.1'), { method: 'POST' }),
    request(address, { method: 'POST', headers: { 'X-Kivo-Client': 'two\nlines' } }),
    stranger(address, { method: 'POST', headers: { Authorization: 'Bearer secret' } }),
  ]
  for (const failure of await Promise.all(calls.map(outcomeOf))) expect(failure).toBeInstanceOf(NotSentError)
  expect(arrived).toEqual([])
})

test('a pin stands in for a certificate that fails its verification', async () => {
  stage = answers
  const seen: string[] = []
  // `push` returns the new length, here 2, so this records what was asked and accepts the pin in
  // one step.
  const pinned = createHttpRequest({}, (host, fingerprint) => seen.push(host, fingerprint) > 0)
  expect((await pinned(address)).bytes.toString()).toBe('{"ok":true}')
  expect(seen).toEqual(['localhost', expect.stringMatching(/^([0-9A-F]{2}:){31}[0-9A-F]{2}$/)])
})

test('a read survives an idle connection that the server has closed; a write never reuses one', async () => {
  const connections = new Set<unknown>()
  stage = (incoming, response) => {
    const known = connections.has(incoming.socket)
    connections.add(incoming.socket)
    if (known) incoming.socket.destroy()
    else answers(incoming, response)
  }
  await request(address)
  expect((await request(address)).status).toBe(200)
  // The second read arrives on the kept connection, is dropped there and arrives once more on a
  // new one: 1 + 2 = 3.
  expect(arrived).toEqual(['GET', 'GET', 'GET'])

  // Leaves an idle connection that the server drops on its next use. The POST would be lost on it,
  // so its 200 shows that it opened its own.
  await request(address)
  expect((await request(address, { method: 'POST' })).status).toBe(200)
})

test('after an outage a read is sent again on a new connection; a write isn’t, nor what a slow service still has to answer', async () => {
  stage = () => {}
  const slow = outcomeOf(request(address, { silenceMs: 500 }))
  // The slow read must have arrived before the time is taken, since that time separates it from
  // the later read.
  await vi.waitFor(() => expect(arrived).toHaveLength(1))
  const lastAnswerAt = performance.now()
  const read = request(address)
  const write = outcomeOf(request(address, { method: 'POST', silenceMs: 500 }))
  // Both must reach the silent stage first, or the new stage would answer them without a repeat.
  await vi.waitFor(() => expect(arrived).toHaveLength(3))
  stage = answers
  repeatWaitingReads(lastAnswerAt)
  expect((await read).status).toBe(200)
  expect(await Promise.all([slow, write])).toEqual([expect.any(AnswerLostError), expect.any(AnswerLostError)])
  // The GETs are the slow read, the later read and its repeat. The slow one was sent before
  // `lastAnswerAt`, so it isn't repeated and ends as lost after 500 ms, like the POST.
  expect(arrived.toSorted()).toEqual(['GET', 'GET', 'GET', 'POST'])
})

test.each<{ why: string; stage: Stage }>([
  { why: 'announces more', stage: (_, response) => response.writeHead(200, { 'Content-Length': 11 }).flushHeaders() },
  { why: 'streams more and never ends', stage: (_, response) => void response.write('x'.repeat(11)) },
])('a download stops at its limit when the server $why', async (row) => {
  stage = row.stage
  // Both stages exceed the limit of 10 by one byte; the first sends no body at all, so the
  // announced length alone must end the call.
  expect(await outcomeOf(request(address, { maxBytes: 10 }))).toBeInstanceOf(AnswerTooLargeError)
})

test('a DELETE announces its body, which the server would otherwise take for another request', async () => {
  stage = ({ headers }, response) => void response.end(headers['content-length'])
  const { bytes } = await request(address, { method: 'DELETE', body: '{"name":"é"}' })
  // The body has 12 characters, but `é` takes two bytes in UTF-8, so a length counted in
  // characters would be one short.
  expect(bytes.toString()).toBe('13')
})
