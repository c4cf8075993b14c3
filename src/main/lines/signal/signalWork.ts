import type { SignalMessage } from './signalRecords.ts'

/**
 * What a feature does when a frame names it. The screens hear of the change once the promise has settled; work that
 * returns none, such as a notice, holds them up for nothing.
 */
type Work = (message: SignalMessage) => Promise<unknown> | void

const work = new Map<string, Work[]>()

/** Named by the frame's type, or by the content type of an "envelope:new". */
export function onSignal(names: string | string[], run: Work): void {
  for (const name of [names].flat()) work.set(name, [...(work.get(name) ?? []), run])
}

/** Starts all of it. A failure is the feature's own to log. */
export function startWork(name: string, message: SignalMessage): Promise<unknown> | null {
  const started = (work.get(name) ?? []).flatMap((run) => {
    try {
      return run(message) ?? []
    } catch {
      return []
    }
  })
  return started.length > 0 ? Promise.allSettled(started) : null
}
