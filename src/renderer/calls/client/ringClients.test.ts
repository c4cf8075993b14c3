/*
 * Checks which lines get a login of their own, when the shared login stands in, and when a login
 * is asked for again, replaced or given up. The tests script the answers of ringIdentity, start
 * lines, let time run with pass, and then read the logins or the list of clients. An answer has to
 * be swapped before the step that asks for it, and a call has to begin before the change that it
 * should hold up.
 */
import { expect, test, vi } from 'vitest'

import type { RingIdentityResult } from '#shared/calls/calls.ts'

import { credsFor, identityOf, pass, playCalls } from './playCalls.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE
/**
 * A transient failure leaves an unexpired login in place and is retried without end. With retry
 * alone the asking stops after ten repeats, and with neither flag no repeat is planned.
 */
const unavailable = (transient: boolean, retry: boolean) => ({ status: 'unavailable', transient, retry }) as const

function withIdentities(answer: (lineId: string) => RingIdentityResult = identityOf) {
  const ringIdentity = vi.fn<(lineId: string, refused?: boolean) => Promise<RingIdentityResult>>(async (lineId) =>
    answer(lineId),
  )
  return { ...playCalls({ ringIdentity }), ringIdentity }
}

// The first request and ten repeats, a minute apart, make 11. A transient failure then goes on
// every five minutes, at minutes 15 and 20, which makes 13.
test.each<{ answer: RingIdentityResult; logins: string[]; asked: number }>([
  { answer: identityOf('a'), logins: ['own:a'], asked: 1 },
  { answer: { status: 'legacy' }, logins: ['shared:a'], asked: 1 },
  { answer: { status: 'not_linked' }, logins: [], asked: 11 },
  { answer: unavailable(false, false), logins: ['shared:a'], asked: 1 },
  { answer: unavailable(false, true), logins: ['shared:a'], asked: 11 },
  { answer: unavailable(true, false), logins: ['shared:a'], asked: 13 },
])('$answer logs in $logins and is asked $asked times in 20 minutes', async ({ answer, logins, asked }) => {
  const { startLines, loggedIn, ringIdentity } = withIdentities(() => answer)
  await startLines('a')
  await pass(20 * MINUTE)
  expect([loggedIn(), ringIdentity.mock.calls.length]).toEqual([logins, asked])
})

test('ten lines get ring clients, which later lists keep or retire without logging in again', async () => {
  const { startLines, loggedIn, clients, ringIdentity } = withIdentities()
  await startLines(...'abcdefghijkl'.split(''))
  // Ten lines are asked at most, so k is the first one left over for the shared login, and l gets
  // nothing.
  expect(loggedIn()).toEqual([...'abcdefghij'.split('').map((id) => `own:${id}`), 'shared:k'])
  await startLines('a', 'b')
  ringIdentity.mockResolvedValue(unavailable(true, false))
  await startLines('a', 'b')
  // The rejection meets only a, while b still gets the transient answer. Both count as transient,
  // so neither login is given up.
  ringIdentity.mockRejectedValueOnce(new Error('The main process didn’t answer'))
  await startLines('a', 'b')
  expect([loggedIn(), clients.length]).toEqual([['own:a', 'own:b'], 11])
  await startLines()
  expect(loggedIn()).toEqual([])
})

test('a line added during a long call gets its client afterwards', async () => {
  const { startLines, invite, loggedIn } = withIdentities()
  await startLines('a')
  const leg = await invite('own:a', '+15035550142')
  await startLines('a', 'b')
  // Longer than ten retries a minute apart would last: waiting for a call must not use them up.
  await pass(50 * MINUTE)
  expect(loggedIn()).toEqual(['own:a'])
  leg.turn('hangup')
  await pass(MINUTE)
  expect(loggedIn()).toEqual(['own:a', 'own:b'])
})

test('whoever is removed while talking is rung by no line from then on, and logged out of the last at the end', async () => {
  const { client, startLines, invite, press, loggedIn, ringIdentity, active } = withIdentities()
  await startLines('a', 'b')
  const leg = await invite('own:a', '+15035550142')
  await press('answer')
  leg.turn('active')
  ringIdentity.mockResolvedValue(unavailable(false, false))
  client.checkLogins()
  await pass(10)
  expect([loggedIn(), active()?.status]).toEqual([['own:a'], 'active'])
  // The call still holds a's client here. The empty list also leaves no line for which the shared
  // login could start once the call is over.
  await startLines()
  leg.turn('hangup')
  await pass(10)
  expect(loggedIn()).toEqual([])
})

test('a ring for a line that the person has left stops here, without turning the caller away', async () => {
  const { startLines, invite, loggedIn, active } = withIdentities()
  await startLines('a', 'b')
  const leg = await invite('own:b', '+15035550142')
  await startLines('a')
  // The ring ends on this computer, but no hangup is sent to the provider. The client of b stays
  // logged in until its leg is over.
  expect([active()?.status, leg.hangup.mock.calls, loggedIn()]).toEqual(['ended', [], ['own:a', 'own:b']])
  leg.turn('hangup')
  await pass(MINUTE)
  expect(loggedIn()).toEqual(['own:a'])
})

test('a reconnection whose answer meets a call is taken up again after it', async () => {
  const { client, startLines, invite, eventsOf, ringIdentity } = withIdentities()
  await startLines('a', 'b')
  ringIdentity.mockImplementationOnce(() => new Promise((done) => setTimeout(done, 1000, identityOf('a'))))
  eventsOf('own:a').socketClosed()
  await pass(MINUTE)
  const leg = await invite('own:b', '+15035550142')
  await pass(MINUTE)
  leg.turn('hangup')
  // During the call the reconnect timer only starts itself again, so the renewal comes up to one
  // such delay after the hang-up.
  await pass(5010)
  expect(client.identityLines().map(({ ready }) => ready)).toEqual([true, true])
})

test('a login is renewed in its last six hours; failures back off, and a returning network retries at once', async () => {
  const { startLines, clients, ringIdentity } = withIdentities()
  await startLines('a')
  const askedAt: number[] = []
  ringIdentity.mockImplementation(async () => (askedAt.push(Date.now()), unavailable(true, false)))
  await pass(18 * HOUR)
  expect(askedAt).toEqual([])
  // The first request comes with the half-hourly check after hour 18. Its five retries take 17
  // minutes, and a sixth would come at minute 52, just too late to be counted.
  await pass(50 * MINUTE)
  // The delay doubles from one minute, and the cap turns eight minutes into five. Because of the
  // slice, the index before points to the preceding request in askedAt.
  expect(askedAt.slice(1).map((at, before) => (at - (askedAt[before] ?? 0)) / 1000)).toEqual([60, 120, 240, 300, 300])

  ringIdentity.mockResolvedValue(identityOf('a'))
  window.dispatchEvent(new Event('online'))
  await pass()
  // A renewal replaces the client even when the answer is the same as before, whereas a new list
  // of lines would have kept it.
  expect(clients).toMatchObject([{ closed: true }, { closed: false }])
})

test('a returning network replaces only the connections that have died, and none during a call', async () => {
  const { startLines, clients, invite } = withIdentities()
  await startLines('a', 'b')
  Object.assign(clients[0] ?? {}, { dead: true })
  const leg = await invite('own:b', '+15035550142')
  window.dispatchEvent(new Event('online'))
  await pass(5000)
  expect(clients).toHaveLength(2)
  leg.turn('hangup')
  await pass()
  // Two events in a row must still lead to only one replacement.
  window.dispatchEvent(new Event('online'))
  window.dispatchEvent(new Event('online'))
  await pass(5000)
  expect(clients).toMatchObject([{ closed: true }, { closed: false }, { token: 'own:a', closed: false }])
})

test('a login that the provider refuses is not used again', async () => {
  const { startLines, eventsOf, ringIdentity } = withIdentities()
  await startLines('a')
  eventsOf('own:a').error({ code: 46001 })
  // The second argument reports the refusal. Requests made for a list of lines leave it undefined.
  await pass(5010)
  expect(ringIdentity.mock.lastCall).toEqual(['a', true])
})

test('a login that is never answered is replaced after a minute', async () => {
  const { client, startLines, network } = withIdentities()
  network.up = false
  await startLines('a')
  network.up = true
  await pass(MINUTE + 10)
  expect(client.identityLines()).toEqual([{ lineId: 'a', ready: true }])
})

test('while people call and the service comes and goes, a slow login gets ten seconds, and the next one twenty', async () => {
  const { client, startLines, network, clients } = withIdentities()
  network.up = false
  await startLines('a')
  const counts: number[] = []
  for (let times = 0; times < 8; times += 1) {
    client.checkLogins()
    await pass(4000)
    counts.push(clients.length)
  }
  // Each round takes four seconds. The first login runs out at second 10, in the third round, and
  // its successor 20 seconds later, in the eighth. Patience counts from the start of a login, so
  // the repeated checks don't prolong it.
  expect(counts).toEqual([1, 1, 2, 2, 2, 2, 2, 3])
})

test('a shared login whose credentials didn’t come is tried again', async () => {
  // A legacy answer plans no retry of the identity request, so it is the credentials that have to
  // be requested a second time.
  const answers = [null, credsFor('shared:a')]
  const { startLines, client } = playCalls({
    ringIdentity: async () => ({ status: 'legacy' }),
    getSipCredentials: async () => answers.shift() ?? null,
  })
  await startLines('a')
  await pass(MINUTE + 10)
  expect(client.readyLineId()).toBe('a')
})

test('after a sign-out no answer that was under way logs a line in', async () => {
  const { client, loggedIn, ringIdentity } = withIdentities()
  ringIdentity.mockImplementation((lineId) => new Promise((done) => setTimeout(done, 1000, identityOf(lineId))))
  void client.startForLines(['a'])
  void client.startForLines(['b'])
  // Both requests are still open: a waits for its answer, which takes a second, and b is queued
  // behind it. Neither may go on after destroy.
  await pass(10)
  client.destroy()
  window.dispatchEvent(new Event('online'))
  await pass(HOUR)
  expect(loggedIn()).toEqual([])
})
