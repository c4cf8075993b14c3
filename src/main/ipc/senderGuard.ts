import { isAppPageUrl } from '#main/core/desktop/appPage.ts'
import type { Sender } from '#shell/api.ts'

import type { IpcRegistry } from './ipcRegistry.ts'

type Log = (event: string, meta: Record<string, unknown>) => void

/** Only the screens themselves. A frame within them reaches no channel at all: the shell gives it no bridge. */
export function isTrustedIpcSender({ url }: Sender): boolean {
  return isAppPageUrl(url)
}

export function guardIpcHandle(registry: IpcRegistry, warn: Log): void {
  const { handle } = registry
  registry.handle = (channel, handler) =>
    handle(channel, (from, argument) => {
      if (isTrustedIpcSender(from)) return handler(from, argument)
      warn('ipc_untrusted_sender', { channel })
      throw new Error('Untrusted sender')
    })
}
