import { recordOf, textsIn } from '#shared/values/read.ts'

/** The kinds of notices that can be switched off alone. */
interface NoticeSwitches {
  missed: boolean
  texts: boolean
  secure_chat: boolean
  website_chats: boolean
  forms: boolean
  faxes: boolean
}

export type SwitchedNotice = keyof NoticeSwitches

/** What belongs to this computer rather than to the person or the practice. */
export interface ComputerPrefs {
  notifications: NoticeSwitches & {
    enabled: boolean
    team_chat: 'all' | 'dms' | 'off'
    lines_off: string[]
    /** Local times such as "22:00"; the end may lie on the next day. */
    quiet: { enabled: boolean; start: string; end: string }
    show_names: boolean
  }
  sounds: {
    ringtone: 'kivo' | 'classic' | 'soft' | 'chime'
    /** "same" as calls, the computer's "default", or a device's name. */
    ring_device: string
    /** From 0 to 1. */
    volume: number
    notification_sound: boolean
  }
  shortcuts: {
    keys: Record<ShortcutAction, string>
    /** Whether the keys for calls work in other applications too. */
    background: boolean
  }
  lock_minutes: number
  updates: { auto_overnight: boolean }
}

/** They only work during a call. */
export const CALL_SHORTCUTS = ['answer', 'decline', 'mute', 'hold', 'end'] as const
export type CallShortcut = (typeof CALL_SHORTCUTS)[number]

export type ShortcutAction = 'search' | 'call' | CallShortcut

type Within<T> = { [K in keyof T]?: T[K] extends unknown[] ? T[K] : T[K] extends object ? Within<T[K]> : T[K] }

/** Any part of the preferences; what it leaves out stays. */
export type ComputerPrefsPatch = Within<ComputerPrefs>

export type NotificationPrefs = ComputerPrefs['notifications']

export const DEFAULT_SHORTCUTS: Readonly<Record<ShortcutAction, string>> = {
  search: 'CmdOrCtrl+K',
  call: 'CmdOrCtrl+D',
  answer: 'CmdOrCtrl+Shift+A',
  decline: 'CmdOrCtrl+Shift+X',
  mute: 'CmdOrCtrl+Shift+M',
  hold: 'CmdOrCtrl+Shift+H',
  end: 'CmdOrCtrl+Shift+E',
}

export const LOCK_MINUTES_OPTIONS = [5, 15, 30, 60] as const
const DEFAULT_LOCK_MINUTES = 30
export const MAX_LOCK_MINUTES = 60

export const DEFAULT_PREFS: ComputerPrefs = {
  notifications: {
    enabled: true,
    missed: true,
    texts: true,
    secure_chat: true,
    website_chats: true,
    forms: true,
    faxes: true,
    team_chat: 'dms',
    lines_off: [],
    quiet: { enabled: false, start: '22:00', end: '07:00' },
    show_names: false,
  },
  sounds: { ringtone: 'kivo', ring_device: 'same', volume: 0.7, notification_sound: true },
  shortcuts: { keys: DEFAULT_SHORTCUTS, background: true },
  lock_minutes: DEFAULT_LOCK_MINUTES,
  updates: { auto_overnight: true },
}

export function normalizeLockMinutes(value: unknown): number {
  if (LOCK_MINUTES_OPTIONS.some((option) => option === value)) return Number(value)
  return typeof value === 'number' && Number.isFinite(value) && value > MAX_LOCK_MINUTES
    ? MAX_LOCK_MINUTES
    : DEFAULT_LOCK_MINUTES
}

/** Lays a patch, or what a file holds, over the preferences. Only the sections above are kept. */
export function mergePrefs(base: ComputerPrefs, patch: unknown): ComputerPrefs {
  const given = recordOf(patch)
  return {
    notifications: overlay(base.notifications, given.notifications, DEFAULT_PREFS.notifications),
    sounds: overlay(base.sounds, given.sounds, DEFAULT_PREFS.sounds),
    shortcuts: overlay(base.shortcuts, given.shortcuts, DEFAULT_PREFS.shortcuts),
    lock_minutes: typeof given.lock_minutes === 'number' ? given.lock_minutes : base.lock_minutes,
    updates: overlay(base.updates, given.updates, DEFAULT_PREFS.updates),
  }
}

/** Unknown fields pass through; a value of the wrong type keeps the previous one. */
function overlay<Section extends object>(base: Section, patch: unknown, defaults: object): Section {
  const present = recordOf(base)
  const kinds = recordOf(defaults)
  const changes = Object.entries(recordOf(patch)).map(([name, value]): [string, unknown] => {
    const kind = kinds[name]
    if (Array.isArray(kind)) {
      return [name, Array.isArray(value) ? textsIn(value) : present[name]]
    }
    if (typeof kind === 'object' && kind) return [name, overlay(recordOf(present[name]), value, kind)]
    return [name, kind === undefined || typeof value === typeof kind ? value : present[name]]
  })
  return { ...base, ...Object.fromEntries(changes) }
}
