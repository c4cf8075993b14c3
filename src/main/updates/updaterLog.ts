import { appendFileSync, mkdirSync, renameSync, statSync } from 'node:fs'
import { join } from 'node:path'

import { quietly } from '#main/core/async/quietly.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'

const MAX_BYTES = 256 * 1024

/** A log of its own, which outlives an update that went wrong. */
function append(line: object): void {
  const folder = join(runtime().userData, 'logs')
  const path = join(folder, 'updater.log')
  quietly(() => {
    mkdirSync(folder, { recursive: true })
    const size = quietly(() => statSync(path).size) ?? 0
    if (size > MAX_BYTES) renameSync(path, path.replace(/\.log$/, '.old.log'))
    appendFileSync(path, `${JSON.stringify(line)}\n`, { mode: 0o600 })
  })
}

const write =
  (level: 'info' | 'warn') =>
  (event: string, details: Record<string, unknown> = {}): void => {
    const { now, version } = runtime()
    const name = `auto_update_${event}`
    append({ time: new Date(now()).toISOString(), level, event: name, version, ...details })
    logger[level](name, details)
  }

export const updaterLog = { info: write('info'), warn: write('warn') }
