import type { Call, IClientOptions, INotification, ITelnyxErrorEvent, TelnyxRTC } from '@telnyx/webrtc'

import { ensureRemoteAudio } from '#renderer/calls/sound/remoteAudio.ts'
import ringbackUrl from '#renderer/calls/sound/ringback.wav'
import { kivoConfig } from '#renderer/data/practice/kivoConfig.ts'

import type { CallProvider, CallState, ProviderCall, ProviderInvite, ProviderLogin } from './callProvider.ts'

/** How long a client that is no longer needed tries to hang up its call. The provider then ends the call by itself. */
const HANG_UP_WITHIN_MS = 30_000

/** The SDK keeps one set of hints for the whole page, so a new client would take over another line's session. */
function clearSdkSessionHints(): void {
  for (const key of Object.keys(sessionStorage)) if (key.startsWith('telnyx-voice-sdk')) sessionStorage.removeItem(key)
}

async function createSdkClient(login: ProviderLogin): Promise<TelnyxRTC> {
  const { TelnyxRTC, TELNYX_ICE_SERVERS } = await import('@telnyx/webrtc')
  class OwnSessionClient extends TelnyxRTC {
    // Another client may have logged in, and left its hints, since this one was created.
    protected override _onSocketOpen() {
      if (!this.sessionid) clearSdkSessionHints()
      return super._onSocketOpen()
    }
  }

  const host = kivoConfig.rtcSocketUrl
  const providersOwnServers = Object.entries(TELNYX_ICE_SERVERS).flatMap(([name, server]) =>
    name.startsWith('TELNYX_') ? [server] : [],
  )
  const options: IClientOptions & { host: string } = {
    ...('token' in login ? { login_token: login.token } : { login: login.username, password: login.password }),
    host,
    // The default list includes a third party's server. A switch on this computer needs none.
    iceServers: host.startsWith('wss:') ? providersOwnServers : [],
    ringbackFile: ringbackUrl,
    // Reports would upload the SDK's debug log, which has phone numbers and keypad digits in it.
    enableCallReports: false,
    // Closing the window fires "beforeunload" but only hides it, and the call has to go on.
    hangupOnBeforeUnload: false,
  }
  clearSdkSessionHints()
  return new OwnSessionClient(options)
}

function inviteOf({ options }: Call): ProviderInvite {
  const to = options.destinationNumber || options.callerName || ''
  // For a withheld number the SDK fills in the number that was called.
  const from = options.remoteCallerNumber === to ? '' : (options.remoteCallerNumber ?? '')
  return { from, to, clientState: options.clientState, headers: options.customHeaders ?? [] }
}

type Task = () => Promise<unknown>

/** After a network break the SDK replaces its call object with an "inbound" one of the same id; `follow` takes it. */
function wrap(first: Call, invite: ProviderInvite | null, whenConnected: (task: Task) => void) {
  let sdk = first
  const call: ProviderCall = {
    id: sdk.id,
    invite,
    get state() {
      return sdk.state as CallState
    },
    get remoteStream() {
      return sdk.remoteStream ?? null
    },
    get microphoneId() {
      const track = sdk.options.localStream?.getAudioTracks()[0]
      return track?.readyState === 'live' ? (track.getSettings().deviceId ?? '') : null
    },
    get endCause() {
      return { cause: sdk.cause, cause_code: sdk.causeCode, sip_code: sdk.sipCode, sip_reason: sdk.sipReason }
    },
    answer(microphone) {
      // The SDK stops it when the call ends.
      sdk.options.localStream = microphone
      return sdk.answer({ video: false, remoteElement: ensureRemoteAudio() })
    },
    // The SDK's own method hangs up when the microphone can't be opened.
    async changeMicrophone(microphone) {
      const [track] = microphone.getAudioTracks()
      if (!track) return
      track.enabled = !sdk.isAudioMuted
      sdk.options.localStream?.getTracks().forEach((old) => old.stop())
      sdk.options.localStream = microphone
      // It fails when the call has just ended.
      await sdk.peer.instance
        .getSenders()[0]
        ?.replaceTrack(track)
        .catch(() => track.stop())
    },
    hangup() {
      // The SDK keeps sending audio until the provider confirms, for up to five seconds.
      sdk.muteAudio()
      whenConnected(async () => sdk.state === 'destroy' || sdk.hangup())
    },
    setMuted: (muted) => (muted ? sdk.muteAudio() : sdk.unmuteAudio()),
    setHeld: async (held) => (await (held ? sdk.hold() : sdk.unhold())) === true,
    sendDtmf: (key) => sdk.dtmf(key),
  }
  return { call, follow: (next: Call) => void (sdk = next) }
}

export const telnyxProvider: CallProvider = (login, events) => {
  const calls = new Map<string, ReturnType<typeof wrap>>()
  let client: TelnyxRTC | null = null
  let closed = false

  /** Hang-ups. Without a socket the SDK would drop them, and the other person would stay on a silent line. */
  const waiting = new Set<Task>()
  function whenConnected(task: Task) {
    if (client?.connected) task().catch(reportError)
    else waiting.add(task)
  }
  async function finishWaiting() {
    const tasks = [...waiting]
    waiting.clear()
    await Promise.all(tasks.map((task) => task().catch(reportError)))
  }

  function handleNotification({ type, call: sdk }: INotification) {
    if (type !== 'callUpdate' || !sdk) return
    // A call's first update comes before the SDK knows its direction.
    if (!calls.has(sdk.id) && sdk.state === 'ringing') calls.set(sdk.id, wrap(sdk, inviteOf(sdk), whenConnected))
    const known = calls.get(sdk.id)
    known?.follow(sdk)
    if (sdk.state === 'destroy') {
      calls.delete(sdk.id)
      // A "ringing" that crossed the hang-up would leave the ringback looping.
      if (!known?.call.invite) sdk.stopRingback()
    }
    if (known) events.callUpdate(known.call)
  }

  const listeners = Object.entries({
    'telnyx.ready': () => {
      void finishWaiting()
      events.ready()
    },
    'telnyx.error': ({ error, callId }: ITelnyxErrorEvent) =>
      events.error({ name: error?.name, code: error?.code, message: error?.message, fatal: error?.fatal, callId }),
    'telnyx.socket.close': () => events.socketClosed(),
    'telnyx.notification': handleNotification,
  })

  return {
    async connect() {
      const created = await createSdkClient(login)
      if (closed) return
      client = created
      for (const [name, listener] of listeners) client.on(name, listener)
      await client.connect()
    },
    placeCall({ to, from, microphone }) {
      if (!client) throw new Error('The phone service is not connected')
      const sdk = client.newCall({
        destinationNumber: to,
        callerNumber: from,
        audio: microphone,
        video: false,
        remoteElement: ensureRemoteAudio(),
      })
      const placed = wrap(sdk, null, whenConnected)
      calls.set(sdk.id, placed)
      return placed.call
    },
    isRegistered: async () => (await client?.getIsRegistered()) === true,
    close() {
      closed = true
      for (const [name, listener] of listeners) client?.off(name, listener)
      const disconnect = () => void client?.disconnect().catch(reportError)
      if (waiting.size === 0) return disconnect()
      client?.on('telnyx.ready', () => void finishWaiting().then(disconnect))
      setTimeout(disconnect, HANG_UP_WITHIN_MS)
    },
  }
}
