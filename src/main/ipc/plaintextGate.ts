// Keeps client data from the screens until the person has opened the keys.
import { declared, IPC } from '#shared/ipcChannels/declared.ts'
import { channelOf } from '#shared/ipcChannels/define.ts'

import type { IpcRegistry } from './ipcRegistry.ts'

const KNOWN_CHANNELS: ReadonlySet<string> = new Set(Object.values(IPC))
const PRE_UNLOCK_SAFE: ReadonlySet<string> = new Set(
  declared.filter(({ safeBecause }) => safeBecause).map(({ name }) => channelOf(name)),
)
/**
 * These need the idle lock to be down as well as whatever the vault demands.
 */
const GATED_WHILE_IDLE_PREFIXES = ['payments:', 'contactPayments:']

class VaultLockedError extends Error {
  readonly code = 'VAULT_LOCKED'

  constructor() {
    super('VAULT_LOCKED')
  }
}

export interface GateOptions {
  /** Refuses to register a channel that isn't declared. */
  strict: boolean
  idleLocked: () => Promise<boolean>
  onRefused: (channel: string, why: 'idle_lock' | 'vault') => void
}

/**
 * Marks registries that have their gate, so that a second call doesn't wrap `handle` again and ask
 * everything twice.
 */
const gated = new WeakSet<IpcRegistry>()

/**
 * Gates only what is registered after it, so it has to run before the handlers are added.
 */
export function installPlaintextGate(
  registry: IpcRegistry,
  mayRead: () => Promise<boolean>,
  { strict, idleLocked, onRefused }: GateOptions,
): void {
  if (gated.has(registry)) return
  gated.add(registry)
  // If a guard was installed earlier, this is its wrapper, and its check runs before the gate's.
  const { handle } = registry

  // Only an explicit no counts as open.
  const idleLockUp = async () => {
    try {
      return (await idleLocked()) !== false
    } catch {
      return true
    }
  }

  function refuse(channel: string, why: 'idle_lock' | 'vault'): never {
    try {
      onRefused(channel, why)
    } catch {
      // The refusal holds whether or not it could be logged.
    }
    throw new VaultLockedError()
  }

  registry.handle = (channel, handler) => {
    if (strict && !KNOWN_CHANNELS.has(channel))
      throw new Error(
        `IPC channel "${channel}" is not in IPC (src/shared/ipcChannels); add it there and gate it or mark it PRE_UNLOCK_SAFE`,
      )
    const whileIdle = GATED_WHILE_IDLE_PREFIXES.some((prefix) => channel.startsWith(prefix))
    // A channel without a stated reason to be open needs the keys, so a forgotten mark shuts it.
    const beforeUnlock = !PRE_UNLOCK_SAFE.has(channel)
    if (!whileIdle && !beforeUnlock) return handle(channel, handler)

    handle(channel, async (from, argument) => {
      // Both questions are asked anew on each call, so opening the keys takes effect without
      // registering again. When both would refuse, 'idle_lock' is the reason reported.
      if (whileIdle && (await idleLockUp())) refuse(channel, 'idle_lock')
      // If `mayRead` rejects, the call rejects with it and the handler doesn't run.
      if (beforeUnlock && !(await mayRead())) refuse(channel, 'vault')
      return handler(from, argument)
    })
  }
}
