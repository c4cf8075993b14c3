/*
 * Connects the notifier core to this process by handing it preferences, the lock hook, the shell
 * and the log as functions. A route given to `open` is pushed after the main window is shown and
 * focused.
 */
import { computerPrefs } from './computerPrefs.ts'
import { isLocked } from './lateBound.ts'
import { logger } from './logger.ts'
import { createNotifier } from './notifyCore.ts'
import { push } from './push.ts'
import { runtime } from './runtime.ts'

function open(route?: string) {
  const main = runtime().shell.windowOf('main')
  main?.show()
  main?.focus()
  if (route) push.toAll('navigate', route)
}

export const { notify, setBadge, resetNotifications } = createNotifier({
  prefs: computerPrefs.get,
  locked: isLocked.run,
  // Wrapped in a function because `runtime()` throws until it is installed.
  supported: () => runtime().shell.noticesSupported(),
  focused: () =>
    runtime()
      .shell.windows()
      .some((window) => !window.destroyed && window.focused),
  show: (notice, listener) => void runtime().shell.notify(notice, listener),
  open,
  setBadge: (count) => runtime().shell.setBadge(count),
  warn: logger.warn,
})
