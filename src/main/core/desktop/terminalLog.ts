import { recordOf } from '#shared/values/read.ts'

/** Makes a development run readable: one line for each event, and only warnings and errors unless `verbose`. */
export function formatTerminalLog(verbose: boolean): void {
  for (const level of ['log', 'info', 'warn', 'error'] as const) {
    const print = console[level].bind(console)
    const shown = verbose || level === 'warn' || level === 'error'
    console[level] = (...values: unknown[]) => {
      if (!shown) return
      const { time, message, meta } = recordOf(values[0])
      if (typeof time !== 'string') return print(...values)
      print(time.slice(11, 19), level.padEnd(5), message, meta ? JSON.stringify(meta) : '')
    }
  }
}
