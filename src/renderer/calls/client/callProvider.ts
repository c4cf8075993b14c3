// What the call client needs of the telephony provider's SDK. `telnyxProvider` is the real one.

export type CallState =
  | 'new'
  | 'requesting'
  | 'trying'
  | 'early'
  | 'ringing'
  | 'answering'
  | 'recovering'
  | 'active'
  | 'held'
  | 'hangup'
  | 'destroy'
  | 'purge'

const ENDED_CALL_STATES: readonly CallState[] = ['hangup', 'destroy', 'purge']

export const hasEnded = ({ state }: ProviderCall): boolean => ENDED_CALL_STATES.includes(state)

export interface ProviderInvite {
  /** Empty when the caller withholds the number. */
  from: string
  to: string
  clientState: unknown
  headers: readonly { name: unknown; value: unknown }[]
}

/** The same object for the whole call, also across a reconnection. */
export interface ProviderCall {
  readonly id: string
  readonly state: CallState
  /** Null for a call that was placed here. */
  readonly invite: ProviderInvite | null
  readonly remoteStream: MediaStream | null
  /** Why the call ended, under the field names of the diagnostics. */
  readonly endCause: Record<string, unknown>
  /** Null once the microphone was unplugged or forbidden: the other person then hears nothing. */
  readonly microphoneId: string | null
  /** Takes over the microphone, and turns it off when the call ends. */
  answer: (microphone: MediaStream) => Promise<void>
  /** Takes over the microphone like `answer`. A muted call stays muted. */
  changeMicrophone: (microphone: MediaStream) => Promise<void>
  /** Also rejects a ringing call. Never throws. */
  hangup: () => void
  setMuted: (muted: boolean) => void
  /** Resolves whether the provider did it. */
  setHeld: (held: boolean) => Promise<boolean>
  sendDtmf: (key: string) => void
}

export interface ProviderError {
  name?: string | undefined
  code?: number | undefined
  message?: string | undefined
  fatal?: boolean | undefined
  /** Set when the error concerns one call rather than the client. */
  callId?: string | undefined
}

export interface ClientEvents {
  /** Logged in and registered. */
  ready: () => void
  error: (error: ProviderError) => void
  /** The SDK goes on trying to reconnect by itself. */
  socketClosed: () => void
  callUpdate: (call: ProviderCall) => void
}

export type ProviderLogin = { token: string } | { username: string; password: string }

export interface OutgoingCall {
  to: string
  from: string
  microphone: MediaTrackConstraints
}

export interface ProviderClient {
  /** Resolves once the attempt has started; `ready` follows as an event. */
  connect: () => Promise<void>
  placeCall: (outgoing: OutgoingCall) => ProviderCall
  /** Asks the provider. Over a dead connection it never resolves. */
  isRegistered: () => Promise<boolean>
  /** Hangs up the client's calls. No event follows, and it never throws. */
  close: () => void
}

export type CallProvider = (login: ProviderLogin, events: ClientEvents) => ProviderClient
