// The whole application as a packaged build, on a fake desktop that the test controls.
import { runApp } from '#main/runApp.ts'
import { createRecordingDesk } from '#shell/recordingDesk.ts'

import { deskOperations } from './desk.ts'
import { answerTest } from './remote.ts'

const desk = createRecordingDesk()
const browserFlags = [
  '--remote-debugging-port=0',
  '--use-fake-device-for-media-stream',
  // A packaged build's page may not reach this computer's own ports, where the stand-in's switch listens.
  '--ip-address-space-overrides=127.0.0.1:0=public',
]
const { shell, userData } = await runApp({ desk, browserFlags })
answerTest(deskOperations(desk, shell), userData)
process.on('disconnect', () => void shell.quit().then(() => process.exit()))
