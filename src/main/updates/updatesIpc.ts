import { z } from 'zod'

import { checked, type HandlersOf } from '#main/ipc/handlers.ts'
import type { updater } from '#shared/ipcChannels/core.ts'

import { updatesService } from './updatesService.ts'

export const updateHandlers: HandlersOf<{ updater: typeof updater }> = {
  UPDATER_GET_STATUS: () => updatesService().getStatus(),
  UPDATER_CHECK: () => updatesService().checkForUpdates(),
  UPDATER_INSTALL: () => updatesService().installUpdate(),
  UPDATER_CHOOSE: checked(z.enum(['now', 'tonight', 'later']), (choice) => updatesService().chooseUpdate(choice)),
  UPDATER_CANCEL_SCHEDULE: () => updatesService().cancelSchedule(),
}
