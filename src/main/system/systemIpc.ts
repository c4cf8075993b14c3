import { checkOfflineLimit } from '#main/core/api/offlineLimit.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { updateRequired } from '#main/core/api/updateRequired.ts'
import { computerTroubles } from '#main/core/computerTroubles.ts'
import { notify, setBadge } from '#main/core/desktop/notify.ts'
import { runtime } from '#main/core/runtime.ts'
import { computerPrefs } from '#main/core/settings/computerPrefs.ts'
import {
  clientLocationService,
  localSettingsService,
  messagingSettingsService,
  settingsService,
} from '#main/core/settings/settingsService.ts'
import { systemService } from '#main/core/settings/systemService.ts'
import { cutText, type HandlersOf } from '#main/ipc/handlers.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'
import { recordOf, textOf } from '#shared/read.ts'

import { computerHealth, repairDatabase } from './computerHealth.ts'
import { eraseLocalData } from './eraseLocalData.ts'
import { pageIsReadyToQuit } from './unsentEdits.ts'

type Core = Pick<
  Areas,
  'system' | 'computerHealth' | 'settings' | 'messaging' | 'clientLocation' | 'offlineLimit' | 'updateRequired'
> & {
  // The calls pause their own keys while a shortcut is being recorded.
  computerPrefs: Omit<Areas['computerPrefs'], 'recording'>
}

export const systemHandlers: HandlersOf<Core> = {
  SYSTEM_GET_APP_INFO: () => systemService.getAppInfo(),
  SYSTEM_OPEN_EXTERNAL: ({ url }) => systemService.openExternal(url),
  SYSTEM_COPY_CLIPBOARD: ({ text }) => systemService.copyToClipboard(textOf(text)),
  SYSTEM_TEST_NOTIFICATION: () => systemService.testNotification(),
  SYSTEM_GET_OPEN_AT_LOGIN: () => systemService.getOpenAtLogin(),
  SYSTEM_SET_OPEN_AT_LOGIN: (open) => systemService.setOpenAtLogin(open === true),
  SYSTEM_READY_TO_QUIT: () => pageIsReadyToQuit(),

  HEALTH_GET: () => computerTroubles.list(),
  HEALTH_RECHECK: async () => {
    await computerHealth.recheck()
    return computerTroubles.list()
  },
  HEALTH_REPAIR_DATABASE: () => repairDatabase(),
  HEALTH_CLOCK_OFFSET: () => serviceClock.offsetMs(),

  SETTINGS_GET_SNAPSHOT: () => settingsService.getSnapshot(),
  SETTINGS_SET_BRAND_COLOR: ({ hex }) => settingsService.setBrandColor(hex ?? null),
  SETTINGS_SET_POWERED_BY: ({ patch }) => settingsService.setPoweredBy(patch),
  SETTINGS_SET_CALLER_ID_NAME: ({ name }) => settingsService.setCallerIdName(cutText(name, 200, null)),
  SETTINGS_MEMBERSHIPS: () => settingsService.memberships(),
  SETTINGS_GET_ME: () => settingsService.getMe(),
  SETTINGS_BOOTSTRAP_PRACTICE: (practice) => settingsService.bootstrapPractice(practice),
  SETTINGS_ACCEPT_BAA: (agreement) => settingsService.acceptBaa(agreement),
  SETTINGS_COMPLETE_SETUP: (agreement) => settingsService.completeSetup(agreement),
  SETTINGS_GET_LOCAL: ({ practiceId, userId }) => localSettingsService.get(practiceId, userId),
  SETTINGS_UPDATE_LOCAL: ({ practiceId, userId, patch }) => localSettingsService.update(practiceId, userId, patch),
  SETTINGS_CLEAR_CACHE: async () => {
    const { shell } = runtime()
    await shell.clearData('cache')
    await shell.clearData('all')
  },
  SETTINGS_ERASE_LOCAL_DATA: () => eraseLocalData(),

  MESSAGING_GET: () => messagingSettingsService.get(),
  MESSAGING_SAVE: ({ patch }) => messagingSettingsService.save(patch),
  MESSAGING_APPOINTMENT_REMINDERS: ({ bookingId }) => messagingSettingsService.appointmentReminders(bookingId),

  CLIENT_LOCATION_GET: () => clientLocationService.get(),
  CLIENT_LOCATION_SAVE: ({ mode }) => clientLocationService.save(mode),

  PREFS_GET: () => computerPrefs.get(),
  PREFS_UPDATE: (patch) => computerPrefs.update(recordOf(patch)),
  PREFS_SET_BADGE: ({ count }) => setBadge(count),
  PREFS_TEST_NOTIFICATION: () =>
    notify({ kind: 'other', title: 'Kivo', body: 'Notifications are working.', evenWhenFocused: true }),

  OFFLINE_LIMIT_CHECK: () => checkOfflineLimit(),
  UPDATE_REQUIRED_GET: () => updateRequired.get(),
}
