// The side of the switch that faces Kivo: JSON-RPC over a WebSocket, as the telephony provider's SDK speaks it.
import { randomUUID } from 'node:crypto'

import type { WebSocket } from 'ws'

import { recordOf, textOf } from '#shared/values/read.ts'
import { whoLogsIn, type CallLogin } from '#standin/calls/identities.ts'
import type { World } from '#standin/world.ts'

import { onJson } from './onJson.ts'

/** How long a session and its calls outlive their socket. */
const REATTACH_MS = 20_000

/** One SDK client that has logged in. */
export interface Computer {
  sessid: string
  login: CallLogin
  /** Null while it is away. */
  socket: WebSocket | null
  expiry?: NodeJS.Timeout
}

export interface CallRequest {
  method: string
  legId: string
  params: Record<string, unknown>
}

export interface ComputerEvents {
  /** Returns the result, or null to refuse. */
  onRequest: (computer: Computer, request: CallRequest) => object | null
  onRegistered: (computer: Computer) => void
  onGone: (computer: Computer) => void
  legsOf: (computer: Computer) => string[]
}

/** What a test can make go wrong. */
export interface SwitchFaults {
  /** Logins are answered once this has resolved. */
  loginsWaitFor: Promise<unknown> | null
  refusesHold: boolean
}

const send = (socket: WebSocket | null, message: object) =>
  socket?.send(JSON.stringify({ jsonrpc: '2.0', voice_sdk_id: 'standin', ...message }))

export function tell({ socket }: Computer, method: string, params: object): void {
  send(socket, { id: randomUUID(), method: `telnyx_rtc.${method}`, params })
}

export function createComputers(world: World, faults: SwitchFaults) {
  const sessions = new Map<string, Computer>()
  /** Their clients can't tell that nobody knows them any more. */
  const deadSockets = new WeakSet<WebSocket>()

  function accept(socket: WebSocket, events: ComputerEvents) {
    let computer: Computer | null = null

    async function logIn(id: unknown, params: Record<string, unknown>) {
      await faults.loginsWaitFor
      if (socket.readyState !== socket.OPEN) return
      const login = whoLogsIn(world, params)
      if (!login) return send(socket, { id, error: { code: -32001, message: 'Login Incorrect' } })
      // Whoever names a session takes it over, whichever line it was on.
      computer = sessions.get(textOf(params.sessid)) ?? { sessid: randomUUID(), login, socket }
      clearTimeout(computer.expiry)
      sessions.set(computer.sessid, Object.assign(computer, { login, socket }))
      send(socket, { id, result: { message: 'logged in', sessid: computer.sessid } })
      tell(computer, 'clientReady', { reattached_sessions: events.legsOf(computer) })
    }

    onJson(socket, ({ id, method: name, params: given }) => {
      const [method, params] = [textOf(name).replace('telnyx_rtc.', ''), recordOf(given)]
      // Pings are answered, so that the SDK doesn't find out by itself.
      if (!method || (deadSockets.has(socket) && method !== 'ping')) return
      if (method === 'login') return void logIn(id, params)
      if (!computer) return send(socket, { id, error: { code: -32000, message: 'Authentication Required' } })
      if (method === 'ping') return send(socket, { id, result: { message: 'PONG' } })
      if (method === 'gatewayState') {
        send(socket, { id, result: { params: { state: 'REGED' } } })
        return events.onRegistered(computer)
      }
      const dialog = recordOf(params.dialogParams)
      const result = events.onRequest(computer, {
        method,
        legId: textOf(dialog.callID),
        params: { ...dialog, ...params },
      })
      send(socket, result ? { id, result } : { id, error: { code: -32002, message: 'Call refused' } })
    })

    socket.on('close', () => {
      const away = computer
      if (away?.socket !== socket) return
      away.socket = null
      away.expiry = setTimeout(() => {
        sessions.delete(away.sessid)
        events.onGone(away)
      }, REATTACH_MS).unref()
    })
  }

  const online = () => [...sessions.values()].filter(({ socket }) => socket)

  function forgetAll() {
    for (const computer of online()) {
      if (computer.socket) deadSockets.add(computer.socket)
      computer.socket = null
      sessions.delete(computer.sessid)
    }
  }

  return { accept, online, forgetAll }
}
