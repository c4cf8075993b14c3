import type { DeviceTransfer } from '#shared/keyApi.ts'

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

/** Takes every end-to-end key out of memory and the keychain. */
export const wipeKeyScopes = lateBound<(reason: 'sign_out' | 'practice_switch' | 'session_revoked') => Promise<void>>(
  async () => {},
)
/** Whether the screens may see what tells of clients. Closed until the keys say otherwise. */
export const rendererMayRead = lateBound<() => Promise<boolean>>(async () => false)
/** Whoever stands before the computer may be anyone: the password isn't typed yet, or the idle lock holds. */
export const isLocked = lateBound<() => boolean>(() => true)
export const keysAreOpen = lateBound<() => boolean>(() => false)
export const openKeysWithPassword = lateBound<(password: string) => Promise<void>>(async () => {})
/** Opens the keys with the password that the portal sealed for this sign-in. */
export const openKeysFromTransfer = lateBound<(transfer: DeviceTransfer, deviceCode: string) => Promise<void>>(
  async () => {},
)
export const restoreKeyVault = lateBound<() => Promise<void>>(async () => {})
/** Hears of the person's lines as the service lists them, wherever they were read. */
export const noteServiceLines = lateBound<(lines: Record<string, unknown>[]) => void>(() => {})
/** The practice key is open: what the practice shares can be read into the contacts. */
export const reconcileContacts = lateBound<() => Promise<unknown>>(async () => {})
/** Reads the practice's team chat. */
export const syncTeamChat = lateBound<() => Promise<unknown>>(async () => {})
/** The inbox key is open: submissions that waited for it, and new ones. */
export const catchUpFormsInbox = lateBound<() => Promise<unknown>>(async () => {})
export const startSignal = lateBound<() => void>(() => {})
export const stopSignal = lateBound<() => void>(() => {})
/** The status of the call that this computer is in, if any. */
export const activeCallStatus = lateBound<() => string | null>(() => null)
/** The practice's own name for a phone number. */
export const contactNameFor = lateBound<(practiceId: string, phone: string) => Promise<string | null>>(async () => null)

/** Times are epoch milliseconds or ISO-8601 texts. */
type Time = number | string

/** What happened between the practice and a client, for the client's contact. None of these throws or is waited for. */
export interface ContactEvents {
  call: (call: {
    direction: string
    outcome: string
    from: string
    to: string
    at: Time
    lineId: string | null
  }) => void
  voicemail: (from: string, at: Time, lineId: string | null) => void
  textSent: (to: string, at: Time) => void
  secureChatStarted: (phone: string, at: Time) => void
  webchat: (who: { phone?: string | null; email?: string | null; name?: string | null }, at: string) => void
  booked: (phone: string, at: string) => void
  bookingCancelled: (phone: string, at: string) => void
  /** A client's yes to being texted, as the service recorded it. */
  textingConsent: (phone: string, meta: unknown, envelopeId: string) => void
}
/** Null until the contacts have loaded. */
export const contactEvents = lateBound<() => ContactEvents | null>(() => null)
