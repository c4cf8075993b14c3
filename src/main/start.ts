// Whoever starts Kivo from the desktop sees no terminal, so whatever keeps it from starting has to be shown.
import { fileURLToPath } from 'node:url'

import { endWithoutProgram } from './core/desktop/withoutProgram.ts'

try {
  const { runApp } = await import('./runApp.ts')
  await runApp({ program: fileURLToPath(import.meta.url) })
} catch (error) {
  await endWithoutProgram(error)
}
