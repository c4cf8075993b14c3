import type { Readable, Writable } from 'node:stream'

import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'

import type { Off } from '#shell/api.ts'
import { createEvents } from '#shell/events.ts'

type Commands = ProtocolMapping.Commands
type Events = { [E in keyof ProtocolMapping.Events]: [details: ProtocolMapping.Events[E][0]] }

/** A protocol session with the browser or with one of its pages. */
export interface Session {
  send: <M extends keyof Commands>(
    method: M,
    ...params: Commands[M]['paramsType']
  ) => Promise<Commands[M]['returnType']>
  /** Sends a command without waiting for a reply; the page may be gone by now. */
  tell: <M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']) => void
  on: <E extends keyof Events>(event: E, listener: (details: Events[E][0]) => void) => Off
}

export interface Connection extends Session {
  attach: (targetId: string) => Promise<Session>
  /** One that the browser has attached by itself. */
  session: (sessionId: string) => Session
  /** Resolves when the browser has closed its end. */
  gone: Promise<void>
}

interface Message {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

interface Asked {
  sessionId: string
  method: string
  resolve: (result: never) => void
  reject: (error: Error) => void
}

/** A longer message would crash the browser. */
const LONGEST_MESSAGE = 100_000_000

/** The browser's own protocol over its pipe, which no other process can reach. */
export function createConnection(toBrowser: Writable, fromBrowser: Readable): Connection {
  const waiting = new Map<number, Asked>()
  const sessions = new Map<string, ReturnType<typeof createEvents<Events>>>()
  let lastId = 0
  let open = true

  function sessionFor(sessionId: string): Session {
    const events = sessions.get(sessionId) ?? createEvents<Events>()
    sessions.set(sessionId, events)
    const send: Session['send'] = (method, ...[params]) => {
      if (!open) return Promise.reject(new Error('BROWSER_GONE'))
      const id = (lastId += 1)
      const message = JSON.stringify({ id, method, params, ...(sessionId && { sessionId }) })
      if (message.length > LONGEST_MESSAGE) return Promise.reject(new Error('MESSAGE_TOO_LONG'))
      toBrowser.write(`${message}\0`)
      return new Promise((resolve, reject) => waiting.set(id, { sessionId, method, resolve, reject }))
    }
    return {
      send,
      tell: (...call) => void send(...call).catch(() => {}),
      on: events.on,
    }
  }

  function receive({ id, sessionId = '', method, params, result, error }: Message) {
    if (method) {
      sessions.get(sessionId)?.emit(method as keyof Events, params as never)
      if (method !== 'Target.detachedFromTarget') return
      const ended = (params as { sessionId: string }).sessionId
      sessions.delete(ended)
      return giveUp('PAGE_GONE', ended)
    }
    const asked = waiting.get(id ?? 0)
    waiting.delete(id ?? 0)
    if (error) asked?.reject(new Error(`${asked.method}: ${error.message}`))
    else asked?.resolve(result as never)
  }

  /** Rejects the commands that were pending when a page closed or the browser exited. */
  function giveUp(reason: string, sessionId?: string) {
    for (const [id, asked] of waiting) {
      if (sessionId !== undefined && asked.sessionId !== sessionId) continue
      waiting.delete(id)
      asked.reject(new Error(reason))
    }
  }

  let begun: Buffer[] = []
  fromBrowser.on('data', (bytes: Buffer) => {
    let from = 0
    for (let end = bytes.indexOf(0); end !== -1; end = bytes.indexOf(0, from)) {
      const text = Buffer.concat([...begun, bytes.subarray(from, end)]).toString('utf8')
      begun = []
      from = end + 1
      receive(JSON.parse(text) as Message)
    }
    if (from < bytes.length) begun.push(bytes.subarray(from))
  })

  const gone = new Promise<void>((resolve) => {
    fromBrowser.on('close', () => {
      open = false
      giveUp('BROWSER_GONE')
      resolve()
    })
  })
  // A dying browser breaks the pipe mid-write; the 'close' handler above reports it.
  toBrowser.on('error', () => {})
  fromBrowser.on('error', () => {})

  const browser = sessionFor('')
  return {
    ...browser,
    gone,
    session: sessionFor,
    attach: async (targetId) =>
      sessionFor((await browser.send('Target.attachToTarget', { targetId, flatten: true })).sessionId),
  }
}
