// What features do when the person signs out or leaves the practice. Sign-out runs the steps without knowing them.
import { attempt } from '#main/core/async/attempt.ts'
import { within } from '#main/core/async/within.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { noteRegistration } from '#main/core/wiring.ts'

/**
 * "leaving": the token still works, so queued work can be sent.
 * "left": everything that memory holds of the practice is dropped.
 */
type Phase = 'leaving' | 'left'

const LEAVING_LIMIT_MS = 3000

const steps: Record<Phase, { name: string; run: () => unknown }[]> = { leaving: [], left: [] }

export function onSessionEnd(phase: Phase, name: string, run: () => unknown): void {
  noteRegistration(`session ${phase}: ${name}`)
  steps[phase].push({ name, run })
}

async function runAll(phase: Phase): Promise<void> {
  await Promise.all(
    steps[phase].map(({ name, run }) => attempt(run, warnOf(logger.warn, 'session_end_step_failed', { step: name }))),
  )
}

/** Never rejects and never holds a sign-out up for longer than three seconds. */
export async function flushBeforeSignOut(): Promise<void> {
  await within(LEAVING_LIMIT_MS, runAll('leaving'))
}

export const forgetSession = () => runAll('left')
