import { randomUUID } from 'node:crypto'
import type { Server } from 'node:http'

import { WebSocketServer, type WebSocket } from 'ws'

import { recordOf, textOf } from '#shared/values/read.ts'

import { ok, type Routes } from './router.ts'
import { signedIn, type Audience, type World } from './world.ts'

interface Listener extends Required<Audience> {
  socket: WebSocket
}

/** The realtime socket: a token opens it, pings are answered, frames go to those they concern. */
export function createSignal() {
  const tokens = new Map<string, Required<Audience>>()
  const listeners = new Set<Listener>()
  let answering = true

  function attach(server: Server) {
    const sockets = new WebSocketServer({ noServer: true })
    server.on('upgrade', (request, stream, head) => {
      // A handshake that never finishes is one of the ways in which a real one fails.
      if (!answering) {
        const end = () => stream.destroy()
        stream.on('error', end).on('end', end).resume()
        return
      }
      const token = new URL(request.url ?? '/', 'http://standin').searchParams.get('token') ?? ''
      const owner = tokens.get(token)
      if (!owner) return void stream.end('HTTP/1.1 401 Unauthorized\r\n\r\n')
      tokens.delete(token)
      sockets.handleUpgrade(request, stream, head, (socket) => {
        const listener = { ...owner, socket }
        listeners.add(listener)
        socket.on('close', () => listeners.delete(listener))
        // The application sends nothing but pings.
        socket.on('message', () => socket.send(JSON.stringify({ type: 'pong' })))
      })
    })
  }

  return {
    attach,
    send(frame: Record<string, unknown>, to: Audience) {
      for (const one of listeners)
        if (
          (!to.practiceId || to.practiceId === one.practiceId) &&
          (!to.sub || to.sub === one.sub) &&
          (!to.deviceId || to.deviceId === one.deviceId)
        )
          one.socket.send(JSON.stringify(frame))
    },
    /** How many computers listen now. */
    listening: () => listeners.size,
    /** Cuts every socket, as a network does. */
    drop: () => {
      for (const one of listeners) one.socket.terminate()
    },
    /** Without an answer a new socket stays in its handshake. */
    answerHandshakes: (answer: boolean) => {
      answering = answer
    },
    routes: (world: World): Routes => ({
      'POST /realtime/token': signedIn(world, ({ body }, { person, practiceId }) => {
        const token = randomUUID()
        tokens.set(token, { practiceId, sub: person.sub, deviceId: textOf(recordOf(body).device_id) })
        return ok({ realtime_token: token })
      }),
    }),
  }
}

export type SignalSocket = ReturnType<typeof createSignal>
