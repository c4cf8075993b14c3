import type { LogEvent } from '#main/core/logEvent.ts'

const HEARTBEAT_INTERVAL_MS = 30_000
const DEAD_AFTER_MS = 75_000
const CONNECT_TIMEOUT_MS = 15_000
const RECONNECT_BASE_MS = 2000
const RECONNECT_MAX_MS = 60_000
const FALLBACK_POLL_MS = 60_000

/** The part of a WebSocket that the client uses. */
export interface SignalSocket {
  readonly isOpen: () => boolean
  readonly onOpen: (listener: () => void) => void
  readonly onMessage: (listener: (text: string) => void) => void
  readonly onClose: (listener: (code: number, reason: string) => void) => void
  readonly onError: (listener: () => void) => void
  send: (text: string) => void
  close: (code?: number, reason?: string) => void
}

export interface SignalClientDeps {
  url: string
  /** Null when no one is signed in or the service gives none. Never rejects. */
  fetchToken: () => Promise<string | null>
  openSocket: (url: string) => SignalSocket
  handleMessage: (text: string) => void
  syncAll: () => void
  /** Called when a socket opens: what waited for the service can go out. */
  opened: () => void
  legalHold: { isHeld: () => boolean; onRelease: (listener: () => void) => () => void }
  now: () => number
  info: LogEvent
  warn: LogEvent
}

/** Keeps one socket to the service open; while it is down, the lines are polled once a minute. */
export function createSignalClient({ url, legalHold, now, info, warn, ...deps }: SignalClientDeps) {
  /** Incremented by every stop: a token still being fetched may belong to a practice that was left. */
  let run = 0
  let stopped = true
  let socket: SignalSocket | null = null
  let connecting = false
  let waitingForTerms = false
  let attempts = 0
  let lastMessageAt = 0
  let heartbeat: NodeJS.Timeout | undefined
  let connectTimer: NodeJS.Timeout | undefined
  let reconnectTimer: NodeJS.Timeout | undefined
  let fallback: NodeJS.Timeout | undefined

  function stopFallback(): void {
    clearInterval(fallback)
    fallback = undefined
  }

  /** Failed reconnect attempts don't postpone the next poll. */
  function startFallback(): void {
    fallback ??= setInterval(() => {
      if (!legalHold.isHeld()) deps.syncAll()
    }, FALLBACK_POLL_MS)
  }

  function scheduleReconnect(): void {
    if (stopped || reconnectTimer) return
    const delay = Math.min(RECONNECT_BASE_MS * 2 ** attempts, RECONNECT_MAX_MS)
    attempts += 1
    info('signal_reconnect_scheduled', { delay, attempt: attempts })
    reconnectTimer = setTimeout(() => {
      reconnectTimer = undefined
      void connect()
    }, delay)
  }

  function cancelReconnect(): void {
    clearTimeout(reconnectTimer)
    reconnectTimer = undefined
  }

  /** Late events of a discarded socket are ignored: every listener checks that it is still the current one. */
  function discard(): SignalSocket | null {
    const old = socket
    socket = null
    clearTimeout(connectTimer)
    clearInterval(heartbeat)
    return old
  }

  function lost(): void {
    if (stopped) return
    startFallback()
    scheduleReconnect()
  }

  function dropSocket(): void {
    const old = discard()
    try {
      old?.close()
    } catch {
      // It is gone either way.
    }
    lost()
  }

  function beat(): void {
    if (!socket?.isOpen()) return
    const silent = now() - lastMessageAt
    if (silent > DEAD_AFTER_MS) {
      warn('signal_dead_socket', { silent_ms: silent })
      dropSocket()
    } else socket.send(JSON.stringify({ type: 'ping', t: now() }))
  }

  async function connect(): Promise<void> {
    if (stopped || connecting || socket) return
    if (legalHold.isHeld()) {
      if (!waitingForTerms) info('signal_waiting_for_terms')
      waitingForTerms = true
      return startFallback()
    }
    connecting = true
    const mine = run
    const token = await deps.fetchToken()
    if (mine !== run) return
    connecting = false
    if (!token) {
      info('signal_waiting_for_auth')
      return lost()
    }
    info('signal_connecting', { url })
    try {
      listenTo(deps.openSocket(`${url}?token=${encodeURIComponent(token)}`))
    } catch (error) {
      // The error may contain the whole URL, with its token.
      warn('signal_connect_error', { error: String(error).replaceAll(/\?\S*/g, '') })
      lost()
    }
  }

  function listenTo(opening: SignalSocket): void {
    socket = opening
    const isCurrent = () => socket === opening
    connectTimer = setTimeout(() => {
      if (!isCurrent() || opening.isOpen()) return
      warn('signal_connect_timeout')
      dropSocket()
    }, CONNECT_TIMEOUT_MS)
    opening.onOpen(() => {
      if (!isCurrent()) return
      clearTimeout(connectTimer)
      info('signal_connected', { reconnect: attempts > 0 })
      lastMessageAt = now()
      // Also at the first opening: something may have come since the lines were read at the start.
      deps.syncAll()
      deps.opened()
      attempts = 0
      stopFallback()
      clearInterval(heartbeat)
      heartbeat = setInterval(beat, HEARTBEAT_INTERVAL_MS)
    })
    opening.onMessage((text) => {
      if (!isCurrent()) return
      lastMessageAt = now()
      deps.handleMessage(text)
    })
    opening.onClose((code, reason) => {
      if (!isCurrent()) return
      info('signal_disconnected', { code, reason })
      discard()
      lost()
    })
    // Closing a socket that never opened ends in an error, too: this listener stays for good.
    opening.onError(() => {
      if (!isCurrent() || opening.isOpen()) return
      warn('signal_handshake_failed')
      dropSocket()
    })
  }

  legalHold.onRelease(() => {
    if (!waitingForTerms) return
    waitingForTerms = false
    if (stopped) return
    cancelReconnect()
    attempts = 0
    void connect()
  })

  /** The service can be reached again, or the computer has woken: a dead socket is replaced without a pause. */
  function reconnectNow(): void {
    beat()
    if (!reconnectTimer) return
    cancelReconnect()
    // Should this attempt fail too, the next one follows soon.
    attempts = 1
    void connect()
  }

  return {
    start: (): void => {
      if (socket || connecting) return
      stopped = false
      cancelReconnect()
      void connect()
    },
    stop: (): void => {
      stopped = true
      run += 1
      connecting = false
      cancelReconnect()
      stopFallback()
      discard()?.close(1000, 'Client stopped')
      info('signal_stopped')
    },
    reconnectNow,
    /** After a new sign-in: nothing may come any more for the last one, and what it was refused can go out now. */
    renew: (): void => {
      if (socket) dropSocket()
      reconnectNow()
    },
    isConnected: (): boolean => socket?.isOpen() ?? false,
  }
}
