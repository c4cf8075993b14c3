import type { LogEvent } from './logEvent.ts'

// What a feature does as Kivo quits. It adds its step when it loads, so the start-up knows none of them by name.
const steps = new Set<() => void>()

export function onQuit(step: () => void): () => void {
  steps.add(step)
  return () => void steps.delete(step)
}

export function runQuitSteps(log: LogEvent): void {
  for (const step of steps)
    try {
      step()
    } catch (error) {
      log('quit_step_failed', { error: String(error) })
    }
}
