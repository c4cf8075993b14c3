// Whoever starts Kivo from the desktop sees no terminal, so whatever keeps it from starting has to be shown.
import { fileURLToPath } from 'node:url'

import { keepCompiledCode } from './appDataFolder.ts'

async function start() {
  try {
    keepCompiledCode()
    const { runApp } = await import('./runApp.ts')
    await runApp({ program: fileURLToPath(import.meta.url) })
  } catch (error) {
    // Loaded only now: the desktop's tools are large, and would hold up every start.
    const { endWithoutProgram } = await import('./core/desktop/withoutProgram.ts')
    await endWithoutProgram(error)
  }
}

void start()
