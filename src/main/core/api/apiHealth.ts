import { DAY_MS } from '#shared/day.ts'

const MAX_401S = 1000

export interface ApiHealth {
  lastApiError: { at: number; status: number; code: string | null } | null
  unauthorized24h: number
}

let lastApiError: ApiHealth['lastApiError'] = null
let unauthorizedAt: number[] = []

/** Only codes of the service's own form are kept: anything else may hold what a person wrote. */
function safeErrorCode(code: unknown): string | null {
  return typeof code === 'string' && /^[A-Z][A-Z0-9_]{1,47}$/.test(code) ? code : null
}

export function recordApiResponse(status: number, code: unknown, now = Date.now()): void {
  if (!Number.isInteger(status) || status < 400) return
  lastApiError = { at: now, status, code: safeErrorCode(code) }
  if (status === 401) unauthorizedAt = [...unauthorizedAt, now].slice(-MAX_401S)
}

/** What the diagnostics tell about the last day. */
export function getApiHealth(now = Date.now()): ApiHealth {
  const recent = (at: number) => now - at <= DAY_MS
  unauthorizedAt = unauthorizedAt.filter(recent)
  return {
    lastApiError: lastApiError && recent(lastApiError.at) ? { ...lastApiError } : null,
    unauthorized24h: unauthorizedAt.length,
  }
}
