import { monitorEventLoopDelay } from 'node:perf_hooks'

import type { DesktopShell, WindowRole, WindowState } from '#shell/api.ts'
import type { RecordingDesk } from '#shell/recordingDesk.ts'

const keychain = async () => (await import('#shell/os/keychainAccess.ts')).keychainAccess

/** The operations with which a test observes and controls the application's desktop. */
export function deskOperations(desk: RecordingDesk, shell: DesktopShell) {
  const delays = monitorEventLoopDelay({ resolution: 2 })
  const windowOf = (role: WindowRole) => {
    const window = shell.windowOf(role)
    if (!window) throw new Error(`There is no ${role} window`)
    return window
  }
  return {
    ...desk.person,
    recorded: () => desk.recorded,
    windows: () =>
      Promise.all(
        shell.windows().map(async (window) => ({
          role: window.role,
          visible: window.visible,
          focused: window.focused,
          url: window.url,
          bounds: await window.bounds(),
          state: await window.state(),
        })),
      ),
    isVisible: (role: WindowRole) => shell.windowOf(role)?.visible === true,
    show: (role: WindowRole) => windowOf(role).show(),
    setState: (role: WindowRole, state: WindowState) => windowOf(role).setState(state),
    /** The longest time for which the main process was held up since this was last asked, in ms. */
    longestBlock: () => {
      const longest = delays.max / 1e6
      delays.reset()
      delays.enable()
      return longest
    },
    quit: () => shell.quit(),
    removeSecret: async (account: string) => (await keychain()).delete('ZivoRiri', account),
    /** What the system's keychain holds for Kivo. */
    secretNames: async () => (await (await keychain()).list('ZivoRiri')).map(({ account }) => account),
  }
}

export type DeskOperations = ReturnType<typeof deskOperations>
