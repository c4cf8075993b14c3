import { useEffect, useLayoutEffect } from 'react'

import { finishBeforeLeaving, onBeforeLeaving } from '#ui/beforeLeaving.ts'

import { useStore } from './createStore.ts'
import { onReset } from './resets.ts'
import { createSaver, type Saver, type SaverOptions } from './saver.ts'

// Savers outlive their screens, so an edit that couldn't be sent survives a lock or an expired session.
const savers = new Map<string, Pick<Saver<unknown>, 'flush' | 'discard'>>()

onBeforeLeaving(() => Promise.all([...savers.values()].map((saver) => saver.flush())))
onReset(() => {
  for (const saver of savers.values()) saver.discard()
  savers.clear()
})

function saverFor<Value>(key: string, options: SaverOptions<Value>): Saver<Value> {
  if (!savers.has(key)) savers.set(key, createSaver(options))
  return savers.get(key) as Saver<Value>
}

/** A value that saves itself while it is edited, and when its screen is left. `key` names the record and the field. */
export function useSaver<Value>({ key, ...options }: SaverOptions<Value> & { key: string }) {
  const saver = saverFor(key, options)
  const { status, unsent, failure } = useStore(saver)
  useLayoutEffect(() => saver.configure(options))
  useEffect(() => {
    void saver.flush()
    return () => finishBeforeLeaving(saver.flush())
  }, [saver])
  const { change, flush, discard } = saver
  return { value: unsent ? unsent.value : options.saved, change, flush, discard, status, failure }
}
