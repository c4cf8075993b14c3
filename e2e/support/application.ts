// The whole application as a packaged build, at a desktop that a test plays.
import { runApp } from '#main/runApp.ts'
import { createRecordingDesk } from '#shell/recordingDesk.ts'

import { deskOperations } from './desk.ts'
import { answerTest } from './remote.ts'

const desk = createRecordingDesk()
const { shell, userData } = await runApp({ desk, browserFlags: ['--remote-debugging-port=0'] })
answerTest(deskOperations(desk, shell), userData)
process.on('disconnect', () => void shell.quit().then(() => process.exit()))
