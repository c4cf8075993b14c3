/*
 * Builds the one set of notice functions that the main process shares, by handing createNotify the
 * shell, the preferences, the lock and the record of recent input. Control comes back through the
 * callbacks: a click on a notice runs open, which raises the main window and then sends the route
 * to the pages.
 */
import { isLocked } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'
import { computerPrefs } from '#main/core/settings/computerPrefs.ts'

import { createNotify } from './notifyCore.ts'
import { presence } from './presence.ts'

function open(route?: string) {
  const main = runtime().shell.windowOf('main')
  main?.show()
  main?.focus()
  if (route) push.toAll('navigate', route)
}

const notices = createNotify({
  prefs: computerPrefs.get,
  locked: isLocked.run,
  supported: () => runtime().shell.noticesSupported(),
  // A screen that waits for the password hides every count, so a window in front tells nobody of a new text.
  focused: () =>
    !isLocked.run() &&
    runtime()
      .shell.windows()
      .some((window) => !window.destroyed && window.focused),
  isSomebodyThere: presence.isSomebodyThere,
  show: (notice, listener) => runtime().shell.notify(notice, listener),
  open,
  setBadge: (count) => runtime().shell.setBadge(count),
  warn: logger.warn,
})

export const { notify, hideNames, setBadge, resetNotifications } = notices

// This also cancels the timers of held-back notices, so none of them shows after the session. The
// ledger of shown keys stays.
onSessionEnd('left', 'notices', notices.closeNotices)
