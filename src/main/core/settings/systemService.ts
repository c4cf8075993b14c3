/*
 * Answers what the app asks about the computer it runs on: versions and architecture, links,
 * clipboard, start at login and a test notification. Most of it goes through the runtime, which is
 * looked up on each call.
 */
import { arch as osArch } from 'node:os'

import { apiBaseUrl } from '#main/core/api/apiClient.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { openExternalLink } from '#main/core/desktop/openExternalLink.ts'
import { runtime } from '#main/core/runtime.ts'
import type { AppInfo } from '#shared/ipcChannels/core.ts'

export const systemService = {
  getAppInfo: (): AppInfo => {
    const { version, platform, arch } = runtime()
    // Windows sets the second variable only for a process running under WOW64, so its key is often
    // absent from the result.
    const { PROCESSOR_ARCHITECTURE: processorArch, PROCESSOR_ARCHITEW6432: processorArchWow64 } = process.env
    return {
      appVersion: version,
      apiBaseUrl,
      platform,
      arch,
      osArch: osArch(),
      ...(platform === 'win32' && processorArch ? { processorArch } : {}),
      ...(platform === 'win32' && processorArchWow64 ? { processorArchWow64 } : {}),
    }
  },
  openExternal: async (url: unknown): Promise<void> => {
    // A blocked link rejects, so the caller can't mistake it for an opened one.
    if ((await openExternalLink(url, { source: 'app' })) === 'blocked') throw new Error('Blocked external URL')
  },
  copyToClipboard: (text: string) => runtime().shell.writeClipboard(text),
  getOpenAtLogin: () => runtime().shell.openAtLogin(),
  setOpenAtLogin: async (open: boolean) => {
    const { shell } = runtime()
    await shell.openAtLogin(open)
    // Read back after setting, so the caller learns the state that holds now, which may differ
    // from the one requested.
    return shell.openAtLogin()
  },
  testNotification: () => ({
    ok: true as const,
    shown: notify({
      kind: 'other',
      title: 'Kivo',
      body: 'If you see this, desktop notifications work.',
      evenWhenFocused: true,
    }),
  }),
}
