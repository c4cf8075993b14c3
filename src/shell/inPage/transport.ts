// The page's end of the bridge. The shell runs a bridge script ahead of the page's own, inside a function that holds the
// two names below; nothing of this can be reached from the page but what the bridge script exposes.
import { createBatch, createPacker, type PackedFile } from '#shell/messageText.ts'

/** Sends a string to the main process. */
declare const shellPost: (text: string) => void
/** Gives the main process the function through which it replies. */
declare const shellReceive: (receive: (more: boolean | number, text: string) => void) => void

export type Listener = (...values: unknown[]) => void

interface Waiting {
  resolve: (value: unknown) => void
  reject: (error: Error) => void
}

const { parse, stringify } = JSON
const { create } = Object
const report = globalThis.reportError
const BridgePromise = Promise
const { pack, unpack, sendFile, takePiece } = createPacker({
  encode: (bytes) => bytes.toBase64(),
  decode: (text) => Uint8Array.fromBase64(text),
})

const waiting: Record<number, Waiting> = create(null)
const listeners: Record<string, { hear: Listener }[]> = create(null)
let lastId = 0
let incoming = ''

/** Calls the main process; only an error's message arrives. */
export function invoke(channel: string, ...values: unknown[]): Promise<unknown> {
  return new BridgePromise((resolve, reject) => {
    const id = (lastId += 1)
    const { marked, value, files } = pack(values)
    waiting[id] = { resolve, reject }
    if (files.length === 0) return post(id, channel, marked, value)
    void sendFiles(files).then(
      () => post(id, channel, marked, value),
      (error: Error) => settle(id)?.reject(error),
    )
  })
}

/** Sends a one-way message to the main process. */
export function send(channel: string, ...values: unknown[]): void {
  const { marked, value, files } = pack(values)
  if (files.length > 0) throw new Error('Files cross the bridge only with a call and its reply')
  post(0, channel, marked, value)
}

/** The remover takes away exactly the listener that this call added. */
export function on(channel: string, hear: Listener): () => void {
  const added = { hear }
  listeners[channel] = [...(listeners[channel] ?? []), added]
  return () => {
    listeners[channel] = (listeners[channel] ?? []).filter((one) => one !== added)
  }
}

/** Puts the bridge on the page's global object, where no script can change it. What lies deeper comes frozen. */
export function expose(name: string, bridge: object): void {
  Object.defineProperty(globalThis, name, { value: Object.freeze(bridge), enumerable: true })
}

const PIECES_AT_ONCE = 4
const unsent: Record<number, string> = create(null)
let [queued, sent] = [0, 0]

// Unlike a timer, a message isn't slowed down while the window is hidden.
const turns = new MessageChannel()
const askForTurn = turns.port2.postMessage.bind(turns.port2, null)
turns.port1.addEventListener('message', sendPieces)
turns.port1.start()

/** A long message leaves over several turns, so that the page stays responsive. Later ones keep their place behind it. */
function sendPieces(): void {
  for (const until = sent + PIECES_AT_ONCE; sent < until && sent < queued; sent += 1) {
    shellPost(unsent[sent] ?? '')
    delete unsent[sent]
  }
  if (sent < queued) askForTurn()
}

const outgoing = createBatch(globalThis.queueMicrotask, (pieces) => {
  const isIdle = sent === queued
  for (let at = 0; at < pieces.length; at += 1) unsent[queued++] = (at < pieces.length - 1 ? '+' : '.') + pieces[at]
  if (isIdle) sendPieces()
})

function post(id: number, channel: string, marked: boolean, value: unknown): void {
  outgoing.add(stringify([id, channel, marked, value]))
}

async function sendFiles(files: readonly PackedFile[]): Promise<void> {
  for (const file of files) await sendFile(file, (id, text) => shellPost(`=${id},${text}`))
}

/** A push has the id 0, and its value begins with its channel. */
type Answer = [id: number, marked: boolean, value: unknown, error?: string]

/** With a number, the text is a piece of that file. */
function receive(more: boolean | number, text: string): void {
  if (typeof more === 'number') return takePiece(more, text)
  incoming += text
  if (more) return
  const answers = parse(incoming) as Answer[]
  incoming = ''
  for (const [id, marked, value, error] of answers) {
    if (id === 0) hear(unpack({ marked, value }) as [string, ...unknown[]])
    else if (error === undefined) settle(id)?.resolve(unpack({ marked, value }))
    else settle(id)?.reject(new Error(error))
  }
}

function settle(id: number): Waiting | undefined {
  const found = waiting[id]
  delete waiting[id]
  return found
}

function hear([channel, ...values]: [string, ...unknown[]]): void {
  for (const listener of listeners[channel] ?? []) {
    try {
      listener.hear(...values)
    } catch (error) {
      report(error)
    }
  }
}

shellReceive(receive)
