import { afterDelivery, asGiven, call, payloadOnly, push } from './define.ts'

export type UpdateChoice = 'now' | 'tonight' | 'later'

export interface UpdateRequiredState {
  required: boolean
  minVersion: string | null
}

export interface Membership {
  practice_id: string
  name: string
  brand_color: string | null
  role: string | null
}

export type OfflineLimit = { locked: false } | { locked: true; reason: string; message: string }

interface PersonHere {
  practiceId?: string
  userId?: string
}

export const system = {
  getAppInfo: call('SYSTEM_GET_APP_INFO'),
  openExternal: call('SYSTEM_OPEN_EXTERNAL', (url: string) => ({ url })).gives<void>(
    'links on the sign-in, terms and help screens',
  ),
  copyToClipboard: call('SYSTEM_COPY_CLIPBOARD', (text: string) => ({ text })).gives<void>(
    'help with signing in copies the diagnostics',
  ),
  testNotification: call('SYSTEM_TEST_NOTIFICATION'),
  getOpenAtLogin: call('SYSTEM_GET_OPEN_AT_LOGIN'),
  setOpenAtLogin: call('SYSTEM_SET_OPEN_AT_LOGIN', asGiven<boolean>),
  onNavigate: push('navigate', afterDelivery<string>),
}

export const updater = {
  getStatus: call('UPDATER_GET_STATUS').gives<unknown>('updates install while locked'),
  checkForUpdates: call('UPDATER_CHECK').gives<unknown>('updates install while locked'),
  installUpdate: call('UPDATER_INSTALL').gives<unknown>('updates install while locked'),
  choose: call('UPDATER_CHOOSE', asGiven<UpdateChoice>).gives<void>('updates install while locked'),
  cancelSchedule: call('UPDATER_CANCEL_SCHEDULE').gives<void>(),
  onStatus: push('UPDATER_STATUS', afterDelivery<unknown>),
}

export const updateRequired = {
  get: call('UPDATE_REQUIRED_GET').gives<UpdateRequiredState>('a build that is too old stops before anything else'),
  onChange: push('UPDATE_REQUIRED_CHANGED', payloadOnly<UpdateRequiredState>),
}

export const settings = {
  getSnapshot: call('SETTINGS_GET_SNAPSHOT'),
  setBrandColor: call('SETTINGS_SET_BRAND_COLOR', (hex: string | null) => ({ hex })),
  setPoweredBy: call('SETTINGS_SET_POWERED_BY', (patch: unknown) => ({ patch })),
  setCallerIdName: call('SETTINGS_SET_CALLER_ID_NAME', (name: string | null) => ({ name })),
  memberships: call('SETTINGS_MEMBERSHIPS').gives<Membership[]>(),
  getMe: call('SETTINGS_GET_ME').gives<unknown>('the person’s own profile decides on the welcome steps'),
  bootstrapPractice: call('SETTINGS_BOOTSTRAP_PRACTICE', asGiven<unknown>),
  acceptBaa: call('SETTINGS_ACCEPT_BAA', asGiven<unknown>),
  completeSetup: call('SETTINGS_COMPLETE_SETUP', asGiven<unknown>),
  getLocalSettings: call('SETTINGS_GET_LOCAL', (person: PersonHere = {}) => person).gives<unknown>(
    'tours and window of this computer',
  ),
  updateLocalSettings: call('SETTINGS_UPDATE_LOCAL', asGiven<unknown>),
  clearCache: call('SETTINGS_CLEAR_CACHE'),
  eraseLocalData: call('SETTINGS_ERASE_LOCAL_DATA'),
}

export const messaging = {
  get: call('MESSAGING_GET'),
  save: call('MESSAGING_SAVE', (patch: unknown) => ({ patch })),
  appointmentReminders: call('MESSAGING_APPOINTMENT_REMINDERS', (bookingId: string) => ({ bookingId })),
}

export const clientLocation = {
  get: call('CLIENT_LOCATION_GET'),
  save: call('CLIENT_LOCATION_SAVE', (mode: unknown) => ({ mode })),
}

export const computerPrefs = {
  get: call('PREFS_GET').gives<unknown>('ringtone and quiet hours of this computer'),
  update: call('PREFS_UPDATE', asGiven<unknown>),
  testNotification: call('PREFS_TEST_NOTIFICATION').gives<boolean>(),
  setBadge: call('PREFS_SET_BADGE', (count: number) => ({ count })).gives<number>(),
  recording: call('PREFS_SHORTCUT_RECORDING', (on: boolean) => ({ on })).gives<void>(),
  onChange: push('computer-prefs', payloadOnly<unknown>),
}

export const offlineLimit = {
  check: call('OFFLINE_LIMIT_CHECK').gives<OfflineLimit>(),
}
