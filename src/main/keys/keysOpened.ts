// What can be read once the keys are open: after each unlock, and whenever a key arrives.
import { untilDone } from '#main/core/session/untilDone.ts'
import { noteRegistration } from '#main/core/wiring.ts'

type Scope = 'practice' | 'inbox'

const starts: Record<Scope, (() => void)[]> = { practice: [], inbox: [] }

/** The work resolves with whether it is done. If it isn't, it is repeated: nobody else would ask for it again. */
export function onKeysOpened(scope: Scope, failed: string, run: () => Promise<boolean>): void {
  noteRegistration(`keys opened, ${scope}: ${failed}`)
  starts[scope].push(untilDone(failed, run))
}

export function tellKeysOpened(scope: Scope): void {
  for (const start of starts[scope]) start()
}
