import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { updater } from '#shared/ipcChannels/core.ts'
import { oneOf } from '#shared/read.ts'

import { updatesService } from './updatesService.ts'

export const updateHandlers: HandlersOf<{ updater: typeof updater }> = {
  UPDATER_GET_STATUS: () => updatesService().getStatus(),
  UPDATER_CHECK: () => updatesService().checkForUpdates(),
  UPDATER_INSTALL: () => updatesService().installUpdate(),
  UPDATER_CHOOSE: (choice) => {
    const known = oneOf(['now', 'tonight', 'later'], choice)
    if (known) updatesService().chooseUpdate(known)
  },
  UPDATER_CANCEL_SCHEDULE: () => updatesService().cancelSchedule(),
}
