import type { ComputerPrefs, ComputerPrefsPatch } from '#shared/account/computerPrefs.ts'
import type { ComputerTrouble } from '#shared/account/computerTrouble.ts'
import type { UpdateChoice, UpdateStatus } from '#shared/account/updates.ts'
import type { MessagingSettings, ReminderSettings } from '#shared/messages/messagingSettings.ts'
import type { PoweredBy } from '#shared/practice/poweredBy.ts'
import type { Newest } from '#shared/values/newest.ts'

import { afterDelivery, asGiven, call, nothing, payloadOnly, push } from './define.ts'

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

export interface AppInfo {
  appVersion: string
  apiBaseUrl: string
  platform: string
  arch: string
  osArch: string
  /** What Windows says of its processor; nothing elsewhere. */
  processorArch?: string
  processorArchWow64?: string
}

export interface LocalSettings {
  ui: { theme_mode: string } & Record<string, unknown>
  local: { auto_lock_minutes: number; debug_logs_enabled: boolean } & Record<string, unknown>
  tours: { welcome_prompt_dismissed: boolean } & Record<string, unknown>
}

type LocalSettingsPatch = { [Section in keyof LocalSettings]?: Partial<LocalSettings[Section]> }

export interface CallerIdSync {
  set: number
  failed: number
  toll_free: number
  /** Whoever is called from these may still see another name. */
  failed_lines: { line_id: string; display_name: string | null; telnyx_number: string | null }[]
}

export type SaveAnswer = { ok: true } | { ok: false; code: string; message: string }
export type CallerIdAnswer =
  | { ok: true; caller_id: CallerIdSync | null }
  | { ok: false; status: number; code: string; message: string }

export type ClientLocationMode = 'full' | 'city_state' | 'virtual'

export interface ClientLocation {
  mode: ClientLocationMode
  is_set: boolean
  can_edit: boolean
}

export type ClientLocationAnswer =
  | { ok: true; settings: ClientLocation }
  | { ok: false; message: string; code?: string }

export interface NewPractice {
  practice_name: string
  practice_type: string
}

type MessagingPatch = Partial<Pick<MessagingSettings, 'quiet_hours' | 'link_previews'>> & {
  /** Only what changes. */
  reminders?: Partial<ReminderSettings>
}
/** The code is "UNKNOWN" for a change that may have been stored. */
export type MessagingAnswer = { ok: true; settings: MessagingSettings } | { ok: false; message: string; code?: string }

interface PersonHere {
  practiceId?: string
  userId?: string
}

export const system = {
  getAppInfo: call('SYSTEM_GET_APP_INFO').gives<AppInfo>(),
  openExternal: call('SYSTEM_OPEN_EXTERNAL', (url: string) => ({ url })).gives<void>(
    'links on the sign-in, terms and help screens',
  ),
  copyToClipboard: call('SYSTEM_COPY_CLIPBOARD', (text: string) => ({ text })).gives<void>(
    'help with signing in copies the diagnostics',
  ),
  testNotification: call('SYSTEM_TEST_NOTIFICATION').gives<{ ok: true; shown: boolean }>(),
  getOpenAtLogin: call('SYSTEM_GET_OPEN_AT_LOGIN').gives<boolean>(),
  setOpenAtLogin: call('SYSTEM_SET_OPEN_AT_LOGIN', asGiven<boolean>).gives<boolean>(),
  onNavigate: push('navigate', afterDelivery<string>),
  /** The page can't tell by itself: it runs on as if visible, for the sake of its calls. */
  onWindowClosed: push('window-closed', nothing),
  /** Kivo quits as soon as the page answers, or shortly after. */
  onQuitting: push('quitting', nothing),
  readyToQuit: call('SYSTEM_READY_TO_QUIT').gives<void>('Kivo also quits while it is locked'),
}

export const computerHealth = {
  get: call('HEALTH_GET').gives<ComputerTrouble[]>('a fault of this computer can be why nobody can sign in'),
  /** Resolves with what is still wrong. */
  recheck: call('HEALTH_RECHECK').gives<ComputerTrouble[]>('a fault of this computer can be why nobody can sign in'),
  repairDatabase: call('HEALTH_REPAIR_DATABASE').gives<void>('it does nothing unless the database is damaged'),
  /** How far the service's clock is ahead of this computer's, in milliseconds. */
  clockOffset: call('HEALTH_CLOCK_OFFSET').gives<number>(),
  onChange: push('computer-health', payloadOnly<ComputerTrouble[]>),
}

export const updater = {
  getStatus: call('UPDATER_GET_STATUS').gives<UpdateStatus>('updates install while locked'),
  checkForUpdates: call('UPDATER_CHECK').gives<UpdateStatus>('updates install while locked'),
  installUpdate: call('UPDATER_INSTALL').gives<void>('updates install while locked'),
  choose: call('UPDATER_CHOOSE', asGiven<UpdateChoice>).gives<void>('updates install while locked'),
  cancelSchedule: call('UPDATER_CANCEL_SCHEDULE').gives<void>(),
  onStatus: push('UPDATER_STATUS', afterDelivery<UpdateStatus>),
}

export const updateRequired = {
  get: call('UPDATE_REQUIRED_GET').gives<UpdateRequiredState>('a build that is too old stops before anything else'),
  onChange: push('UPDATE_REQUIRED_CHANGED', payloadOnly<UpdateRequiredState>),
}

export const settings = {
  getSnapshot: call('SETTINGS_GET_SNAPSHOT'),
  setBrandColor: call('SETTINGS_SET_BRAND_COLOR', (hex: string | null) => ({ hex })).gives<SaveAnswer>(),
  setPoweredBy: call('SETTINGS_SET_POWERED_BY', (patch: Partial<PoweredBy>) => ({ patch })).gives<SaveAnswer>(),
  setCallerIdName: call('SETTINGS_SET_CALLER_ID_NAME', (name: string | null) => ({ name })).gives<CallerIdAnswer>(),
  memberships: call('SETTINGS_MEMBERSHIPS').gives<Membership[]>(),
  getMe: call('SETTINGS_GET_ME').gives<unknown>('the person’s own profile decides on the welcome steps'),
  bootstrapPractice: call('SETTINGS_BOOTSTRAP_PRACTICE', asGiven<NewPractice>).gives<{ ok: true }>(),
  completeSetup: call('SETTINGS_COMPLETE_SETUP', asGiven<{ signer_name: string }>).gives<{ ok: true }>(),
  getLocalSettings: call('SETTINGS_GET_LOCAL', (person: PersonHere = {}) => person).gives<LocalSettings>(
    'tours and window of this computer',
  ),
  updateLocalSettings: call(
    'SETTINGS_UPDATE_LOCAL',
    asGiven<PersonHere & { patch: LocalSettingsPatch }>,
  ).gives<LocalSettings>(),
  eraseLocalData: call('SETTINGS_ERASE_LOCAL_DATA').gives<{ removedFromAccount: boolean | null }>(),
}

export const messaging = {
  get: call('MESSAGING_GET').gives<MessagingSettings | null>(),
  save: call('MESSAGING_SAVE', (patch: Newest<MessagingPatch>) => ({ patch })).gives<MessagingAnswer>(),
  appointmentReminders: call('MESSAGING_APPOINTMENT_REMINDERS', (bookingId: string) => ({ bookingId })).gives<
    unknown[] | null
  >(),
}

export const clientLocation = {
  get: call('CLIENT_LOCATION_GET').gives<ClientLocation | null>(),
  save: call('CLIENT_LOCATION_SAVE', (mode: ClientLocationMode) => ({ mode })).gives<ClientLocationAnswer>(),
}

export const computerPrefs = {
  get: call('PREFS_GET').gives<ComputerPrefs>('ringtone and quiet hours of this computer'),
  update: call('PREFS_UPDATE', asGiven<ComputerPrefsPatch>).gives<ComputerPrefs>(),
  testNotification: call('PREFS_TEST_NOTIFICATION').gives<boolean>(),
  setBadge: call('PREFS_SET_BADGE', (count: number) => ({ count })).gives<number>(),
  recording: call('PREFS_SHORTCUT_RECORDING', (on: boolean) => ({ on })).gives<void>(),
  onChange: push('computer-prefs', payloadOnly<ComputerPrefs>),
}

export const offlineLimit = {
  check: call('OFFLINE_LIMIT_CHECK').gives<OfflineLimit>(),
}
