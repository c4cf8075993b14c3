// The one call of this computer. The main process owns its record; the main window's page carries its audio.
//
// Every message about a call names it by `ActiveCall.id`, in both directions. Either side drops a message that names
// another call, so nothing meant for a call that has ended can reach the next one.
import type { EmergencyCode } from '#shared/clients/phone.ts'

export const CALL_STATUSES = [
  'idle',
  'requesting_credential',
  'dialing',
  'ringing',
  'connecting',
  'active',
  'held',
  'ending',
  'ended',
  'failed',
] as const

/** The page may dial only in "dialing". "connecting" lasts from the press of Answer until there is audio. */
export type CallStatus = (typeof CALL_STATUSES)[number]

export interface ActiveCall {
  id: string
  lineId: string
  direction: 'inbound' | 'outbound'
  status: CallStatus
  /** E.164, an emergency code, or `UNKNOWN_NUMBER`. */
  remoteNumber: string
  /** Empty until it is known. */
  lineNumber: string
  startedAt: number
  answeredAt: number | null
  endedAt: number | null
  muted: boolean
  held: boolean
  /** Whole seconds since the call was answered. */
  duration: number
  /** Outbound only. */
  emergency?: EmergencyCode | null
  /** An emergency call from a toll-free line, which has to leave through a local number. */
  emergencyViaLocal?: true
  /** Inbound only. */
  serverCallId?: string | null
  /** The AI receptionist passed this call on; it is filed under the receptionist's call. */
  aiCall?: true
}

/** Stands in for the number of a caller who withholds it. */
export const UNKNOWN_NUMBER = 'Unknown'

/** The error message with which a second call is refused. */
export const CALL_ALREADY_ACTIVE = 'A call is already active'

export const isFinished = (status: CallStatus): boolean => status === 'ended' || status === 'failed'

export const isRunning = (call: ActiveCall | null): call is ActiveCall => call !== null && !isFinished(call.status)

/** An outbound call is "ringing" too, at the far end. */
export const isRingingHere = (call: ActiveCall | null): call is ActiveCall =>
  call?.direction === 'inbound' && call.status === 'ringing'

/** What a call client logs in with: the line's shared login, or this computer's own identity on the line. */
export interface SipCredentials {
  credentialId?: string
  sipUsername: string
  sipPassword?: string
  token?: string
  telnyxNumber: string
  /** "credential" together with a password means user name and password; everything else means the token. */
  authType: string
  identity?: true
  expiresAt?: number
}

export type RingIdentityResult =
  | { status: 'ok'; creds: SipCredentials }
  /** `transient`: the service gave no answer. `retry`: it refused for a reason that may pass. */
  | { status: 'unavailable'; transient: boolean; retry: boolean }
  | { status: 'not_linked' }
  /** The service is too old to hand out identities. */
  | { status: 'legacy' }

/** Devices are stored by name, because their ids change at every start. Null is the computer's default. */
export interface AudioPreferences {
  inputDeviceId: string | null
  outputDeviceId: string | null
}
