import { useEffect, useLayoutEffect, useState } from 'react'

import { sameSession } from '#renderer/data/kept/resets.ts'
import type { SaverOptions } from '#renderer/data/saving/saver.ts'
import { useSaver } from '#renderer/data/saving/useSaver.ts'
import { useStableCallback } from '#ui/useStableCallback.ts'

import { CONFLICT_CODE, saveStateOf, type SaveState } from './saveState.ts'

const NEWSLETTER_SAVE_DEBOUNCE_MS = 1200

interface NewsletterSaverOptions<Value> extends Pick<SaverOptions<Value>, 'saved' | 'save' | 'problem' | 'isKeptHere'> {
  key: string
  version: number
  /** What the service holds now. */
  read: () => Promise<{ value: Value; version: number }>
  /** Runs before the screen goes and its last words are sent. */
  onLeaving?: (state: SaveState) => void
}

/** Saves the words of a newsletter while they are written. A colleague's change stays in view until it is reopened. */
export function useNewsletterSaver<Value>({ read, onLeaving, ...options }: NewsletterSaverOptions<Value>) {
  const [conflicted, setConflicted] = useState(false)
  const saver = useSaver({
    name: null,
    ...options,
    conflict: { code: CONFLICT_CODE, read },
    delayMs: NEWSLETTER_SAVE_DEBOUNCE_MS,
  })
  const { flush } = saver
  const found = saveStateOf(saver)
  if (found === 'conflict' && !conflicted) setConflicted(true)
  const state: SaveState = conflicted ? 'conflict' : found

  const isWaiting = state === 'offline' || saver.failure?.kind === 'unknown'
  useEffect(() => {
    if (!isWaiting) return
    const retry = () => void flush()
    window.addEventListener('online', retry)
    return () => window.removeEventListener('online', retry)
  }, [isWaiting, flush])

  const leave = useStableCallback(() => onLeaving?.(state))
  // An effect of this kind still finds the editor below.
  useLayoutEffect(() => {
    const isCurrent = sameSession()
    return () => {
      if (isCurrent()) leave()
    }
  }, [leave])

  return { ...saver, state }
}
