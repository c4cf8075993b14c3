import { useEffect, useEffectEvent } from 'react'

/** Sends work that a screen is still holding back, such as a debounced save or a Done that can be undone. */
type Step = () => unknown

/** A slow service must not keep someone from locking or signing out. */
const MAX_WAIT_MS = 5000

const steps = new Set<Step>()
const running = new Set<Promise<unknown>>()

/** Makes a lock, sign-out or practice switch wait for work that has already started. */
export function finishBeforeLeaving(work: unknown): void {
  const settled = Promise.resolve(work)
    .catch(reportError)
    .finally(() => running.delete(settled))
  running.add(settled)
}

const start = (step: Step) => finishBeforeLeaving(new Promise((resolve) => resolve(step())))

export function onBeforeLeaving(step: Step): () => void {
  steps.add(step)
  return () => void steps.delete(step)
}

/** Runs the step before a lock, sign-out or practice switch, and when the component unmounts. */
export function useBeforeLeaving(step: Step): void {
  const latest = useEffectEvent(step)
  useEffect(() => {
    const stop = onBeforeLeaving(() => latest())
    return () => {
      stop()
      start(() => latest())
    }
  }, [])
}

/** For tests, which share one page: a request that one never answers would hold up the next one's sign-out. */
export const forgetRunningWork = (): void => running.clear()

/** Runs every step while the session still exists. Never rejects. */
export async function beforeLeaving(): Promise<void> {
  for (const step of steps) start(step)
  let timer = 0
  const timeout = new Promise((resolve) => (timer = window.setTimeout(resolve, MAX_WAIT_MS)))
  await Promise.race([Promise.all(running), timeout])
  window.clearTimeout(timer)
}
