/*
 * Runs two API clients against a real HTTP server on the loopback interface, so that headers,
 * bodies and the handling of each answer are checked end to end. A test puts the server's reply
 * into `next`, makes a call, and then looks at the result, the requests in `seen`, the messages in
 * `sent` or the session hooks, which are replaced by spies. `api` has options for terms, device
 * headers, practice context and paused reads; `broker` has none, which shows what works without
 * them. Holds, reasons and identity outlive a call, so they are cleared after each test.
 */
import { createServer, type IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'

import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'

import { presence } from '#main/core/desktop/presence.ts'
import {
  clearSession,
  getActiveSession,
  getNewestSessionToken,
  isLocked,
  lockNow,
  revoke,
} from '#main/core/lateBound.ts'
import { practiceContext } from '#main/core/session/practiceContext.ts'
import { sessionEndReason } from '#main/core/session/sessionEndReason.ts'
import { testToken } from '#main/core/session/testToken.ts'
import { installTestRuntime } from '#main/core/testRuntime.ts'
import type { Notice } from '#shell/api.ts'

import { getApiHealth } from './apiHealth.ts'
import { clientIdentity, setDeviceHeaderProvider } from './clientHeaders.ts'
import { AnswerLostError } from './httpRequest.ts'
import { legalHold } from './legalHold.ts'
import { type ApiClient, makeClient } from './makeClient.ts'
import { expectSessionEnd } from './responseGates.ts'
import { updateRequired } from './updateRequired.ts'

/**
 * The subject has to equal `REMOVED.sub`, which the table of 401 answers expects among the
 * arguments of a revocation.
 */
const TOKEN = testToken({ sub: 'kivo:ada' })

/**
 * Read when a request has ended and kept until replaced, so it must be set before a call and then
 * answers every later one too.
 */
let next: { status: number; body?: string; headers?: Record<string, string> }
let seen: { url: string; headers: IncomingMessage['headers']; body: string }[] = []
let api: ApiClient
let broker: ApiClient
let sent: ReturnType<typeof installTestRuntime>['sent']

/**
 * A request is recorded before its reply goes out, so its entry is in `seen` by the time the call
 * resolves. If `seen` stays empty, the client has answered by itself.
 */
const server = createServer((incoming, response) => {
  const parts: Buffer[] = []
  incoming.on('data', (part: Buffer) => parts.push(part))
  incoming.on('end', () => {
    seen.push({ url: incoming.url ?? '', headers: incoming.headers, body: Buffer.concat(parts).toString() })
    response.writeHead(next.status, next.headers).end(next.body)
  })
})
/**
 * Replaces the whole reply, including headers such as `retry-after` from an earlier one. Without
 * an error the body is empty, which the client turns into null data.
 */
const answers = (status: number, error?: unknown) => {
  next = { status, ...(error === undefined ? {} : { body: JSON.stringify({ error }) }) }
}
const signedInWith = (token: string | null) => {
  vi.spyOn(getActiveSession, 'run').mockImplementation(async () =>
    token ? { practiceId: 'p', token, tokenExpiry: null, userEmail: null } : null,
  )
}

// Port 0 lets the system pick a free port. It is known only once the server listens, so the
// clients can't be created earlier.
beforeAll(async () => {
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  api = makeClient(url, 'api', { legalGated: true, deviceHeader: true, practiceContext: true, pausesReads: true })
  broker = makeClient(url, 'broker')
})

beforeEach(() => {
  for (const hook of [clearSession, lockNow, revoke]) vi.spyOn(hook, 'run').mockResolvedValue()
  vi.spyOn(getNewestSessionToken, 'run').mockResolvedValue(null)
  seen = []
  ;({ sent } = installTestRuntime({ shell: { noticesSupported: () => false } }))
  vi.spyOn(isLocked, 'run').mockReturnValue(true)
  signedInWith(TOKEN)
})

afterEach(() => {
  legalHold.reset()
  updateRequired.reset()
  sessionEndReason.clear()
  practiceContext.clear()
  clientIdentity.reset()
  setDeviceHeaderProvider(() => ({}))
  signedInWith(null)
  vi.restoreAllMocks()
})

afterAll(() => void server.close())

test('a request identifies the build, the person and the computer; the caller’s own headers win', async () => {
  answers(200)
  clientIdentity.set('1.4.0-beta.2', 'win32')
  setDeviceHeaderProvider(() => ({ 'X-Kivo-Device-Id': 'd1' }))
  expect(await api('/a?b=1', { method: 'POST', token: TOKEN, body: { n: 1 } })).toEqual({ status: 200, data: null })
  // The two spellings of the device header are separate keys in the client's object. Node ignores
  // case in header names and keeps the one set last, which is the caller's because its headers are
  // merged last.
  await api('/a', { token: TOKEN, headers: { 'x-kivo-device-id': 'd2' } })
  await api('/a', {})

  const named = { 'x-kivo-client': 'kivo-desktop/1.4.0 (windows)', authorization: `Bearer ${TOKEN}` }
  expect(seen[0]).toMatchObject({ url: '/a?b=1', body: '{"n":1}', headers: { ...named, 'x-kivo-device-id': 'd1' } })
  expect(seen[1]?.headers['x-kivo-device-id']).toBe('d2')
  expect(seen[2]?.headers).not.toHaveProperty('authorization')
})

test('a form is sent with its own type and boundary', async () => {
  answers(200)
  const form = new FormData()
  form.set('file', new Blob(['words']), 'a.txt')
  // Both the JSON body and the caller's type must lose against the form: without the generated
  // boundary in the header, a server couldn't split the body into its parts.
  await api('/upload', { method: 'POST', form, body: { not: 'this' }, headers: { 'content-type': 'text/plain' } })
  const boundary = /^multipart\/form-data; boundary=(.+)$/.exec(seen[0]?.headers['content-type'] ?? '')?.[1]
  expect(seen[0]?.body).toContain(`${boundary}\r\nContent-Disposition: form-data; name="file"; filename="a.txt"`)
})

test('a proxy’s error page gives a response without data, logged once and without user input', async () => {
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {})
  next = { status: 502, body: '<html>' }
  // A failure status other than 403 still tells the caller something, so it resolves even though
  // its body can't be parsed. The address in the query would reach the log with the URL if it
  // weren't redacted.
  expect(await api('/people?q=ada@x.example')).toEqual({ status: 502, data: null })
  expect(getApiHealth().lastApiError).toMatchObject({ status: 502, code: null })
  expect(warned).toHaveBeenCalledOnce()
  expect(JSON.stringify(warned.mock.calls)).toMatch(/api_parse_error.*\[redacted_email\]/)
})

test('a web page in place of an answer is a lost answer, whatever its status says', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // For these three statuses, the client would otherwise pass off the page as a success, a
  // redirect or a refusal by the service.
  for (const status of [200, 302, 403]) {
    next = { status, body: '<html>Welcome to our Wi-Fi' }
    await expect(api('/lines/l1/sms/send', { method: 'POST' })).rejects.toBeInstanceOf(AnswerLostError)
  }
  // The JSON text `null` parses to null, whereas a page that can't be parsed gives undefined. Only
  // the latter counts as a lost answer.
  next = { status: 200, body: 'null' }
  expect(await api('/x')).toEqual({ status: 200, data: null })
})

test('after too many requests, the same read waits in the background; what a person asks for goes out', async () => {
  // Only `Date` is faked, because the requests run over real sockets and need working timers.
  vi.useFakeTimers({ toFake: ['Date'] })
  next = { status: 429, headers: { 'retry-after': '30' } }
  await api('/lines?limit=1')
  answers(200)
  // The server now replies 200, so a 429 for the read can only come from the client's pause. The
  // pause began with `/lines?limit=1` and also covers `/lines`, but neither a POST to that path
  // nor a read of `/people`.
  const statuses = async () => [(await api('/lines')).status, (await api('/lines', { method: 'POST' })).status]
  expect(await statuses()).toEqual([429, 200])
  expect((await api('/people')).status).toBe(200)
  presence.noteInput(false)
  expect(await statuses()).toEqual([429, 200])
  presence.noteInput(true)
  expect(await statuses()).toEqual([200, 200])
  // 31 seconds are past the 30 that `retry-after` asked for.
  vi.setSystemTime(Date.now() + 31_000)
  expect(await statuses()).toEqual([200, 200])
  vi.useRealTimers()
})

const REMOVED = { practiceId: 'p', sub: 'kivo:ada' }
// `does` lists the hooks in the order they must run. A word stands for clearing or locking, and an
// array holds the arguments given to `revoke`. A reason that the client doesn't know still
// revokes, under the general name `session_revoked`.
test.each([
  { code: 'AUTH_EXPIRED', reason: null, does: ['lock'] },
  { code: 'SESSION_SIGNED_OUT', reason: 'signed_out', does: ['clear', 'lock'] },
  { code: 'SESSION_ROLE_CHANGED', reason: 'role_changed', does: ['clear', 'lock'] },
  { code: 'SESSION_REVOKED', why: 'record_replaced', reason: 'signed_out', does: ['clear', 'lock'] },
  { code: 'SESSION_REVOKED', why: 'device_revoked', reason: null, does: ['lock', ['device_revoked', REMOVED]] },
  {
    code: 'SESSION_REVOKED',
    why: 'recovered_with_code',
    reason: 'recovered_with_code',
    does: ['lock', ['recovered_with_code', REMOVED]],
  },
  { code: 'SESSION_REVOKED', why: 'new word', reason: null, does: ['lock', ['session_revoked', REMOVED]] },
  { code: 'PASSWORD_INCORRECT', reason: null, does: [] },
])('a 401 with $code $why', async ({ code, why, reason, does }) => {
  const done: unknown[] = []
  vi.spyOn(clearSession, 'run').mockImplementation(async () => void done.push('clear'))
  vi.spyOn(lockNow, 'run').mockImplementation(async () => void done.push('lock'))
  vi.spyOn(revoke, 'run').mockImplementation(async (...given) => void done.push(given))
  answers(401, { code, details: { reason: why, practice_id: 'p' } })

  // Responses to a request without a token, or with a replaced one, say nothing about the current session.
  await broker('/x')
  await broker('/x', { token: 'replaced' })
  expect(done).toEqual([])

  await broker('/x', { token: TOKEN })
  expect(done).toEqual(does)
  expect(sessionEndReason.get()).toBe(reason)
  // True just for the rows that call `revoke`: `['clear', 'lock']` has two entries but starts with
  // the other word, and `['lock']` has only one.
  expect(sessionEndReason.revoked()).toBe(does.length === 2 && does[0] === 'lock')

  // A success with the current token proves that the session is alive, so the recorded reason and
  // the revoked mark must both go.
  answers(200)
  await broker('/x', { token: TOKEN })
  expect([sessionEndReason.get(), sessionEndReason.revoked()]).toEqual([null, false])
})

test('an ended session counts for the newest stored one when none is active', async () => {
  signedInWith(null)
  vi.spyOn(getNewestSessionToken, 'run').mockImplementation(async () => TOKEN)
  answers(401, { code: 'SESSION_SIGNED_OUT' })
  await api('/x', { token: TOKEN })
  expect(sessionEndReason.get()).toBe('signed_out')
  vi.spyOn(getNewestSessionToken, 'run').mockImplementation(async () => null)
})

test('a session end requested on this computer is ignored when the service reports it', async () => {
  const locked = vi.fn<() => Promise<void>>(async () => {})
  vi.spyOn(lockNow, 'run').mockImplementation(locked)
  expectSessionEnd(TOKEN)
  answers(401, { code: 'SESSION_REVOKED' })
  await api('/x', { token: TOKEN })
  // The cleanup after each test doesn't cover this expectation. Left in place, it could hide a
  // session end from later tests, which use the same token.
  expectSessionEnd('')
  expect(locked).not.toHaveBeenCalled()
})

test('updated terms hold back all but reading the account, accepting them and calling', async () => {
  answers(428, { code: 'LEGAL_ACCEPTANCE_REQUIRED', details: { required: ['terms', 'baa'] } })
  // `broker` isn't gated by terms, so the same 428 must not start a hold there.
  await broker('/session/me', { token: TOKEN })
  expect(legalHold.isHeld()).toBe(false)
  await api('/lines', { token: TOKEN })
  expect(legalHold.required()).toEqual(['terms', 'baa'])
  expect(sent).toHaveLength(4)
  expect(sent[0]).toEqual({ to: 'main', channel: 'legal:required', payload: [['terms', 'baa']] })

  // From here the server would accept everything, so each 428 below is the client's own, and
  // `seen` proves that nothing was sent.
  answers(200)
  seen = []
  const call = async (method: string, path: string) => (await api(path, { method, token: TOKEN })).status
  expect(await call('PATCH', '/practice')).toBe(428)
  // `/me` is open for reading only. The GET further down passes because the query is cut off
  // before the path is compared.
  expect(await call('POST', '/me')).toBe(428)
  expect(await call('GET', '/lines/L1/calls/C9/recording')).toBe(428)
  expect(seen).toEqual([])
  expect(await call('GET', '/me?fresh=1')).toBe(200)
  expect(await call('POST', '/legal/accept')).toBe(200)
  expect(await call('POST', '/lines/L1/calls/answer')).toBe(200)
  expect(await call('POST', '/practice/emergency-dialled')).toBe(200)

  const released = vi.fn<() => void>()
  const off = legalHold.onRelease(released)
  // The first empty list ends the hold and notifies. The second finds no hold and stays silent,
  // and the third names terms but can't start a hold, so the listener runs once and the PATCH goes
  // through.
  legalHold.follow({ required: [] })
  legalHold.follow({ required: [] })
  legalHold.follow({ required: ['not enforced yet'] })
  expect(released).toHaveBeenCalledOnce()
  expect(await call('PATCH', '/practice')).toBe(200)
  off()
})

test('a computer that hears of no client any more says so once, also from the tray', async () => {
  const told: string[] = []
  const notify = ({ title }: Notice) => {
    told.push(title)
    return () => {}
  }
  installTestRuntime({ shell: { noticesSupported: () => true, notify } })
  answers(428, { code: 'LEGAL_ACCEPTANCE_REQUIRED' })
  // The first answer starts the hold, and the second call is then refused locally.
  for (const path of ['/lines', '/practice']) await api(path, { token: TOKEN })
  // Without this, the hold would answer the next calls with 428, and the 401 would never be
  // received.
  legalHold.reset()
  const token = testToken({ sub: 'kivo:ben' })
  signedInWith(token)
  answers(401, { code: 'AUTH_EXPIRED' })
  for (const path of ['/lines', '/practice']) await api(path, { token })
  answers(426, { code: 'UPGRADE_REQUIRED' })
  for (const path of ['/lines', '/practice']) await api(path, { token })
  expect(told).toEqual(['Kivo has updated its terms', 'You’ve been signed out', 'Kivo needs an update'])
})

test('a missing practice is reported once for each token', async () => {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  // The service's refusal is recognised by its code, by a bare string or by its message alone. All
  // three arrive with the same token, so only the first is reported, once to each of two windows.
  for (const error of [{ code: 'NO_PRACTICE_CONTEXT' }, 'NO_PRACTICE_CONTEXT', { message: 'No practice context' }]) {
    answers(403, error)
    await api('/lines', { token: TOKEN })
  }
  expect(sent.map(({ to, channel }) => [to, channel])).toEqual([
    ['main', 'auth:practiceRequired'],
    ['card', 'auth:practiceRequired'],
  ])
  expect(practiceContext.isMissing()).toBe(true)
})

test('a build that is too old is reported again only for another minimum version', async () => {
  const heard: unknown[] = []
  updateRequired.onChange((state) => heard.push(state.minVersion))
  // The repeated version and its shorter form `3.2` are both passed over; only `3.3.0` is news.
  for (const minVersion of ['3.2.0', '3.2.0', '3.2', '3.3.0']) {
    answers(426, { code: 'UPGRADE_REQUIRED', details: { min_version: minVersion } })
    await broker('/session/me')
  }
  expect(heard).toEqual(['3.2.0', '3.3.0'])
})
