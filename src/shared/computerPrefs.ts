/** What belongs to this computer rather than to the person or the practice. */
export interface ComputerPrefs {
  notifications: {
    enabled: boolean
    missed: boolean
    texts: boolean
    secure_chat: boolean
    website_chats: boolean
    forms: boolean
    faxes: boolean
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

export type ShortcutAction = 'search' | 'call' | 'answer' | 'decline' | 'mute' | 'hold' | 'end'

type Within<T> = { [K in keyof T]?: T[K] extends unknown[] ? T[K] : T[K] extends object ? Within<T[K]> : T[K] }

/** Any part of the preferences; what it leaves out stays. */
export type ComputerPrefsPatch = Within<ComputerPrefs>
