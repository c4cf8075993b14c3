import type { PayloadOf, PushName } from '#shared/ipcChannels/define.ts'
import { channelOf } from '#shared/ipcChannels/define.ts'
import type { Areas } from '#shared/ipcChannels/index.ts'
import type { ShellWindow, WindowRole } from '#shell/api.ts'

import { runtime } from './runtime.ts'

type Name = PushName<Areas>
type Payload<N extends Name> = PayloadOf<Areas, N> extends undefined ? [] : [payload: PayloadOf<Areas, N>]

function send(windows: (ShellWindow | null)[], name: Name, payload: unknown[]): void {
  for (const window of windows) if (window && !window.destroyed) window.send(channelOf(name), ...payload)
}

/** Sends events to the screens. Store the data first, then push. */
export const push = {
  toAll: <N extends Name>(name: N, ...payload: Payload<N>) => send(runtime().shell.windows(), name, payload),
  toMain: <N extends Name>(name: N, ...payload: Payload<N>) => send([runtime().shell.windowOf('main')], name, payload),
  /** To every window but those of one role: what the call card asks for is done by the others. */
  toOthers: <N extends Name>(role: WindowRole, name: N, ...payload: Payload<N>) =>
    send(
      runtime()
        .shell.windows()
        .filter((window) => window.role !== role),
      name,
      payload,
    ),
}
