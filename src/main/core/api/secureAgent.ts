import { Agent, type AgentOptions, type RequestOptions } from 'node:https'
import type { Duplex } from 'node:stream'
import { connect, type ConnectionOptions, type TLSSocket } from 'node:tls'

import { certificateIsPinned } from './certificatePins.ts'

const OPEN_LIMIT_MS = 15_000
const IDLE_LIMIT_MS = 15_000

type Opened = (error: Error | null, socket: Duplex) => void

/**
 * Opens the connections to the service. A request gets its socket, and writes to it, only once the server's certificate
 * has been accepted, so whatever fails before that has sent nothing.
 */
export class SecureAgent extends Agent {
  private readonly idleSince = new WeakMap<Duplex, number>()
  private readonly isPinned: typeof certificateIsPinned

  constructor(options: AgentOptions, isPinned = certificateIsPinned) {
    super(options)
    this.isPinned = isPinned
  }

  override createConnection(options: RequestOptions, opened?: Opened): undefined {
    // The verification runs all the same; its result is judged below, because a pin may stand in for it.
    const socket = connect({ ...(options as ConnectionOptions), rejectUnauthorized: false })
    const limit = setTimeout(() => socket.destroy(new Error('CONNECT_TIMEOUT')), OPEN_LIMIT_MS)
    const failed = (error: Error) => opened?.(error, socket)
    socket.once('error', failed)
    socket.once('close', () => clearTimeout(limit))
    socket.once('secureConnect', () => {
      clearTimeout(limit)
      const refusal = this.refusalOf(socket, options.host ?? '')
      if (refusal) return void socket.destroy(refusal)
      socket.off('error', failed)
      opened?.(null, socket)
    })
  }

  override keepSocketAlive(socket: Duplex) {
    this.idleSince.set(socket, Date.now())
    return super.keepSocketAlive(socket)
  }

  /** After sleep, connections look idle but are long dead. */
  dropStale() {
    for (const socket of Object.values(this.freeSockets).flatMap((sockets) => sockets ?? [])) {
      if (Date.now() - (this.idleSince.get(socket) ?? 0) > IDLE_LIMIT_MS) socket.destroy()
    }
  }

  private refusalOf(socket: TLSSocket, host: string): Error | null {
    if (socket.authorized || this.isPinned(host, socket.getPeerCertificate().fingerprint256)) return null
    return new Error(`CERTIFICATE_REFUSED ${String(socket.authorizationError)}`)
  }
}
