import { createLatest } from '#ui/createLatest.ts'

import {
  CLIENT_RECONNECT_GRACE_MS,
  CLIENT_REPLACE_DELAY_MS,
  DIAL_CONNECT_TIMEOUT_MS,
  type Connection,
  type OpenConnection,
} from './connection.ts'
import { DIAL_FAILURES } from './providerErrors.ts'
import { createTimer, type Watch } from './timing.ts'

/** Marks the login of an emergency call, which leaves through another number than the line's ordinary login. */
const EMERGENCY_CLIENT_KEY = '#emergency'

interface MainClientDeps {
  open: OpenConnection
  watch: Watch
  /** A call is ringing, running or being dialled. */
  isBusy: () => boolean
  hasCall: (client: Connection | null) => boolean
}

/**
 * The one client that logs in on any line: for a dial on a line without a ready ring client, and between calls on the
 * ring line, which is the line that rings through its shared login.
 */
export function createMainClient({ open, watch, isBusy, hasCall }: MainClientDeps) {
  let client: Connection | null = null
  let registeredLineId: string | null = null
  let ringLine: string | null = null
  // The newest login wins, so a dial never waits for, or leaves through, another line's.
  const startLogin = createLatest()
  const reconnect = createTimer(() => void restoreRingLine({ replace: true }))

  function retireClient() {
    const old = client
    client = null
    registeredLineId = null
    reconnect.cancel()
    old?.retire()
  }

  /** False when there were no credentials. Changes nothing once the login is no longer wanted. */
  async function connectClient(lineId: string, key: string, isWanted: () => boolean): Promise<boolean> {
    const creds = await window.kivo.callManager.getSipCredentials(lineId).catch(() => null)
    if (!creds || !isWanted()) return creds !== null
    retireClient()
    registeredLineId = key
    client = open(lineId, creds, { kind: 'client', onReady: reconnect.cancel, onLost: reconnect.start })
    return true
  }

  /** Puts the client where it belongs between calls. `replace` also gives up on one that isn't ready. */
  async function restoreRingLine({ replace = false } = {}): Promise<void> {
    const lineId = ringLine
    const isInPlace = () => registeredLineId === lineId && (!client || client.ready || !replace)
    if (isInPlace()) return
    if (isBusy()) return reconnect.start(CLIENT_REPLACE_DELAY_MS)
    const isLatest = startLogin()
    if (!lineId) return retireClient()

    if (!(await window.kivo.callManager.isRingMode(lineId).catch(() => true))) return
    const isDue = () => isLatest() && ringLine === lineId && !isInPlace()
    const hadCredentials = await connectClient(lineId, lineId, () => isDue() && !isBusy())
    if (!hadCredentials && isDue()) reconnect.start(CLIENT_RECONNECT_GRACE_MS)
    else if (isBusy() && isDue()) reconnect.start(CLIENT_REPLACE_DELAY_MS)
  }

  /** A client that is ready on exactly this line, or the reason why there is none. */
  async function ensureClientFor(lineId: string, emergency: boolean, isWanted: () => boolean) {
    const key = emergency ? lineId + EMERGENCY_CLIENT_KEY : lineId
    const isLatest = startLogin()
    const stillWanted = () => isLatest() && isWanted()
    const own = () => (registeredLineId === key ? client : null)
    const isDecided = () => !stillWanted() || !own() || own()?.ready || own()?.failure

    await own()?.check()
    await watch.until(isDecided, DIAL_CONNECT_TIMEOUT_MS / 2)
    if (stillWanted() && !own()?.ready) {
      if (!(await connectClient(lineId, key, stillWanted))) return DIAL_FAILURES.noCredentials
      await watch.until(isDecided, DIAL_CONNECT_TIMEOUT_MS)
    }
    const found = own()
    if (!found) return DIAL_FAILURES.notConnected
    return found.ready ? found : (found.failure ?? DIAL_FAILURES.timedOut)
  }

  return {
    ensureClientFor,
    restoreRingLine,
    setRingLine(lineId: string | null) {
      // What no longer rings here stops at once, also while the person is talking on another line.
      const isDropped = ringLine !== null && registeredLineId === ringLine && lineId === null
      ringLine = lineId
      if (isDropped && !hasCall(client)) retireClient()
      void restoreRingLine()
    },
    /** The line gets a ring client, and one call must not ring twice. */
    leaveLine(lineId: string) {
      if (ringLine === lineId) ringLine = null
      if (registeredLineId === lineId && !isBusy()) retireClient()
    },
    checkLogin: () => void (isBusy() || client?.check()),
    readyLineId: () => (client?.ready ? registeredLineId : null),
    destroy() {
      startLogin()
      ringLine = null
      retireClient()
    },
  }
}

export type MainClient = ReturnType<typeof createMainClient>
