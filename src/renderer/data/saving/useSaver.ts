import { useEffect, useEffectEvent, useLayoutEffect } from 'react'

import { useStore } from '#renderer/data/kept/createStore.ts'
import { onReset } from '#renderer/data/kept/resets.ts'
import type { Failure } from '#renderer/data/reading/failure.ts'
import { finishBeforeLeaving, onBeforeLeaving } from '#ui/beforeLeaving.ts'
import { useToast } from '#ui/useToast.ts'

import { createSaver, type Saver, type SaverOptions } from './saver.ts'

// Savers outlive their screens, so an edit that couldn't be sent survives a lock or an expired session.
const savers = new Map<string, Pick<Saver<unknown>, 'isUnsaved' | 'flush' | 'discard'>>()

onBeforeLeaving(() => Promise.all([...savers.values()].map((saver) => saver.flush())))
onReset(() => {
  for (const saver of savers.values()) saver.discard()
  savers.clear()
})

/** How many records have edits that a sign-out would drop. */
export const countUnsaved = (): number => [...savers.values()].filter((saver) => saver.isUnsaved()).length

function saverFor<Value>(key: string, options: SaverOptions<Value>): Saver<Value> {
  if (!savers.has(key)) savers.set(key, createSaver(options))
  return savers.get(key) as Saver<Value>
}

interface UseSaverOptions<Value> extends SaverOptions<Value> {
  /** Names the record and the field. */
  key: string
  /**
   * What the screen calls it: a failure that nobody sees, because the screen was left, is told under this name. Null where the
   * screen tells of it in its own way, or keeps what is unsaved on this computer.
   */
  name: string | null
  onLeftUnsaved?: (failure: Failure) => void
}

/** A value that saves itself while it is edited, and when its screen is left. */
export function useSaver<Value>({ key, name, onLeftUnsaved, ...options }: UseSaverOptions<Value>) {
  const toast = useToast()
  const saver = saverFor(key, options)
  const { status, unsent, failure } = useStore(saver)
  useLayoutEffect(() => saver.configure(options))
  const tell = useEffectEvent((failure: Failure) => {
    if (name) toast.error(`${name}: ${failure.text}`, { seconds: 15 })
    onLeftUnsaved?.(failure)
  })
  useEffect(() => {
    void saver.flush()
    return () => {
      const left = saver.flush().then(() => {
        const { failure: unseen } = saver.get()
        if (unseen) tell(unseen)
      })
      finishBeforeLeaving(left)
    }
  }, [saver])
  const { change, flush, discard } = saver
  return { value: unsent ? unsent.value : options.saved, change, flush, discard, status, failure }
}
