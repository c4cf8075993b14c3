import { redactFragmentKey, redactString, sanitize } from './redact.ts'

type Level = 'info' | 'warn' | 'error'
type Meta = Record<string, unknown>

const LAST_ERROR_CHARACTERS = 120

let lastError: { at: number; message: string } | null = null

let failureWatcher: ((error: string) => void) | null = null

function write(level: Level, message: string, meta?: Meta | null) {
  const now = new Date()
  if (level === 'error') {
    lastError = { at: now.getTime(), message: redactString(message).slice(0, LAST_ERROR_CHARACTERS) }
  }
  console[level]({
    time: now.toISOString(),
    level,
    message: redactFragmentKey(message),
    ...(meta ? { meta: sanitize(meta) } : {}),
  })
  if (typeof meta?.error === 'string') failureWatcher?.(meta.error)
}

/**
 * Events are named in snake_case; their meta holds ids, counts, statuses and error messages, never an `Error` itself.
 */
export const logger = {
  info: (message: string, meta?: Meta | null) => write('info', message, meta),
  warn: (message: string, meta?: Meta | null) => write('warn', message, meta),
  error: (message: string, meta?: Meta | null) => write('error', message, meta),
}

/** The newest error event of this run, for the diagnostics. */
export function getLastError() {
  return lastError && { ...lastError }
}

/** Every failure that is caught gets logged, so this is the one place where a full disk or a damaged database always shows. */
export function watchFailures(watcher: (error: string) => void): void {
  failureWatcher = watcher
}
