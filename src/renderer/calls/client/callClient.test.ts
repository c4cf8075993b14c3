/*
 * Runs the call client against a played provider and main process, and judges it by what comes
 * out: the calls placed, the logins left open and the status of the active call. A test logs lines
 * in, brings a call about by an invite or a dial, and moves the time on with `pass`, since the
 * client's waits and clean-up run on timers. Tokens tell the logins apart: `own:a` belongs to the
 * line's own ring client, `shared:a` to the login that the main client opens. The order of events
 * matters in nearly all tests, because most cover a race.
 */
import { describe, expect, test } from 'vitest'

import type { SipCredentials } from '#shared/calls/calls.ts'

import { credsFor, pass, playCalls } from './playCalls.ts'

const [MAYA, THEO] = ['+15035550142', '+15035550178']
/**
 * With this answer a line gets no ring client of its own, so it rings and dials through `shared:`
 * instead of `own:`.
 */
const legacy = async () => ({ status: 'legacy' }) as const

/** Credentials that arrive when the test says so. */
function slowCredentials(slowLine: string) {
  const waiting: (() => void)[] = []
  return {
    // `splice(0)` empties the list, so a second `arrive()` releases just the logins that were
    // requested after the first.
    arrive: () => waiting.splice(0).forEach((resolve) => resolve()),
    getSipCredentials: (lineId: string) =>
      new Promise<SipCredentials>((resolve) => {
        const answer = () => resolve(credsFor(`shared:${lineId}`))
        if (lineId === slowLine) waiting.push(answer)
        else answer()
      }),
  }
}

/**
 * The invite has to come before the press, and "active" after it: that state is what marks the leg
 * as connected. Without it the answer would be given up after 15 s. A `shared:` token needs the
 * `legacy` override too.
 */
async function inACall(overrides?: Parameters<typeof playCalls>[0], token = 'own:a') {
  const played = playCalls(overrides)
  await played.startLines('a')
  const leg = await played.invite(token, MAYA)
  await played.press('answer')
  leg.turn('active')
  await pass()
  return { ...played, leg }
}

describe('dialling', () => {
  test.each(['pressed', 'ended elsewhere'])(
    'a call that is cancelled during the login (%s) is never placed',
    async (how) => {
      const { client, start, change, press, network, eventsOf, placed } = playCalls()
      // Keeps the login pending, so that the dial is still waiting for a client when the
      // cancellation comes.
      network.up = false
      const dialled = client.dial(start({ lineId: 'a', remoteNumber: MAYA }))
      await pass(100)
      const events = eventsOf('shared:a')
      // The press reaches `stopDialling` through `hangup`, the other case through `onCallState`.
      // Both must make `isWanted` false before the login is ready.
      if (how === 'pressed') await press('end')
      else change({ status: 'ended' })
      events.ready()
      expect(await dialled).toMatchObject({ cancelled: true })
      expect(placed).toEqual([])
    },
  )

  test('a ring client that stays down fails an ordinary call after 10 s, while 911 logs in afresh at once', async () => {
    const { client, start, startLines, eventsOf, placed } = playCalls()
    await startLines('a')
    eventsOf('own:a').socketClosed()
    const ordinary = client.dial(start({ lineId: 'a', remoteNumber: MAYA }))
    await pass(10_000)
    expect(await ordinary).toEqual({ ok: false, reason: 'Timed out connecting to the phone service' })

    // The ring client is still down here. 10 ms leave no room for the ordinary wait, so the call
    // can only have gone through the main client.
    void client.dial(start({ lineId: 'a', remoteNumber: '911' }))
    await pass(10)
    expect(placed).toMatchObject([{ token: 'shared:a', to: '911' }])
  })

  test.each([
    { to: '911', overrides: {}, from: 'own:a', leavesFrom: 'shared:a' },
    { to: MAYA, overrides: {}, from: 'own:a', leavesFrom: 'own:a' },
    { to: '911', overrides: { ringIdentity: legacy }, from: 'shared:a', leavesFrom: 'shared:a' },
  ])('a call to $to never leaves over a dead connection of $from', async ({ to, overrides, leavesFrom }) => {
    const { client, start, startLines, clients, placed } = playCalls(overrides)
    await startLines('a')
    // The dial has to find this out itself: `clientFor` awaits `check()` before it relies on
    // `ready`.
    for (const one of clients) one.dead = true
    void client.dial(start({ lineId: 'a', remoteNumber: to }))
    await pass(2010)
    expect(placed).toMatchObject([{ to, token: leavesFrom }])
    expect(clients[0]?.closed).toBe(true)
  })

  test('911 neither waits for another line’s login nor is cut off by it', async () => {
    const { arrive, getSipCredentials } = slowCredentials('a')
    const { client, start, startLines, placed, loggedIn } = playCalls({ ringIdentity: legacy, getSipCredentials })
    await startLines('a')
    void client.dial(start({ lineId: 'b', remoteNumber: '911' }))
    await pass(10)
    expect(placed).toMatchObject([{ token: 'shared:b' }])
    // The credentials for line a come in the middle of the emergency call. Logging in with them
    // now would replace the client that carries it.
    arrive()
    await pass(20_000)
    expect(loggedIn()).toEqual(['shared:b'])

    placed[0]?.call.turn('hangup')
    // `restoreRingLine` runs in a timer after the hangup, so line a's new request for credentials
    // doesn't exist until this has passed. The second `arrive()` then answers that one.
    await pass(10)
    arrive()
    await pass(10)
    expect(loggedIn()).toEqual(['shared:a'])
  })

  test('911 from a toll-free line never leaves through the line’s ordinary logins', async () => {
    let logins = 0
    // Numbers the logins in the order of their requests: `startLines` takes "login 1", so "login
    // 2" proves that the emergency call asked for its own credentials.
    const getSipCredentials = async () => credsFor(`login ${++logins}`)
    const { client, start, startLines, placed } = playCalls({ ringIdentity: legacy, getSipCredentials })
    await startLines('a')
    void client.dial(start({ lineId: 'a', remoteNumber: '911', emergencyViaLocal: true }))
    await pass(10)
    expect(placed).toMatchObject([{ token: 'login 2' }])
  })

  test.each([
    { why: 'no credentials', creds: null, reason: "Couldn't get this line's calling credentials from Kivo" },
    { why: 'a refused login', creds: credsFor('x'), reason: "The phone service refused this desktop's sign-in" },
  ])('$why fails the dial at once', async ({ creds, reason }) => {
    const { client, start, network, clients } = playCalls({ getSipCredentials: async () => creds })
    network.up = false
    const dialled = client.dial(start({ lineId: 'a', remoteNumber: MAYA }))
    await pass(10)
    // With the network down, the refused login would stay pending without this event. The dial
    // must then end on it, not on its timeout.
    clients[0]?.events.error({ name: 'LOGIN_FAILED', code: 46001 })
    expect(await dialled).toEqual({ ok: false, reason })
  })

  // The three ways in which `reportEnd` treats a placed call: no error is a plain end, a known
  // error is the reason, and an emergency has failed either way and tells the person what to do.
  test.each([
    { to: MAYA, error: null, is: { status: 'ended' } },
    { to: MAYA, error: 'No microphone found', is: { status: 'failed', reason: 'No microphone found' } },
    { to: '911', error: null, is: { status: 'failed', reason: expect.stringContaining('Dial 911 from a phone.') } },
  ])('a call to $to that ends unconnected, with the error $error, is $is.status', async ({ to, error, is }) => {
    const { client, start, startLines, eventsOf, placed, active } = playCalls()
    await startLines('a')
    await client.dial(start({ lineId: 'a', remoteNumber: to }))
    // Has to come before the hangup: the error is stored on the leg, which is forgotten as soon as
    // the call ends.
    if (error) eventsOf('own:a').error({ message: error, callId: 'placed-0', fatal: true })
    placed[0]?.call.turn('hangup')
    await pass()
    expect(active()).toMatchObject(is)
    expect(client.identityLines()).toEqual([{ lineId: 'a', ready: true }])
  })
})

describe('ringing and answering', () => {
  test('Answer pressed before the invite takes that caller’s invite, not another that came first', async () => {
    const { start, startLines, invite, press } = playCalls()
    await startLines('a')
    start({ lineId: 'a', remoteNumber: MAYA, direction: 'inbound', status: 'ringing' })
    await press('answer')
    // Theo's invite is offered first. The main process gives it no call, so the leg stays unbound
    // and Maya's can still take the one that Answer is waiting for.
    const [theo, maya] = [await invite('own:a', THEO), await invite('own:a', MAYA)]
    expect(maya.answer).toHaveBeenCalledOnce()
    expect(theo.answer).not.toHaveBeenCalled()
  })

  test('a ring on a line without a client logs in on it, so that Answer connects, and leaves it afterwards', async () => {
    const { start, startLines, invite, press, loggedIn } = playCalls()
    await startLines('a')
    start({ lineId: 'new', remoteNumber: MAYA, direction: 'inbound', status: 'ringing' })
    await pass(10)
    expect(loggedIn()).toEqual(['own:a', 'shared:new'])
    const maya = await invite('shared:new', MAYA)
    await press('answer')
    expect(maya.answer).toHaveBeenCalledOnce()
    maya.turn('hangup')
    // The login is left in a timer after the call, not during the hangup itself.
    await pass(10)
    expect(loggedIn()).toEqual(['own:a'])
  })

  test('a ring that ends here is neither declined nor offered again, and the waiting caller follows', async () => {
    const { startLines, invite, change, active } = playCalls()
    await startLines('a', 'b')
    // Maya's leg is bound to the active call, while Theo's waits unbound until that one is over.
    const [maya] = [await invite('own:a', MAYA), await invite('own:b', THEO)]
    change({ status: 'ended' })
    await pass()
    expect(active()).toMatchObject({ status: 'ringing', remoteNumber: THEO, lineId: 'b' })
    // Maya's leg still exists, but it keeps the id of its ended call and so no longer counts as
    // waiting. With Theo gone too, nothing may ring.
    change({ status: 'ended' })
    await pass()
    expect(active()?.status).toBe('ended')
    expect(maya.hangup).not.toHaveBeenCalled()
  })

  test('a client who hangs up and calls again rings again, though both arrive at once', async () => {
    const played = playCalls({
      // The slow answer keeps the report of the first call's end unfinished while the second
      // invite arrives. Unless the two are queued, the second would be taken for the first call,
      // and "c2" would never appear.
      getState: () => new Promise((resolve) => setTimeout(() => resolve(played.active()), 5)),
    })
    await played.startLines('a')
    ;(await played.invite('own:a', MAYA)).turn('hangup')
    await played.invite('own:a', MAYA)
    await pass(20)
    expect(played.active()).toMatchObject({ id: 'c2', status: 'ringing' })
  })

  // On a line's own client a lost invite means that the ring is over. On the shared login the
  // provider may just have moved the call on, so the card keeps ringing.
  test.each([
    { token: 'own:a', overrides: {}, status: 'ended' },
    { token: 'shared:a', overrides: { ringIdentity: legacy }, status: 'ringing' },
  ])('an invite that $token loses leaves the call $status', async ({ token, overrides, status }) => {
    const { startLines, invite, active } = playCalls(overrides)
    await startLines('a')
    ;(await invite(token, MAYA)).turn('hangup')
    await pass()
    expect(active()?.status).toBe(status)
  })

  test('the shared login doesn’t ring for a line that rings phones only', async () => {
    const { startLines, invite, active } = playCalls({ ringIdentity: legacy, shouldRing: async () => false })
    await startLines('a')
    await invite('shared:a', MAYA)
    expect(active()).toBeNull()
  })

  // Without an invite the wait for a leg runs out, with one the wait for audio. The leg is then
  // hung up, as it could otherwise connect later with an open microphone and no card.
  test.each([
    { invited: false, ms: 6000 },
    { invited: true, ms: 15_000 },
  ])('an answer without audio fails after $ms ms and leaves no open line', async ({ invited, ms }) => {
    const { start, startLines, invite, press, active } = playCalls()
    await startLines('a')
    start({ lineId: 'a', remoteNumber: MAYA, direction: 'inbound', status: 'ringing' })
    const leg = invited ? await invite('own:a', MAYA) : null
    await press('answer')
    await pass(ms - 1)
    expect(active()?.status).toBe('connecting')
    await pass(1)
    expect([active()?.status, leg?.state]).toEqual(['failed', leg ? 'hangup' : undefined])
  })

  test('without a microphone Answer fails, and the caller goes on ringing on other devices', async () => {
    const { startLines, invite, press, active, microphone } = playCalls()
    await startLines('a')
    const leg = await invite('own:a', MAYA)
    microphone.pluggedIn = false
    await press('answer')
    expect(active()).toMatchObject({ status: 'failed', reason: 'This computer has no working microphone.' })
    // The leg was never engaged, so it is let go without a hangup.
    expect(leg.state).toBe('ringing')
  })
})

describe('during a call', () => {
  test.each(['the main process ends it', 'the call client is torn down'])('when %s, both sides end', async (how) => {
    const { client, change, leg, active } = await inACall()
    if (how === 'the main process ends it') change({ status: 'ended' })
    else client.destroy()
    await pass()
    expect([active()?.status, leg.state]).toEqual(['ended', 'hangup'])
  })

  test('a lost microphone is replaced as soon as there is another, and the person is warned once meanwhile', async () => {
    const { leg, change, warnings, microphone } = await inACall()
    leg.microphoneId = null
    microphone.pluggedIn = false
    // Each change of the duration is another chance to warn, so three of them show that the
    // warning isn't repeated.
    for (let second = 1; second <= 3; second += 1) {
      change({ duration: second })
      await pass(1000)
    }
    expect(warnings).toEqual([expect.stringContaining('can’t hear you')])
    microphone.pluggedIn = true
    navigator.mediaDevices.dispatchEvent(new Event('devicechange'))
    await pass()
    // "default" is what `followDevices` asks for when no chosen microphone is available.
    expect([leg.microphoneId, warnings.length]).toEqual(['default', 1])
  })

  test('presses meant for an earlier call do nothing, and keys are never logged', async () => {
    const { press, leg, active, traces } = await inACall()
    for (const button of ['end', 'hold', 'key 1'] as const) await press(button, 'earlier')
    // The error quotes the key, as a real one might, so a trace that included the error would give
    // it away.
    leg.sendDtmf.mockImplementation((key) => {
      throw new Error(key)
    })
    await press('key A')
    await press('key #')
    // "A" is refused before it gets to the leg, and the keys for the earlier call find no leg,
    // which leaves "#" alone.
    expect([active()?.status, leg.state, leg.sendDtmf.mock.calls]).toEqual(['active', 'active', [['#']]])
    expect(JSON.stringify(traces)).not.toContain('#')
  })

  test('the microphone is off while the card says "On hold", and a hold without an answer is taken back', async () => {
    const { press, leg, active, warnings } = await inACall()
    // Never settles, so only the 10 s limit can end the hold. The card then goes back to "active",
    // and the microphone is unmuted to match.
    leg.setHeld.mockReturnValue(new Promise(() => {}))
    await press('hold')
    expect([active()?.status, leg.muted]).toEqual(['held', true])
    await pass(10_000)
    expect([active()?.status, leg.muted, warnings.length]).toEqual(['active', false, 1])
  })

  test('the music stops after "Resume", though the service missed that at first, and "Hold" reached it late', async () => {
    const { press } = await inACall()
    const heard: string[] = []
    let arrive = () => {}
    // `lost--` is 1 at the first "off", which fails, and 0 at the retry 2 s later, which is heard.
    let lost = 1
    Object.assign(window.kivo.calls, {
      holdWithMusic: () => new Promise<void>((resolve) => (arrive = resolve)).then(() => heard.push('on')),
      unholdWithMusic: async () => {
        if (lost-- > 0) throw new Error('offline')
        heard.push('off')
      },
    })
    await press('hold')
    await press('hold')
    await pass(2000)
    expect(heard).toEqual(['off'])
    // The first press finally reaches the service and turns the music on. Its loop then sees that
    // "Resume" was the last wish and sends "off" once more.
    arrive()
    await pass()
    expect(heard).toEqual(['off', 'on', 'off'])
  })

  test.each([
    { token: 'own:a', overrides: {} },
    { token: 'shared:a', overrides: { ringIdentity: legacy } },
  ])('a fatal error replaces $token only once the call is over', async ({ token, overrides }) => {
    const { eventsOf, clients, leg } = await inACall(overrides, token)
    eventsOf(token).error({ code: 46002 })
    // Two minutes with a broken login must not close the client, since that would cut the call
    // off.
    await pass(120_000)
    expect(clients).toMatchObject([{ closed: false }])
    leg.turn('hangup')
    await pass(5001)
    expect(clients).toMatchObject([{ closed: true }, { token, closed: false }])
  })
})
