import { once } from 'node:events'
import type { IncomingMessage } from 'node:http'
import type { AddressInfo } from 'node:net'

import { WebSocketServer } from 'ws'

import { recordOf } from '#shared/values/read.ts'
import { ofLine } from '#standin/lines.ts'
import { ok, refuse, type Routes } from '#standin/router.ts'
import type { World } from '#standin/world.ts'

import { createComputers, type SwitchFaults } from './computers.ts'
import { createExchange, type Call, type Phone } from './exchange.ts'
import { onJson } from './onJson.ts'
import { phonePage } from './phonePage.ts'

/** Plays the telephony provider: the switch, the service's routes that steer a call, and the page of an outside phone. */
export async function startTelephony(world: World) {
  const faults: SwitchFaults = { loginsWaitFor: null, refusesHold: false }
  const computers = createComputers(world, faults)
  const exchange = createExchange(world, computers.online, faults)
  let reachable = true

  const server = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    verifyClient: ({ req }: { req: IncomingMessage }) => reachable || req.url?.startsWith('/phone') === true,
  })
  server.on('connection', (socket, request) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'ws://standin')
    if (pathname !== '/phone') return computers.accept(socket, exchange.computerEvents)
    const phone: Phone = {
      number: searchParams.get('number') ?? '',
      send: (message) => socket.send(JSON.stringify(message)),
    }
    onJson(socket, (message) => exchange.onPhoneMessage(phone, message))
    socket.on('close', () => exchange.removePhone(phone))
    exchange.addPhone(phone)
  })
  await once(server, 'listening')
  const url = `ws://127.0.0.1:${(server.address() as AddressInfo).port}`

  const ofCall = (when: 'ringing' | 'answered', act: (call: Call) => void) =>
    ofLine(world, (line, _request, { person }) => {
      const call = exchange.callAt(line, person.sub)
      if (!call || (call.answeredAt !== null) !== (when === 'answered')) return refuse(404, 'NO_ACTIVE_CALL')
      act(call)
      return ok({ ok: true })
    })
  const sendToAi = ofCall('ringing', (call) => exchange.end(call, 'ai'))

  const routes: Routes = {
    'GET /phone': ({ query }) => ok(phonePage(world, url, query)),
    // The computer's own answer connects the audio.
    'POST /lines/:id/calls/answer': ofCall('ringing', () => {}),
    'POST /lines/:id/calls/voicemail': ofCall('ringing', (call) => exchange.end(call, 'voicemail')),
    'POST /lines/:id/calls/hold': ofCall('answered', ({ phone }) => phone?.send({ type: 'music', on: true })),
    'POST /lines/:id/calls/unhold': ofCall('answered', ({ phone }) => phone?.send({ type: 'music', on: false })),
    'POST /lines/:id/calls/hangup': ofLine(world, (line, _request, { person }) => {
      exchange.hangUpFor(line, person.sub)
      return ok({ ok: true })
    }),
    'POST /lines/:id/calls/send-to-ai': ofLine(world, (line, request) => {
      const available = line.fields?.ai_enabled === true
      if (recordOf(request.body).check === true) return ok({ available })
      return available ? sendToAi(request) : refuse(409, 'AI_UNAVAILABLE')
    }),
  }

  return {
    url,
    routes,
    faults,
    dialled: exchange.dialled,
    /** How many callers are waiting for an answer. */
    ringing: exchange.ringing,
    /** The line of every client that is logged in. */
    linesOnline: () =>
      computers
        .online()
        .map(({ login }) => login.lineId)
        .sort(),
    /** Leaves every client on a dead connection that still looks open, as a sleep of the computer does. */
    forgetComputers: computers.forgetAll,
    isReachable: () => reachable,
    /** Cuts the computers off as a failed network does, or lets them back in. */
    setReachable(next: boolean) {
      reachable = next
      if (!next) for (const { socket } of computers.online()) socket?.terminate()
    },
    close() {
      exchange.close()
      for (const socket of server.clients) socket.terminate()
      server.close()
    },
  }
}

export type Telephony = Awaited<ReturnType<typeof startTelephony>>
