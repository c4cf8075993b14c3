import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { sameSession } from '#renderer/data/kept/resets.ts'
import { reloadTransfers } from '#renderer/porting/useTransfers.ts'
import { onBeforeLeaving } from '#ui/beforeLeaving.ts'
import { useMounted } from '#ui/useMounted.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'
import { useToast } from '#ui/useToast.ts'

import { createPortFlow, type PortFlow } from './createPortFlow.ts'
import { interruptedPort } from './interruptedPort.ts'
import type { Flow, Forms, Opening } from './portFlow.ts'
import type { PortEvent } from './portStep.ts'

export interface KeepNumberOptions extends Opening {
  /** The user id of the person at the screen. */
  me?: string | null | undefined
  /** The stored requests changed. */
  onChanged: () => void
  onClose: () => void
}

export interface KeepNumberState {
  flow: Flow
  send: (event: PortEvent) => void
  edit: (forms: Partial<Forms>) => void
  /** Presses the step's main button. */
  next: () => void
  sendUnchanged: (send: boolean) => void
  saveAndClose: () => void
  /** Drops what the step holds unsaved. */
  close: () => void
}

/** The flow that brings a number in, as long as its component is mounted. */
export function useKeepNumber({ me = null, onChanged, onClose, ...opening }: KeepNumberOptions): KeepNumberState {
  const toast = useToast()
  const isMounted = useMounted()
  const hear = useStableCallback((told: Parameters<Parameters<typeof createPortFlow>[1]>[0]) => {
    if (told.name === 'changed') onChanged()
    else if (isMounted() && told.name === 'close') close()
    else if (!isMounted() && told.name === 'failed') toast.error(`Number transfer: ${told.text}`)
  })
  const [machine] = useState<PortFlow>(() => createPortFlow(opening, hear))
  const flow = useStore(machine)
  useEffect(() => machine.begin(), [machine])

  /** What needs no saving when the screen goes. */
  const settled = useRef<Forms | null>(null)
  function close() {
    settled.current = machine.get().forms
    onClose()
  }

  async function save() {
    const { forms } = machine.get()
    if (forms === settled.current) return
    settled.current = forms
    await machine.send({ type: 'leave', me })
  }

  /** Whether the page is to open the request again. */
  const interrupted = useRef(false)
  const interrupt = useEffectEvent(async () => {
    const { port, step, view } = machine.get()
    interrupted.current = true
    const isCurrent = sameSession()
    await save()
    if (!port || view === 'sent' || opening.look !== 'guided') return
    // The flow opens again with what the list has of the request.
    await reloadTransfers()
    if (isCurrent()) interruptedPort.set({ portId: port.port_id, at: step })
  })
  const leave = useEffectEvent(() => {
    if (!interrupted.current) interruptedPort.set(null)
    void save()
  })
  useEffect(() => {
    const stop = onBeforeLeaving(() => interrupt())
    return () => {
      stop()
      leave()
    }
  }, [])

  const send = (event: PortEvent) => void machine.send(event)
  return {
    flow,
    send,
    edit: (forms) => send({ type: 'edit', forms }),
    next: () => send({ type: 'continue', me }),
    sendUnchanged: (isSent) => send({ type: 'unchanged', send: isSent, me }),
    saveAndClose: () => send({ type: 'saveAndClose', me }),
    close,
  }
}
