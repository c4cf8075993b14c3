import { setImmediate as nextTurn } from 'node:timers/promises'

import { createBatch, createPacker } from '#shell/messageText.ts'

import type { Session } from './connection.ts'

/** A message from the page; id 0 means that it expects no reply. */
export type Receive = (channel: string, values: unknown[], wantsAnswer: boolean) => unknown

export interface BridgeLink {
  push: (channel: string, values: unknown[]) => void
}

type Message = [id: number, channel: string, marked: boolean, values: unknown[]]

const BINDING = '__shellPost'
const PIECES_AT_ONCE = 4
const MOST_STEPS = 20
const LONGEST_TURN_MS = 5
const base64 = {
  encode: (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64'),
  decode: (text: string) => new Uint8Array(Buffer.from(text, 'base64')),
}

/**
 * Runs in every frame before the page's own scripts. The binding to this process is moved from the global object into a
 * closure; sub-frames get nothing. `inspect` exists only while this script runs.
 */
const inPage = (bridge: string) => `(() => {
  'use strict'
  const shellPost = globalThis.${BINDING}
  delete globalThis.${BINDING}
  if (!shellPost || globalThis !== globalThis.top) return
  const shellReceive = inspect;
  ${bridge}
})()`

/** This process's end of a page's bridge: accepts messages only from the page's own scripts in its top frame. */
export async function linkBridge(session: Session, frameId: string, bridge: string, receive: Receive) {
  const { pack, unpack, sendFile, takePiece, dropPieces } = createPacker(base64)
  let context: number | null = null
  let receiver: string | null = null
  let incoming = ''
  let answerLast = false
  const unsent: { objectId: string; text: string; more: boolean }[] = []
  let isPaused = false
  const unanswered: { message: Message; from: number }[] = []
  let isAnswering = false

  session.on('Runtime.executionContextCreated', ({ context: { id, auxData } }) => {
    if (!auxData?.isDefault || auxData.frameId !== frameId) return
    context = id
    incoming = ''
    // What the last document asked for may name files that it sent, and the new one gives its own the same numbers.
    for (const { message, from } of unanswered.splice(0)) void answer(message, from)
    dropPieces()
  })
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
    if (executionContextId === context) context = receiver = null
  })
  session.on('Runtime.executionContextsCleared', () => {
    context = receiver = null
  })
  session.on('Runtime.inspectRequested', ({ object, executionContextId }) => {
    if (executionContextId === context) receiver = object.objectId ?? null
  })
  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }) => {
    if (name !== BINDING || executionContextId !== context) return
    if (payload.startsWith('=')) {
      const [id = '', text = ''] = payload.slice(1).split(',')
      return takePiece(Number(id), text)
    }
    incoming += payload.slice(1)
    if (payload.startsWith('+')) return
    const messages = JSON.parse(incoming) as Message[]
    incoming = ''
    for (const message of messages) unanswered.push({ message, from: context })
    void answerInTurn()
  })

  /** A page that opens asks for dozens of things in one message. A call that comes meanwhile mustn't wait for all of them. */
  async function answerInTurn() {
    if (isAnswering) return
    isAnswering = true
    let began = performance.now()
    for (let next = unanswered.shift(); next; next = unanswered.shift()) {
      let isAnswered = false
      void answer(next.message, next.from).then(() => (isAnswered = true))
      // What it does without waiting for the system takes time as well, and begins only after some steps.
      for (let step = 0; step < MOST_STEPS && !isAnswered; step += 1) await Promise.resolve()
      if (performance.now() - began < LONGEST_TURN_MS) continue
      await nextTurn()
      began = performance.now()
    }
    isAnswering = false
  }

  async function answer([id, channel, marked, packed]: Message, from: number) {
    try {
      const values = unpack({ marked, value: packed }) as unknown[]
      const result = pack(await receive(channel, values, id !== 0))
      if (id === 0) return
      const objectId = receiver
      if (objectId) for (const file of result.files) await sendFile(file, sendPieceTo(objectId))
      if (context === from) post([id, result.marked, result.value], true)
    } catch (error) {
      const text = `Error invoking remote method '${channel}': ${String(error)}`
      if (id !== 0 && context === from) post([id, false, null, text], true)
    }
  }

  const outgoing = createBatch(
    (flush) => process.nextTick(flush),
    (pieces) => {
      if (!receiver) return
      const objectId = receiver
      for (const [at, text] of pieces.entries()) unsent.push({ objectId, text, more: at < pieces.length - 1 })
      if (!isPaused) sendPieces()
    },
  )

  // The page runs nothing else while pieces keep arriving, so a long message pauses until the page has caught up.
  function sendPieces() {
    const sent = unsent.splice(0, PIECES_AT_ONCE).map(({ objectId, text, more }) =>
      session
        .send('Runtime.callFunctionOn', {
          objectId,
          functionDeclaration: 'function (text, more) { this(more, text) }',
          arguments: [{ value: text }, ...(more ? [{ value: true }] : [])],
        })
        // The document that it was meant for is gone.
        .catch(() => {}),
    )
    isPaused = unsent.length > 0
    if (isPaused) void Promise.all(sent).then(sendPieces)
  }

  // A piece waits until the page has taken in the one before, so that messages, such as those of a call, get ahead of it.
  const sendPieceTo = (objectId: string) => (id: number, text: string) =>
    session.send('Runtime.callFunctionOn', {
      objectId,
      functionDeclaration: 'function (text, file) { this(file, text) }',
      arguments: [{ value: text }, { value: id }],
    })

  // Anything after a reply goes into a separate message: the page must process the reply before later events.
  function post(entry: unknown[], isAnswer: boolean) {
    if (answerLast && !isAnswer) outgoing.flush()
    outgoing.add(JSON.stringify(entry))
    answerLast = isAnswer
  }

  await Promise.all([
    session.send('Runtime.addBinding', { name: BINDING }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: inPage(bridge), includeCommandLineAPI: true }),
  ])

  return {
    push: (channel: string, values: unknown[]) => {
      const { marked, value, files } = pack([channel, ...values])
      if (files.length > 0) throw new Error('Files cross the bridge only with a call and its reply')
      post([0, marked, value], false)
    },
  }
}
