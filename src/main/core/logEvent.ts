/** What a module is given to log with; `logger` has three of these. */
export type LogEvent = (event: string, meta?: Record<string, unknown>) => void

/** The start of an error's text, for what may fail often or say much. */
export const shortError = (error: unknown): string => String(error).slice(0, 120)

/** An error callback that logs the error as `event`. */
export const warnOf =
  (warn: LogEvent, event: string, meta: Record<string, unknown> = {}) =>
  (error: unknown): void =>
    warn(event, { ...meta, error: shortError(error) })
