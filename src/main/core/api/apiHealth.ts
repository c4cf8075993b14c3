/*
 * Keeps the last failed response of the API and the times of recent 401s in memory, and reports
 * those of the last day; what is older is left out when the figures are read.
 */
import { serviceErrorCode } from '#shared/files/diagnosticsFields.ts'
import { DAY_MS } from '#shared/time/day.ts'

const MAX_401S = 1000

export interface ApiHealth {
  lastApiError: { at: number; status: number; code: string | null } | null
  unauthorized24h: number
}

let lastApiError: ApiHealth['lastApiError'] = null
let unauthorizedAt: number[] = []

export function recordApiResponse(status: number, code: unknown, now = Date.now()): void {
  if (!Number.isInteger(status) || status < 400) return
  lastApiError = { at: now, status, code: serviceErrorCode(code) }
  // Keeps the newest 1000 times, so `unauthorized24h` stops at 1000 however many came.
  if (status === 401) unauthorizedAt = [...unauthorizedAt, now].slice(-MAX_401S)
}

/** Request statistics of the last day, for the diagnostics. */
export function getApiHealth(now = Date.now()): ApiHealth {
  const recent = (at: number) => now - at <= DAY_MS
  unauthorizedAt = unauthorizedAt.filter(recent)
  return {
    lastApiError: lastApiError && recent(lastApiError.at) ? { ...lastApiError } : null,
    unauthorized24h: unauthorizedAt.length,
  }
}
