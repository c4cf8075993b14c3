import { within } from '#main/core/within.ts'

// What a feature does when the person signs out or leaves the practice. A feature adds its step when it loads, so the
// sign-out knows none of them by name.

/**
 * "leaving": the token still works, what waits can be sent.
 * "left": whatever memory holds of the practice goes.
 */
type Phase = 'leaving' | 'left'

type Step = () => void | Promise<void>

const LEAVING_LIMIT_MS = 3000

const steps: Record<Phase, Set<Step>> = { leaving: new Set(), left: new Set() }

export function onSessionEnd(phase: Phase, step: Step): () => void {
  steps[phase].add(step)
  return () => void steps[phase].delete(step)
}

async function runAll(phase: Phase): Promise<void> {
  await Promise.allSettled([...steps[phase]].map(async (step) => step()))
}

/** Never rejects and never holds a sign-out up for longer than three seconds. */
export async function sendWhatWaits(): Promise<void> {
  await within(LEAVING_LIMIT_MS, runAll('leaving'))
}

export const forgetSession = () => runAll('left')
