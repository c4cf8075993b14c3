import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline/promises'

import { onTestFinished } from 'vitest'

/** An X server without a screen, for the running test. */
export async function testDisplay(...flags: string[]): Promise<void> {
  const server = spawn('Xvfb', ['-displayfd', '1', '-nolisten', 'tcp', ...flags], {
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  onTestFinished(() => void server.kill())
  const number = await createInterface({ input: server.stdout })[Symbol.asyncIterator]().next()
  process.env['DISPLAY'] = `:${number.value}`
}
