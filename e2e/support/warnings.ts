// A packaged build silences its console, but the log of a failing test needs the warnings.
const note = (entry: unknown) => void process.stderr.write(`${JSON.stringify(entry)}\n`)
// Once its test has been killed, nobody reads them: each failed write would be an uncaught error, and so the next warning.
process.stderr.on('error', () => {})
for (const level of ['warn', 'error']) Object.defineProperty(console, level, { get: () => note, set() {} })
