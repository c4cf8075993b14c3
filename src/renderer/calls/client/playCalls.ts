// For tests: a call client between a played provider and a played main process, on a fake clock.
import { onTestFinished, vi } from 'vitest'

import { playKivo } from '#renderer/data/testBridge.ts'
import { isRunning, type ActiveCall, type RingIdentityResult, type SipCredentials } from '#shared/calls/calls.ts'
import type { KivoBridge } from '#shared/ipcChannels/index.ts'

import { createCallClient } from './callClient.ts'
import type { CallProvider, CallState, ClientEvents, ProviderCall, ProviderInvite } from './callProvider.ts'
import { listenToCard } from './listenToCard.ts'

/**
 * Also lets pending promise callbacks run, so `pass()` settles asynchronous work without moving
 * the clock.
 */
export const pass = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

export const credsFor = (token: string, more: Partial<SipCredentials> = {}): SipCredentials => ({
  sipUsername: token,
  token,
  telnyxNumber: '+15035550110',
  authType: 'token',
  ...more,
})

export const identityOf = (lineId: string): RingIdentityResult => ({ status: 'ok', creds: credsFor(`own:${lineId}`) })

/**
 * With an invite the call starts out ringing, without one as new. Creating it reports nothing; the
 * client hears of it only through `turn`.
 */
function playedCall(id: string, events: ClientEvents, invite: ProviderInvite | null) {
  const call = {
    id,
    invite,
    state: (invite ? 'ringing' : 'new') as CallState,
    remoteStream: null,
    endCause: {},
    muted: false,
    microphoneId: 'default' as string | null,
    // A test can set `microphoneId` to null to play a lost microphone; this puts it back,
    // whichever stream is passed in.
    changeMicrophone: async () => void (call.microphoneId = 'default'),
    answer: vi.fn<ProviderCall['answer']>(async () => {}),
    hangup: vi.fn<ProviderCall['hangup']>(() => call.turn('hangup')),
    setMuted: (muted: boolean) => void (call.muted = muted),
    setHeld: vi.fn<ProviderCall['setHeld']>(async () => true),
    sendDtmf: vi.fn<ProviderCall['sendDtmf']>(),
    // The state is set before the event, because the event carries this same object and listeners
    // read the state from it.
    turn(state: CallState) {
      call.state = state
      events.callUpdate(call)
    },
  }
  return call
}

/**
 * Keeps a record of each client opened and each call placed, in order, and closed clients stay in
 * the list with their flag set.
 */
function playProvider() {
  const clients: { token: string; events: ClientEvents; closed: boolean; dead: boolean }[] = []
  const placed: { token: string; to: string; call: ReturnType<typeof playedCall> }[] = []
  /** Clients become ready by themselves unless this says no. */
  const network = { up: true }

  const provider: CallProvider = (login, events) => {
    const client = { token: 'token' in login ? login.token : login.username, events, closed: false, dead: false }
    clients.push(client)
    return {
      // Ready comes from a timer, so the clock has to advance first. Both conditions are read when
      // it fires: a client closed in the meantime, or a network that is down by then, gives no
      // event.
      connect: async () => void setTimeout(() => network.up && !client.closed && events.ready()),
      // A dead client leaves the question open for good, so the connection's check has to run into
      // its own timeout.
      isRegistered: () => new Promise((resolve) => client.dead || resolve(true)),
      close: () => void (client.closed = true),
      placeCall({ to }) {
        const call = playedCall(`placed-${placed.length}`, events, null)
        placed.push({ token: client.token, to, call })
        return call
      },
    }
  }

  function eventsOf(token: string): ClientEvents {
    // A replaced client may have had the same token, so closed ones are passed over.
    const client = clients.find((one) => one.token === token && !one.closed)
    if (!client) throw new Error(`No client is logged in as ${token}`)
    return client.events
  }

  async function invite(token: string, from: string) {
    // The id is derived from the number, so two invites from one number share an id even when they
    // reach different clients.
    const call = playedCall(`from-${from}`, eventsOf(token), { from, to: '', clientState: '', headers: [] })
    call.turn('ringing')
    await pass()
    return call
  }

  const loggedIn = () => clients.filter(({ closed }) => !closed).map(({ token }) => token)
  return { provider, clients, placed, network, eventsOf, invite, loggedIn }
}

/** Lines log in as "own:<line>" by identity, and as "shared:<line>" on the main client. */
export function playCalls(overrides: Partial<KivoBridge['callManager']> = {}) {
  // Comes before the client is created, so that the timers it sets run on the fake clock.
  vi.useFakeTimers()
  let active: ActiveCall | null = null
  let started = 0
  const traces: unknown[][] = []
  const warnings: string[] = []

  // Touches only the running call with this id; a late update for an ended or replaced call is
  // dropped without a push. Each change makes a new object, so states pushed earlier keep their
  // values.
  function change(changes: Partial<ActiveCall> & { reason?: string | undefined }, callId = active?.id) {
    if (!isRunning(active) || active.id !== callId) return
    active = { ...active, ...changes }
    kivo.push('callManager', 'onStateChange', {}, active)
  }

  // Replaces whatever call was there. `given` is spread last and so overrides the defaults, and
  // the empty change serves to push the new call to the listeners.
  function start(given: Pick<ActiveCall, 'lineId' | 'remoteNumber'> & Partial<ActiveCall>): ActiveCall {
    const times = { startedAt: 0, answeredAt: null, endedAt: null, duration: 0 }
    const fresh = { id: `c${++started}`, direction: 'outbound', status: 'dialing', lineNumber: '' } as const
    active = { ...fresh, ...times, muted: false, held: false, ...given }
    change({})
    return active
  }

  const kivo = playKivo({
    calls: { holdWithMusic: () => new Promise<never>(() => {}) },
    callManager: {
      getState: async () => active,
      async handleIncoming(lineId, remoteNumber) {
        if (!isRunning(active)) return start({ lineId, remoteNumber, direction: 'inbound', status: 'ringing' })
        // A repeated ring from the same caller gets the existing call back, so one call arriving
        // through two clients isn't counted twice.
        if (active.direction === 'inbound' && active.remoteNumber === remoteNumber) return active
        throw new Error('A call is already active')
      },
      // `held` follows the status, so moving to any other status also ends the hold.
      updateStatus: async (status, reason, callId) => change({ status, reason, held: status === 'held' }, callId),
      end: async (callId) => change({ status: 'ended' }, callId),
      async toggleHold(callId) {
        // Both values are worked out from the state before the change, and the answer is read
        // after it: an active call becomes held and gives true, the next press gives false.
        change({ held: !active?.held, status: active?.held ? 'active' : 'held' }, callId)
        return active?.held === true
      },
      ringIdentity: async (lineId) => identityOf(lineId),
      getSipCredentials: async (lineId) => credsFor(`shared:${lineId}`),
      setIdentityLines: async () => {},
      shouldRing: async () => true,
      isRingMode: async () => true,
      logWebrtcEvent: (...logged) => void traces.push(logged),
      ...overrides,
    },
  })

  const microphone = { pluggedIn: true }
  // Looks at `pluggedIn` on each request, so a test can unplug the microphone halfway through a
  // call.
  const getUserMedia = async () => (microphone.pluggedIn ? { getTracks: () => [] } : Promise.reject(new Error()))
  // A real `EventTarget`, because the card listener adds and removes its `devicechange` handler
  // here.
  vi.stubGlobal('navigator', { mediaDevices: Object.assign(new EventTarget(), { getUserMedia }) })

  const played = playProvider()
  const client = createCallClient(played.provider)
  const stop = listenToCard(client, (text) => warnings.push(text))
  // `stop` has to run first: it removes a listener from the stubbed `navigator.mediaDevices`,
  // which is gone once the globals are restored.
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  return {
    ...played,
    client,
    traces,
    warnings,
    microphone,
    start,
    change,
    // A function, because `active` is reassigned with each change and a plain property would stay
    // null.
    active: () => active,
    startLines: async (...lineIds: string[]) => {
      await client.startForLines(lineIds)
      await pass(1)
    },
    /** What the card does for a press, for the call that it shows unless another is named. */
    press: async (button: 'answer' | 'hold' | 'end' | `key ${string}`, callId = active?.id) => {
      // The card listener reports the outcome of an answer only while the call is connecting, so
      // that status has to be set before the action is pushed.
      if (button === 'answer') change({ status: 'connecting' }, callId)
      if (button === 'end') kivo.push('callManager', 'onHangupWebrtc', callId)
      else if (button.startsWith('key')) kivo.push('callManager', 'onDtmf', button.slice(4), callId)
      else kivo.push('callManager', 'onNotificationAction', {}, button, callId)
      await pass()
    },
  }
}
