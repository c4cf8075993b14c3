// Prints the channels that the screens can call and that nothing answers yet.
import { runnerImport } from 'vite'

const { module } = await runnerImport('./src/main/ipc/registerIpcHandlers.ts')
const names = module.unbuiltChannels()
console.log(names.length === 0 ? 'Every channel is answered.' : `${names.join('\n')}\n${names.length} not built yet`)
