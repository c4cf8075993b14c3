/*
 * Connects the signal client to the app: it supplies the token, the real WebSocket, the message
 * handler and the sync, and binds start, renew and stop for code that reaches them late-bound.
 * Each connection attempt fetches a token first and then opens a socket with it. When the socket
 * opens, the client syncs the lines and then tells the registered listeners, among them the
 * screens and the signal work.
 */
import WebSocket from 'ws'

import { answersAgain } from '#main/core/api/apiClient.ts'
import { legalHold } from '#main/core/api/legalHold.ts'
import { SecureAgent } from '#main/core/api/secureAgent.ts'
import { createListeners } from '#main/core/async/listeners.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { getActiveSession, renewSignal, startSignal, stopSignal } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { noteRegistration } from '#main/core/wiring.ts'
import { lineSyncService } from '#main/lines/feed/lineSyncService.ts'
import { recordOf, textOrNull } from '#shared/values/read.ts'

import { notifyAfter, notifyRenderer } from './screenEvents.ts'
import { createSignalClient, type SignalSocket } from './signalClientCore.ts'
import { handleMessage } from './signalMessages.ts'
import { catchUpOnSignals } from './signalRegistry.ts'

/** A request that began during an outage would hold up the reconnect for longer than a new one takes. */
const TOKEN_SILENCE_MS = 10_000

const opened = createListeners()

/** Runs whenever the socket opens: chats catch up, and queued texts are sent. */
export function onSignalOpened(name: string, listener: () => void): void {
  noteRegistration(`signal opened: ${name}`)
  opened.add(listener)
}

/** A single-use token for the socket. Null without a session, or when the service gives none. */
async function fetchRealtimeToken(): Promise<string | null> {
  // The client awaits this without a catch and would stay in its connecting state after a
  // rejection, so every failure becomes null. Null makes it poll and try again later.
  try {
    const session = await getActiveSession.run()
    if (!session?.token) return null
    // The token is asked for on behalf of this device, so a session without a practice, or a
    // practice without a device id, gets none.
    const deviceId = session.practiceId ? deviceIdentity.ownDeviceIdFor(session.practiceId) : null
    if (!deviceId) {
      logger.warn('realtime_token_no_device_id')
      return null
    }
    const { status, data } = await signedInRequest('/realtime/token', {
      method: 'POST',
      body: { device_id: deviceId },
      silenceMs: TOKEN_SILENCE_MS,
    })
    const { realtime_token, token } = recordOf(data)
    // Only a status from 1 to 399 counts, so a body that comes with an error is never taken for a
    // token. realtime_token goes before token when both are there.
    const given = status > 0 && status < 400 ? (textOrNull(realtime_token) ?? textOrNull(token)) : null
    if (!given) logger.warn('signal_realtime_token_failed', { status })
    return given
  } catch (error) {
    logger.warn('signal_realtime_token_error', { error: String(error) })
    return null
  }
}

function openSocket(url: string): SignalSocket {
  // The agent is for TLS only; a ws: address, which the environment variable may give, connects
  // without it.
  const socket = new WebSocket(url, url.startsWith('wss:') ? { agent: new SecureAgent({}) } : {})
  return {
    isOpen: () => socket.readyState === WebSocket.OPEN,
    onOpen: (listener) => void socket.on('open', listener),
    // The client expects text, while ws hands over a Buffer.
    onMessage: (listener) => void socket.on('message', (data: Buffer) => listener(data.toString('utf8'))),
    onClose: (listener) => void socket.on('close', (code, reason) => listener(code, reason.toString('utf8'))),
    onError: (listener) => void socket.on('error', listener),
    send: (text) => socket.send(text),
    close: (code, reason) => socket.close(code, reason),
  }
}

/**
 * There is one client for the whole process, so the bindings below all act on the same socket and
 * timers.
 */
export const signalClient = createSignalClient({
  url: process.env.KIVO_SIGNAL_URL ?? kivoConfig.signalUrl,
  fetchToken: fetchRealtimeToken,
  openSocket,
  handleMessage,
  // The screens read again as soon as the socket opens, when what came without it is still being fetched.
  syncAll: () => void notifyAfter(lineSyncService.syncAll(), { type: 'calls', lineId: null }),
  opened: opened.tell,
  legalHold,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})

// Sent at every opening, reconnects included, since the screens may have missed events while the
// socket was down.
onSignalOpened('screens', () => notifyRenderer({ type: 'opened' }))
onSignalOpened('signal work', catchUpOnSignals)
startSignal.bind(signalClient.start)
renewSignal.bind(signalClient.renew)
stopSignal.bind(signalClient.stop)
// Stopping also cancels the timers for reconnecting and polling, so nothing connects again during
// the quit.
onQuit(signalClient.stop)
// An answer from the service ends a running pause. Without one, this only checks the open socket.
answersAgain.add(signalClient.reconnectNow)
