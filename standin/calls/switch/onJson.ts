import type { WebSocket } from 'ws'

import { recordOf } from '#shared/values/read.ts'

/** A message that can't be handled costs its sender the socket, and never takes the stand-in down. */
export function onJson(socket: WebSocket, handle: (message: Record<string, unknown>) => unknown): void {
  socket.on('error', () => socket.terminate())
  socket.on('message', (data: Buffer) => {
    try {
      handle(recordOf(JSON.parse(data.toString())))
    } catch (error) {
      console.error(error)
      socket.terminate()
    }
  })
}
