import { push } from '#main/core/push.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'

/** A page that hangs must not keep the application open. */
const MAX_WAIT_MS = 1500

let finish = () => {}

// The screens save a moment after the last keystroke, so quitting right away would lose it.
onQuit(
  () =>
    new Promise<void>((resolve) => {
      if (!runtime().shell.windowOf('main')) return resolve()
      finish = resolve
      setTimeout(resolve, MAX_WAIT_MS)
      push.toMain('quitting')
    }),
)

export const pageIsReadyToQuit = (): void => finish()
