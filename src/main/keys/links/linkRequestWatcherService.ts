/*
 * Connects the link request watcher to the real session, link service, notifier and legal hold.
 * Creating it sets no timer; checks begin when start is called.
 */
import { legalHold } from '#main/core/api/legalHold.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { logger } from '#main/core/logger.ts'
import { onQuit } from '#main/core/quitting.ts'
import { currentToken } from '#main/core/session/currentSession.ts'
import { deviceLinksService } from '#main/keys/keysService.ts'
import { DESKTOP_PLATFORM } from '#shared/account/devices.ts'

import { createLinkRequestWatcher } from './linkRequestWatcherCore.ts'

export const linkRequestWatcher = createLinkRequestWatcher({
  signedIn: async () => (await currentToken()) !== null,
  listPending: deviceLinksService.listPending,
  notify,
  legalHold,
  desktopPlatform: DESKTOP_PLATFORM,
  warn: logger.warn,
})
// Clears the timers and detaches the release listener; harmless if the watcher never started.
onQuit(() => linkRequestWatcher.stop())
