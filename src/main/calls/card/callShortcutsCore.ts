import { shortError, warnOf, type LogEvent } from '#main/core/logEvent.ts'
import { CALL_SHORTCUTS, type CallShortcut, type ComputerPrefs } from '#shared/account/computerPrefs.ts'
import { isRingingHere, isRunning, type ActiveCall } from '#shared/calls/calls.ts'
import { oneMoreRun } from '#shared/values/oneMoreRun.ts'

import type { CallWindowAction } from './page/cardState.ts'

/** Long enough for the focus to arrive at another of Kivo's windows. */
const FOCUS_SETTLES_MS = 50

/** The card action that a shortcut stands for in the call's present status. */
export function callActionFor(action: CallShortcut, call: ActiveCall | null): CallWindowAction | null {
  if (!isRunning(call)) return null
  const { status } = call
  if (action === 'answer') return isRingingHere(call) ? 'answer' : null
  if (action === 'decline') return status === 'ringing' ? 'decline' : null
  if (action === 'end') return isRingingHere(call) ? null : 'decline'
  return status === 'active' || status === 'held' ? action : null
}

export interface CallShortcutsDeps {
  shortcuts: () => ComputerPrefs['shortcuts']
  /** Null when another application holds the keys; rejects when they can't be read. */
  register: (keys: string, pressed: () => void) => Promise<(() => void) | null>
  appIsFocused: () => boolean
  activeCall: () => ActiveCall | null
  runCallAction: (action: CallWindowAction) => Promise<void>
  warn: LogEvent
}

/** Holds the system-wide call keys, but only during a call: the rest of the day they belong to other applications. */
export function createCallShortcuts({ shortcuts, register, warn, ...deps }: CallShortcutsDeps) {
  const registered: (() => void)[] = []
  let onCall = false
  let paused = false

  function pressed(shortcut: CallShortcut): void {
    const action = callActionFor(shortcut, deps.activeCall())
    if (action) void deps.runCallAction(action)
  }

  const apply = oneMoreRun(async () => {
    for (const giveBack of registered.splice(0)) giveBack()
    if (!onCall || paused) return
    const { keys, background } = shortcuts()
    if (!background && !deps.appIsFocused()) return
    for (const action of CALL_SHORTCUTS.filter((one) => keys[one])) {
      try {
        const giveBack = await register(keys[action], () => pressed(action))
        if (giveBack) registered.push(giveBack)
        else warn('call_shortcut_taken', { action })
      } catch (error) {
        warn('call_shortcut_invalid', { action, error: shortError(error) })
      }
    }
  })
  const refresh = () => void apply().catch(warnOf(warn, 'call_shortcuts_failed'))

  return {
    refresh,
    setOnCall(now: boolean): void {
      if (now === onCall) return
      onCall = now
      refresh()
    },
    /** While the settings record new keys, the old ones must not fire. */
    setPaused(now: boolean): void {
      paused = now
      refresh()
    },
    focusChanged: (focused: boolean): void => {
      if (onCall && !shortcuts().background) setTimeout(refresh, focused ? 0 : FOCUS_SETTLES_MS)
    },
  }
}
