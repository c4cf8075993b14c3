// Prints the channels that the screens can call and that nothing answers yet.
import { load } from './loadTypeScript.js'

const { handlerTables } = await load('./src/main/features.ts')
const { unbuiltChannels } = await load('./src/main/ipc/registerIpcHandlers.ts')
const names = unbuiltChannels(handlerTables)
console.log(names.length === 0 ? 'Every channel is answered.' : `${names.join('\n')}\n${names.length} not built yet`)
