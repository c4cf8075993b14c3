import type { SipCredentials } from '#shared/calls/calls.ts'

import type { CallProvider, OutgoingCall, ProviderCall, ProviderLogin } from './callProvider.ts'
import { clientErrorNeedsNewClient, DIAL_FAILURES, isLoginRefusal, sdkReason } from './providerErrors.ts'
import type { Watch } from './timing.ts'
import { trace } from './trace.ts'

/** How long the SDK's own reconnection gets before its client is replaced. */
export const CLIENT_RECONNECT_GRACE_MS = 60_000
export const CLIENT_REPLACE_DELAY_MS = 5000
export const DIAL_CONNECT_TIMEOUT_MS = 10_000
const CHECK_TIMEOUT_MS = 2000

/** One SDK client, logged in on one line. */
export interface Connection {
  /** Names the client in the diagnostics. */
  readonly number: number
  readonly lineId: string
  /** Logged in as this computer's own identity, not with the line's shared login. */
  readonly viaIdentity: boolean
  /** The person is no longer on its line, and it stays only until its calls have ended. */
  dropped: boolean
  ready: boolean
  /** Why it needs replacing; null while it is connecting or ready. */
  failure: string | null
  /** The provider doesn't accept its login, so the same one won't do for the next client either. */
  loginRefused: boolean
  placeCall: (outgoing: OutgoingCall) => ProviderCall
  /**
   * Has the client replaced unless the provider answers. After a sleep or a change of network the SDK takes a dead
   * connection for a live one for half a minute.
   */
  check: () => Promise<void>
  retire: () => void
}

export interface ConnectionOwner {
  /** Begins the names of the client's diagnostic events. */
  kind: 'client' | 'ring_client'
  onReady: () => void
  /** The client should be replaced after this time, unless it has become ready again. */
  onLost: (replaceAfterMs: number) => void
}

export interface CallListener {
  handleCallStateChange: (call: ProviderCall, connection: Connection) => void
  onCallError: (providerCallId: string, reason: string) => void
  onRetired: (connection: Connection) => void
}

const loginOf = ({ authType, sipUsername, sipPassword, token }: SipCredentials): ProviderLogin =>
  authType === 'credential' && sipPassword ? { username: sipUsername, password: sipPassword } : { token: token ?? '' }

export function createConnector(provider: CallProvider, calls: CallListener, watch: Watch) {
  let created = 0

  return function open(lineId: string, creds: SipCredentials, { kind, onReady, onLost }: ConnectionOwner): Connection {
    const number = ++created
    let retired = false

    function lose(failure: string | null, replaceAfterMs: number) {
      if (retired) return
      connection.ready = false
      connection.failure ??= failure
      onLost(replaceAfterMs)
      watch.changed()
    }

    const client = provider(loginOf(creds), {
      ready() {
        trace(`${kind}_ready`, { client: number })
        connection.ready = true
        connection.failure = null
        onReady()
        watch.changed()
      },
      error(error) {
        const { name, code, callId } = error
        trace(`${kind}_error`, { client: number, name: name || 'unknown', code, call_id: callId })
        if (callId) calls.onCallError(callId, sdkReason(error))
        if (isLoginRefusal(error)) connection.loginRefused = true
        if (clientErrorNeedsNewClient(error)) lose(sdkReason(error), CLIENT_REPLACE_DELAY_MS)
      },
      socketClosed() {
        trace(`${kind}_socket_closed`, { client: number })
        lose(null, CLIENT_RECONNECT_GRACE_MS)
      },
      callUpdate: (call) => calls.handleCallStateChange(call, connection),
    })

    async function askProvider() {
      let answered = false
      const settle = (registered: boolean) => {
        answered = registered
        watch.changed()
      }
      client.isRegistered().then(settle, () => settle(false))
      await watch.until(() => answered || !connection.ready, CHECK_TIMEOUT_MS)
      if (answered || !connection.ready) return
      trace(`${kind}_error`, { client: number, name: 'no answer' })
      lose(DIAL_FAILURES.timedOut, 0)
    }

    /** The SDK answers only the newest of several questions. */
    let checking: Promise<void> | null = null

    const connection: Connection = {
      number,
      lineId,
      viaIdentity: kind === 'ring_client' || creds.identity === true,
      dropped: false,
      ready: false,
      failure: null,
      loginRefused: false,
      placeCall: client.placeCall,
      check: async () => {
        if (!connection.ready) return
        await (checking ??= askProvider().finally(() => (checking = null)))
      },
      retire() {
        retired = true
        connection.ready = false
        calls.onRetired(connection)
        client.close()
        watch.changed()
      },
    }

    trace(`${kind}_created`, { client: number })
    // A login that is never answered raises no event at all.
    onLost(CLIENT_RECONNECT_GRACE_MS)
    client.connect().catch((error: unknown) => lose(sdkReason(error), CLIENT_REPLACE_DELAY_MS))
    return connection
  }
}

export type OpenConnection = ReturnType<typeof createConnector>
