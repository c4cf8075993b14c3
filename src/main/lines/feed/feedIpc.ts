/*
 * Answers the line sync channels by handing each call to `lineSyncService`; only `LINE_SYNC` takes
 * input, a `lineId` that passes through `checked` first.
 */
import { checked, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { lineSync } from '#shared/ipcChannels/lines.ts'

import { lineSyncService } from './lineSyncService.ts'

export const feedHandlers: HandlersOf<{ lineSync: typeof lineSync }> = {
  LINE_SYNC: checked(strings('lineId'), ({ lineId }) => lineSyncService.sync(lineId)),
  LINE_SYNC_ALL: () => lineSyncService.syncAll(),
  LINE_SYNC_STATE: () => lineSyncService.state(),
}
