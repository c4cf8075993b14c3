import type { LogEvent } from './logEvent.ts'

// Steps that features run at quit. Each registers its own when it loads.
const steps = new Set<() => unknown>()

/** A step that returns a promise keeps the windows open until it settles, so it has to be brief. */
export function onQuit(step: () => unknown): () => void {
  steps.add(step)
  return () => void steps.delete(step)
}

/** Every step has started by the time this returns. */
export async function runQuitSteps(log: LogEvent): Promise<void> {
  await Promise.all(
    [...steps].map(async (step) => {
      try {
        await step()
      } catch (error) {
        log('quit_step_failed', { error: String(error) })
      }
    }),
  )
}
