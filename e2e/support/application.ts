// The whole application as a packaged build, on a fake desktop that the test controls. What the product loads after its
// browser has begun to start is loaded late here too: the start is measured on this build.
import { fileURLToPath } from 'node:url'

import { keepCompiledCode } from '#main/appDataFolder.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'

import './warnings.ts'

const browserFlags = [
  '--remote-debugging-port=0',
  '--use-fake-device-for-media-stream',
  // A packaged build's page may not reach this computer's own ports, where the stand-in's switch listens.
  '--ip-address-space-overrides=127.0.0.1:0=public',
]
/** Kivo doesn't update itself on Linux. */
const updatePlatform = process.env.KIVO_E2E_UPDATES ? 'darwin' : undefined

async function start() {
  keepCompiledCode()
  const [{ runApp }, { createRecordingDesk }] = await Promise.all([
    import('#main/runApp.ts'),
    import('#shell/recordingDesk.ts'),
  ])
  const desk = createRecordingDesk()
  const { shell, userData } = await runApp({
    program: fileURLToPath(import.meta.url),
    desk,
    browserFlags,
    updatePlatform,
    standIns: { [new URL(kivoConfig.picturesUrl).hostname]: process.env.KIVO_API_URL },
  })
  const [{ deskOperations }, { mailOperations }, { answerTest }] = await Promise.all([
    import('./desk.ts'),
    import('./mailOperations.ts'),
    import('./remote.ts'),
  ])
  answerTest({ ...deskOperations(desk, shell), ...mailOperations }, userData)
  process.on('disconnect', () => void shell.quit().then(() => process.exit()))
}

void start()
