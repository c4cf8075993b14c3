/** The log function that a module receives; `logger` has one for each level. */
export type LogEvent = (event: string, meta?: Record<string, unknown>) => void

/** The start of an error's message, for errors that may be frequent or long. */
export const shortError = (error: unknown): string => String(error).slice(0, 120)

/** An error callback that logs the error as `event`. */
export const warnOf =
  (warn: LogEvent, event: string, meta: Record<string, unknown> = {}) =>
  (error: unknown): void =>
    warn(event, { ...meta, error: shortError(error) })
