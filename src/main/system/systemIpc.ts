/*
 * Answers calls about the application, this computer's health, settings, messaging, client
 * location, preferences, the offline limit and required updates by passing them to the services
 * that do the work. A handler that takes an argument pairs a zod schema with a function through
 * `checked`; the others are bare arrows that ignore whatever arrives with the call. The table
 * keeps no state of its own.
 */
import { z } from 'zod'

import { checkOfflineLimit } from '#main/core/api/offlineLimit.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { updateRequired } from '#main/core/api/updateRequired.ts'
import { computerTroubles } from '#main/core/computerTroubles.ts'
import { notify, setBadge } from '#main/core/desktop/notify.ts'
import { computerPrefs } from '#main/core/settings/computerPrefs.ts'
import {
  clientLocationService,
  localSettingsService,
  messagingSettingsService,
  settingsService,
} from '#main/core/settings/settingsService.ts'
import { systemService } from '#main/core/settings/systemService.ts'
import { checked, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { ComputerPrefsPatch } from '#shared/account/computerPrefs.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'

import { computerHealth, repairDatabase } from './computerHealth.ts'
import { eraseLocalData } from './eraseLocalData.ts'
import { pageIsReadyToQuit } from './unsentEdits.ts'

/**
 * These areas are taken whole except for the preferences, where `recording` is left out, so the
 * table below has no entry for it.
 */
type Core = Pick<
  Areas,
  'system' | 'computerHealth' | 'settings' | 'messaging' | 'clientLocation' | 'offlineLimit' | 'updateRequired'
> & {
  // The calls pause their own keys while a shortcut is being recorded.
  computerPrefs: Omit<Areas['computerPrefs'], 'recording'>
}

/**
 * Asks for a record without naming its fields. Three patches share it: powered-by, local settings
 * and messaging.
 */
const anyRecord = recordOfType()
/**
 * A bare set of fields, not yet a `z.object`, so that it can stand alone in SETTINGS_GET_LOCAL and
 * be spread beside `patch` in SETTINGS_UPDATE_LOCAL.
 */
const person = { practiceId: z.string().optional(), userId: z.string().optional() }

export const systemHandlers: HandlersOf<Core> = {
  SYSTEM_GET_APP_INFO: () => systemService.getAppInfo(),
  SYSTEM_OPEN_EXTERNAL: checked(strings('url'), ({ url }) => systemService.openExternal(url)),
  SYSTEM_COPY_CLIPBOARD: checked(strings('text'), ({ text }) => systemService.copyToClipboard(text)),
  SYSTEM_TEST_NOTIFICATION: () => systemService.testNotification(),
  SYSTEM_GET_OPEN_AT_LOGIN: () => systemService.getOpenAtLogin(),
  SYSTEM_SET_OPEN_AT_LOGIN: checked(z.boolean(), (open) => systemService.setOpenAtLogin(open)),
  // The page's reply to the 'quitting' push. It ends the wait that holds up the quit, which
  // otherwise lasts 1500 ms; with no quit under way it changes nothing.
  SYSTEM_READY_TO_QUIT: () => pageIsReadyToQuit(),

  HEALTH_GET: () => computerTroubles.list(),
  // The recheck is awaited first, so the list returned is read after it has ended. HEALTH_GET
  // gives the list as it stands.
  HEALTH_RECHECK: async () => {
    await computerHealth.recheck()
    return computerTroubles.list()
  },
  HEALTH_REPAIR_DATABASE: () => repairDatabase(),
  HEALTH_CLOCK_OFFSET: () => serviceClock.offsetMs(),

  // The brand color and the caller ID name below may be null but not absent: `{ hex: null }` fits
  // the schema, `{}` doesn't.
  SETTINGS_GET_SNAPSHOT: () => settingsService.getSnapshot(),
  SETTINGS_SET_BRAND_COLOR: checked(z.object({ hex: z.string().nullable() }), ({ hex }) =>
    settingsService.setBrandColor(hex),
  ),
  SETTINGS_SET_POWERED_BY: checked(z.object({ patch: anyRecord }), ({ patch }) => settingsService.setPoweredBy(patch)),
  SETTINGS_SET_CALLER_ID_NAME: checked(z.object({ name: z.string().nullable() }), ({ name }) =>
    settingsService.setCallerIdName(name),
  ),
  SETTINGS_MEMBERSHIPS: () => settingsService.memberships(),
  SETTINGS_GET_ME: () => settingsService.getMe(),
  SETTINGS_BOOTSTRAP_PRACTICE: checked(strings('practice_name', 'practice_type'), (practice) =>
    settingsService.bootstrapPractice(practice),
  ),
  SETTINGS_COMPLETE_SETUP: checked(strings('signer_name'), (agreement) => settingsService.completeSetup(agreement)),
  SETTINGS_GET_LOCAL: checked(z.object(person), ({ practiceId, userId }) =>
    localSettingsService.get(practiceId, userId),
  ),
  SETTINGS_UPDATE_LOCAL: checked(z.object({ ...person, patch: anyRecord }), ({ practiceId, userId, patch }) =>
    localSettingsService.update(practiceId, userId, patch),
  ),
  SETTINGS_ERASE_LOCAL_DATA: () => eraseLocalData(),

  MESSAGING_GET: () => messagingSettingsService.get(),
  MESSAGING_SAVE: checked(z.object({ patch: anyRecord }), ({ patch }) => messagingSettingsService.save(patch)),
  MESSAGING_APPOINTMENT_REMINDERS: checked(strings('bookingId'), ({ bookingId }) =>
    messagingSettingsService.appointmentReminders(bookingId),
  ),

  CLIENT_LOCATION_GET: () => clientLocationService.get(),
  CLIENT_LOCATION_SAVE: checked(strings('mode'), ({ mode }) => clientLocationService.save(mode)),

  PREFS_GET: () => computerPrefs.get(),
  PREFS_UPDATE: checked(recordOfType<ComputerPrefsPatch>(), (patch) => computerPrefs.update(patch)),
  PREFS_SET_BADGE: checked(z.object({ count: z.number() }), ({ count }) => setBadge(count)),
  PREFS_TEST_NOTIFICATION: () =>
    notify({ kind: 'other', title: 'Kivo', body: 'Notifications are working.', evenWhenFocused: true }),

  OFFLINE_LIMIT_CHECK: () => checkOfflineLimit(),
  UPDATE_REQUIRED_GET: () => updateRequired.get(),
}
