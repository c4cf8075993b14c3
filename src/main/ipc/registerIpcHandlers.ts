import { shortError } from '#main/core/logEvent.ts'
import { runtime } from '#main/core/runtime.ts'
import { IPC, declared } from '#shared/ipcChannels/declared.ts'
import { recordOf, textOf } from '#shared/values/read.ts'
import type { Sender } from '#shell/api.ts'

import { listenForCallTraces } from './callTrace.ts'
import type { IpcHandler, IpcRegistry } from './ipcRegistry.ts'
import { installPlaintextGate } from './plaintextGate.ts'

export type HandlerTable = Readonly<Record<string, (argument: never, from: Sender, channel: string) => unknown>>

export interface GateQuestions {
  /** Whether the person has opened the keys, or there is nothing that they protect. */
  mayRead: () => Promise<boolean>
  idleLocked: () => Promise<boolean>
}

interface Logger {
  info: (event: string, meta: Record<string, unknown>) => void
  warn: (event: string, meta: Record<string, unknown>) => void
}

function handlersByName(tables: HandlerTable[]): Map<string, IpcHandler> {
  const handlers = new Map<string, IpcHandler>()
  for (const [name, handler] of tables.flatMap((table) => Object.entries(table))) {
    if (handlers.has(name)) throw new Error(`${name} has two handlers`)
    // Without a schema, a handler gets nothing from the page, even where its function would take an argument.
    const takes = 'isChecked' in handler
    handlers.set(name, (from, argument) => handler((takes ? argument : undefined) as never, from, name))
  }
  return handlers
}

/** A screen shows such a failure in its own words, which leave out that this computer's disk or database is at fault. */
function loggingStorageFailures(channel: string, handler: IpcHandler, log: Logger): IpcHandler {
  return async (...call) => {
    try {
      return await handler(...call)
    } catch (error) {
      const code = textOf(recordOf(error).code)
      if (/^(SQLITE_|ENOSPC|EDQUOT)/.test(code)) log.warn('ipc_storage_failed', { channel, error: shortError(error) })
      throw error
    }
  }
}

/** Channels that the screens can call and that nothing answers. */
export function unansweredChannels(tables: HandlerTable[]): string[] {
  const handlers = handlersByName(tables)
  return declared.flatMap(({ kind, name }) => (kind === 'call' && !handlers.has(name) ? name : []))
}

/** Called once, before any window opens; the guards installed on the registry before it stand outside its gate. */
export function registerIpcHandlers(
  registry: IpcRegistry,
  { mayRead, idleLocked }: GateQuestions,
  log: Logger,
  tables: HandlerTable[],
): void {
  const { packaged, shell } = runtime()
  installPlaintextGate(registry, mayRead, {
    strict: !packaged,
    idleLocked,
    onRefused: (channel, why) => log.warn('ipc_refused_vault_locked', { channel, why }),
  })
  for (const [name, handler] of handlersByName(tables))
    registry.handle(IPC[name as keyof typeof IPC], loggingStorageFailures(name, handler, log))
  listenForCallTraces(shell, log.info)
}
