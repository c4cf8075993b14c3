/** What a module is given to log with; `logger` has three of these. */
export type LogEvent = (event: string, meta?: Record<string, unknown>) => void
