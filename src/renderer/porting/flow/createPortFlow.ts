/*
 * Holds the state of one flow and runs the service calls that `portStep` asks for. An event goes
 * through `send`, which stores the new state and performs the effects; each answer becomes an
 * event and goes through `send` again, until no effects are left. Failures take the same path, as
 * a `failed` event. `begin` starts the effects of the opening and has to be called separately,
 * since creating the flow runs nothing.
 */
import { createStore, type Store } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { failureOf } from '#renderer/data/reading/failure.ts'
import { readAsBase64 } from '#renderer/data/saving/readAsBase64.ts'
import { NOTE_UNSENT, portFailureText } from '#renderer/porting/portStages.ts'
import type { PortRecord } from '#shared/lines/porting.ts'
import { finishBeforeLeaving } from '#ui/beforeLeaving.ts'

import { openFlow } from './flowSteps.ts'
import type { Call, Effect, Flow, Opening } from './portFlow.ts'
import { portStep, type PortEvent } from './portStep.ts'

/**
 * Turns a call into one request and its reply into the event that reports it. Calls that return a
 * port share `stored`, which carries the call along so that its receiver can tell which one was
 * answered. A comment gives null: its success causes no event.
 */
async function answerTo(call: Call): Promise<PortEvent | null> {
  const { porting } = window.kivo
  const stored = (port: PortRecord): PortEvent => ({ type: 'stored', call, port })
  switch (call.name) {
    case 'check':
      return { type: 'checked', check: await porting.check(call.number) }
    case 'start':
      return stored(await porting.start(call.number, call.title, call.kind))
    case 'get':
      return stored(await porting.get(call.portId))
    case 'update':
      return stored(await porting.update(call.portId, call.details))
    case 'loaPreview':
      return { type: 'letterRead', asked: call.asked, preview: await porting.loaPreview(call.portId) }
    case 'signLoa':
      return stored(await porting.signLoa(call.portId, call.signature))
    case 'uploadBill': {
      const { file, mime, documentType } = call
      const dataB64 = await readAsBase64(file)
      const upload = { name: file.name, mime, dataB64, ...(documentType && { documentType }) }
      return stored(await porting.uploadBill(call.portId, upload))
    }
    case 'submit':
      return stored(await porting.submit(call.portId))
    case 'resubmit':
      return stored(await porting.resubmit(call.portId, call.note))
    case 'comment':
      await porting.comment(call.portId, call.body)
      return null
  }
}

export interface PortFlow extends Pick<Store<Flow>, 'get' | 'subscribe'> {
  /** Resolves once the calls that the event caused have been answered. */
  send: (event: PortEvent) => Promise<void>
  /** Runs what the opening itself asks for. */
  begin: () => void
}

/** Runs the calls of `portStep`. `tell` hears what concerns the caller, also after the screen has closed. */
export function createPortFlow(
  opening: Opening,
  tell: (effect: Exclude<Effect, Call> | { name: 'failed'; text: string }) => void,
): PortFlow {
  const opened = openFlow(opening)
  const store = createStore(opened.flow, { keep: true })
  // Taken when the flow is created and asked again after each call, so an answer that arrives in
  // another session is dropped and never reaches the state.
  const isCurrent = sameSession()
  let begun = false

  // Waits for `send` with the answer, and so for any calls that the answer causes in turn. That is
  // what lets the promise of the first `send` cover the whole chain.
  async function perform(effect: Effect): Promise<void> {
    if (effect.name === 'changed' || effect.name === 'close') return tell(effect)
    let answer: PortEvent | null
    try {
      answer = await answerTo(effect)
    } catch (error) {
      const text = effect.name === 'comment' ? NOTE_UNSENT : portFailureText(error)
      answer = { type: 'failed', call: effect, text, unknown: failureOf(error).kind === 'unknown' }
    }
    if (!answer || !isCurrent()) return
    await send(answer)
    const { error, unsentNote } = store.get()
    // Read after the event was handled: the caller hears of a failure only if the state now shows
    // one. When only the note failed to go out, `error` is null and the text of the answer is
    // used.
    if (answer.type === 'failed' && (error || unsentNote)) tell({ name: 'failed', text: error ?? answer.text })
  }

  async function performAll(effects: Effect[]): Promise<void> {
    const work = Promise.all(effects.map(perform))
    // Cut off by a sign-out, a saved step would be lost with it.
    finishBeforeLeaving(work)
    await work
  }

  // The state is replaced before any call starts, so subscribers and the next `send` already see
  // it while the requests run.
  function send(event: PortEvent): Promise<void> {
    const { flow, effects } = portStep(store.get(), event)
    store.set(flow)
    return effects.length > 0 ? performAll(effects) : Promise.resolve()
  }

  return {
    get: store.get,
    subscribe: store.subscribe,
    send,
    // Runs once at most, so calling it again doesn't repeat the opening's requests.
    begin() {
      if (begun) return
      begun = true
      void performAll(opened.effects)
    },
  }
}
