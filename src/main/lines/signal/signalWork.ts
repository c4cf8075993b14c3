import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { noteRegistration } from '#main/core/wiring.ts'

import type { SignalMessage } from './signalRecords.ts'

/**
 * A feature's handler for a frame. The screens are notified once its promise has settled; a handler that returns none,
 * such as a notice, doesn't delay them.
 */
type Work = (message: SignalMessage) => Promise<unknown> | void

const work = new Map<string, Work[]>()

/** Named by the frame's type, or by the content type of an "envelope:new". */
export function onSignal(names: string | string[], run: Work): void {
  for (const name of [names].flat()) {
    noteRegistration(`signal ${name}`)
    work.set(name, [...(work.get(name) ?? []), run])
  }
}

/** Starts all work for a frame. A failure is logged and doesn't affect the rest. */
export function startWork(name: string, message: SignalMessage): Promise<unknown> | null {
  const failed = warnOf(logger.warn, 'signal_work_failed', { frame: name })
  const started = (work.get(name) ?? []).flatMap((run) => {
    try {
      return run(message)?.catch(failed) ?? []
    } catch (error) {
      failed(error)
      return []
    }
  })
  return started.length > 0 ? Promise.all(started) : null
}
