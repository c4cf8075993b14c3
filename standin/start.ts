// The service for development: node dist/standin/start.js [records file]
import { startStandin } from './standin.ts'

const [file] = process.argv.slice(2)
const standin = await startStandin({ port: 5180, ...(file ? { file } : {}) })
const [person] = standin.world.records.people
console.log(`The service answers at ${standin.origin}`)
console.log(`Sign in as ${person?.email} with the password "${person?.password}"`)
// The process exits only after stop() has finished, because that does the last save; exiting at
// once would lose what changed since the timer's last one.
for (const signal of ['SIGINT', 'SIGTERM'] as const)
  process.on(signal, () => void standin.stop().then(() => process.exit(0)))
