import type { DesktopShell, Off } from './api.ts'

export type DeskEvent = 'suspend' | 'resume' | 'lock-screen' | 'unlock-screen'

/**
 * What the operating system shows, opens and knows. The real desk speaks to the desktop; the recording desk remembers
 * what it was asked for, so that a test can read and answer it.
 */
export interface Desk extends Pick<
  DesktopShell,
  | 'noticesSupported'
  | 'notify'
  | 'setTray'
  | 'hasTray'
  | 'openExternal'
  | 'shortcut'
  | 'openAtLogin'
  | 'registerSchemes'
  | 'setBadge'
> {
  /** Resolves once it is known what this desktop offers. */
  start: () => Promise<void>
  /** Null where the system doesn't tell. */
  idleSeconds: () => Promise<number | null>
  on: (event: DeskEvent, listener: () => void) => Off
  close: () => Promise<void>
}

/** What asks the person something, or takes what they hold. The browser draws it. */
export type Dialogs = Pick<
  DesktopShell,
  'ask' | 'showError' | 'printHtml' | 'chooseFiles' | 'chooseSavePath' | 'readClipboard' | 'writeClipboard'
>
