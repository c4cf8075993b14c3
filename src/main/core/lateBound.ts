// Operations that the core calls before their services have loaded; importing those would go in a circle.

interface LateBound<F extends (...values: never[]) => unknown> {
  bind: (operation: F) => void
  run: F
}

function lateBound<F extends (...values: never[]) => unknown>(untilBound: F): LateBound<F> {
  let operation = untilBound
  return {
    bind: (given) => {
      operation = given
    },
    run: ((...values: Parameters<F>) => operation(...values)) as F,
  }
}

export type RevokeReason =
  | 'recovered_with_code'
  | 'account_deleted'
  | 'member_offboarded'
  | 'device_revoked'
  | 'session_revoked'

export interface RevokeScope {
  practiceId: string | null
  sub?: string
}

export interface ActiveSession {
  practiceId: string
  /** Empty when the session was stored without one. */
  token: string
  tokenExpiry: number | null
  userEmail: string | null
}

/** Rejects when the token can't be read. */
export const getActiveSession = lateBound<() => Promise<ActiveSession | null>>(async () => null)
/** The token of the newest stored session, active or not. */
export const getNewestSessionToken = lateBound<() => Promise<string | null>>(async () => null)

export const clearSession = lateBound<() => Promise<void>>(async () => {})
export const lockNow = lateBound<(reason?: string) => Promise<void>>(async () => {})
export const revoke = lateBound<(why: RevokeReason, scope: RevokeScope) => Promise<void>>(async () => {})
