/*
 * Installs a runtime for tests in which nothing leaves the process: messages to either window land
 * in one shared list, in the order they were sent. The caller gets that list and the two windows
 * back, to check what was sent or to change a window's state.
 */
import { tmpdir } from 'node:os'

import type { DesktopShell, ShellWindow, StringEncryption, WindowRole } from '#shell/api.ts'

import { installRuntime, type Runtime } from './runtime.ts'

/** A runtime with a fake main window and call card, which record what they are sent. A test can override the rest. */
export function installTestRuntime({ shell, ...parts }: Partial<Omit<Runtime, 'shell'>> & { shell?: object } = {}) {
  const sent: { to: WindowRole; channel: string; payload: unknown[] }[] = []
  const windowOf = (role: WindowRole) =>
    ({
      role,
      destroyed: false,
      focused: false,
      // Notes the role with each message, since both windows write to the same list.
      send: (channel: string, ...payload: unknown[]) => void sent.push({ to: role, channel, payload }),
    }) as Partial<ShellWindow> as ShellWindow
  const windows = [windowOf('main'), windowOf('card')]

  installRuntime({
    packaged: false,
    relaunch: () => {},
    platform: 'linux',
    arch: 'x64',
    version: '1.0.0',
    args: [],
    userData: tmpdir(),
    temp: tmpdir(),
    resources: tmpdir(),
    stringEncryption: {} as StringEncryption,
    now: () => Date.now(),
    exit: () => {},
    ...parts,
    shell: {
      // The caller's `shell` is spread after these defaults, so it replaces single members and
      // leaves the others in place.
      windows: () => windows,
      windowOf: (role: WindowRole) => windows.find((window) => window.role === role) ?? null,
      closeDialogs: async () => {},
      ...shell,
    } as Partial<DesktopShell> as DesktopShell,
  })
  return { sent, windows }
}
