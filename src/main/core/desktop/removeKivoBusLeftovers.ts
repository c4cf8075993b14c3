import { existsSync, lstatSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import { kivoConfig } from '#main/core/kivoConfig.ts'
import { shortError } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { BUS_REMOVED_FILE } from '#main/core/wipeClasses.ts'

/** Where an older Kivo kept the bus between its applications. */
export interface OldBusPlaces {
  marker: string
  /** None on Windows. */
  socket: string | null
  registry: string
}

export interface BusRemoval {
  ran: boolean
  socket_removed: boolean
  registry_removed: boolean
  failed: string[]
}

/** Runs at each start until everything is removed, and then writes a marker file. */
export function removeKivoBusLeftoversWith({ marker, socket, registry }: OldBusPlaces, now: () => number): BusRemoval {
  const result: BusRemoval = { ran: !existsSync(marker), socket_removed: false, registry_removed: false, failed: [] }
  if (!result.ran) return result
  const step = (name: string, work: () => void) => {
    try {
      work()
    } catch {
      result.failed.push(name)
    }
  }
  step('socket', () => {
    // The path may belong to something else by now.
    if (!socket || !lstatSync(socket, { throwIfNoEntry: false })?.isSocket()) return
    rmSync(socket)
    result.socket_removed = true
  })
  step('registry', () => {
    if (!existsSync(registry)) return
    rmSync(registry)
    result.registry_removed = true
  })
  if (result.failed.length === 0)
    step('marker', () => writeFileSync(marker, `${new Date(now()).toISOString()}\n`, { mode: 0o600 }))
  return result
}

export function removeKivoBusLeftovers(): void {
  try {
    const { platform, userData, now } = runtime()
    const { environment } = kivoConfig
    const production = environment === 'production'
    const result = removeKivoBusLeftoversWith(
      {
        marker: join(userData, BUS_REMOVED_FILE),
        socket:
          platform === 'win32' ? null : join(tmpdir(), `kivo-bus-kivo-line${production ? '' : `-${environment}`}.sock`),
        registry: join(dirname(userData), production ? 'Kivo' : `Kivo ${environment}`, 'app-registry.json'),
      },
      now,
    )
    if (result.ran) logger.info('kivo_bus_leftovers_removed', { ...result })
  } catch (error) {
    logger.warn('kivo_bus_removal_failed', { error: shortError(error) })
  }
}
