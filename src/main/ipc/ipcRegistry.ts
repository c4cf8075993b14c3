import type { DesktopShell, Sender } from '#shell/api.ts'

/** The argument is whatever the page sent. */
export type IpcHandler = (from: Sender, argument: unknown) => unknown

/** Where handlers are registered. A guard replaces `handle` by one that wraps every later handler. */
export interface IpcRegistry {
  handle: (channel: string, handler: IpcHandler) => void
}

export function createIpcRegistry(shell: Pick<DesktopShell, 'handle'>): IpcRegistry {
  return { handle: (channel, handler) => shell.handle(channel, handler) }
}
