/*
 * Takes away what a bus between applications left on this computer: a link scheme, a socket and a
 * registry file. One function works out the paths from the runtime and the environment, and hands
 * them to another that does the removing and can be given any paths and clock. The steps run one
 * after another, and a failed one is noted by name without holding up the next.
 */
import { existsSync, lstatSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { attempt } from '#main/core/async/attempt.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { shortError } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { BUS_REMOVED_FILE } from '#main/core/wipeClasses.ts'

const OLD_BUS_SCHEME = 'kivo-line'

/** What an older Kivo left of the bus between its applications. */
export interface OldBus {
  marker: string
  /** Whether its links opened this application until now. */
  forgetScheme: () => Promise<boolean>
  /** None on Windows. */
  socket: string | null
  registry: string
}

export interface BusRemoval {
  ran: boolean
  scheme_removed: boolean
  socket_removed: boolean
  registry_removed: boolean
  failed: string[]
}

/** Runs at each start until everything is removed, and then writes a marker file. */
export async function removeKivoBusLeftoversWith(
  { marker, forgetScheme, socket, registry }: OldBus,
  now: () => number,
): Promise<BusRemoval> {
  const result: BusRemoval = {
    ran: !existsSync(marker),
    scheme_removed: false,
    socket_removed: false,
    registry_removed: false,
    failed: [],
  }
  if (!result.ran) return result
  // The callback records only the step's name. The marker depends on this list being empty, so one
  // failure is enough to bring all steps back at the next start.
  const step = (name: string, work: () => unknown) => attempt(work, () => void result.failed.push(name))
  await step('scheme', async () => {
    result.scheme_removed = await forgetScheme()
  })
  // `lstatSync` looks at the entry itself, so a symbolic link isn't taken for a socket. A missing
  // entry gives undefined and counts as nothing to do, not as a failure.
  await step('socket', () => {
    // The path may belong to something else by now.
    if (!socket || !lstatSync(socket, { throwIfNoEntry: false })?.isSocket()) return
    rmSync(socket)
    result.socket_removed = true
  })
  await step('registry', () => {
    if (!existsSync(registry)) return
    rmSync(registry)
    result.registry_removed = true
  })
  // If the marker can't be written, its name lands in `failed` as well, and the log tells of it.
  if (result.failed.length === 0)
    await step('marker', () => writeFileSync(marker, `${new Date(now()).toISOString()}\n`, { mode: 0o600 }))
  return result
}

export async function removeKivoBusLeftovers(): Promise<void> {
  try {
    const { platform, userData, shell, now } = runtime()
    const { environment } = kivoConfig
    const production = environment === 'production'
    const result = await removeKivoBusLeftoversWith(
      {
        marker: join(userData, BUS_REMOVED_FILE),
        forgetScheme: () => shell.forgetScheme(OLD_BUS_SCHEME),
        socket:
          platform === 'win32' ? null : join(tmpdir(), `kivo-bus-kivo-line${production ? '' : `-${environment}`}.sock`),
        registry: join(dirname(userData), production ? 'Kivo' : `Kivo ${environment}`, 'app-registry.json'),
      },
      now,
    )
    // Once the marker exists, `ran` is false and the start leaves no log entry.
    if (result.ran) logger.info('kivo_bus_leftovers_removed', { ...result })
  } catch (error) {
    logger.warn('kivo_bus_removal_failed', { error: shortError(error) })
  }
}
