import type { DesktopShell, Off } from './api.ts'

export type DeskEvent = 'suspend' | 'resume' | 'lock-screen' | 'unlock-screen'

/**
 * The operating system's desktop services. The real desk talks to the desktop; the recording desk records each request,
 * so that a test can inspect and answer it.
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
  | 'forgetScheme'
  | 'setBadge'
> {
  /** Resolves once it is known what this desktop offers. */
  start: () => Promise<void>
  /** Null where the system doesn't tell. */
  idleSeconds: () => Promise<number | null>
  on: (event: DeskEvent, listener: () => void) => Off
  close: () => Promise<void>
}

/** Dialogs and the clipboard. */
export type Dialogs = Pick<
  DesktopShell,
  | 'ask'
  | 'showError'
  | 'printHtml'
  | 'chooseFiles'
  | 'chooseSavePath'
  | 'closeDialogs'
  | 'readClipboard'
  | 'writeClipboard'
>
