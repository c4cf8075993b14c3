import type { DeviceTransfer } from '#shared/account/keyApi.ts'
import type { ClientName } from '#shared/clients/phoneOwners.ts'

import { noteRegistration } from './wiring.ts'

// Hooks through which a lower folder calls a higher one, which it may not import.

interface LateBound<F extends (...values: never[]) => unknown> {
  bind: (operation: F) => void
  run: F
}

/** Throws while unbound, so that a missing binding can't pass for success. */
function lateBound<F extends (...values: never[]) => unknown>(name: string): LateBound<F> {
  let bound: F | undefined
  return {
    bind: (operation) => {
      if (bound) throw new Error(`The hook ${name} is already bound.`)
      noteRegistration(`hook ${name}`)
      bound = operation
    },
    run: ((...values: Parameters<F>) => {
      if (!bound) throw new Error(`The hook ${name} is not bound.`)
      return bound(...values)
    }) as F,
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
export const getActiveSession = lateBound<() => Promise<ActiveSession | null>>('getActiveSession')
/** The token of the newest stored session, active or not. */
export const getNewestSessionToken = lateBound<() => Promise<string | null>>('getNewestSessionToken')

export const clearSession = lateBound<() => Promise<void>>('clearSession')
export const lockNow = lateBound<(reason?: string) => Promise<void>>('lockNow')
export const revoke = lateBound<(why: RevokeReason, scope: RevokeScope) => Promise<void>>('revoke')

/** Takes every end-to-end key out of memory and the keychain. */
export const wipeKeyScopes =
  lateBound<(reason: 'sign_out' | 'practice_switch' | 'session_revoked') => Promise<void>>('wipeKeyScopes')
/** Whether the screens may see what tells of clients. */
export const rendererMayRead = lateBound<() => Promise<boolean>>('rendererMayRead')
/** True while nobody has proven who they are: the password isn't typed yet, or the idle lock holds. */
export const isLocked = lateBound<() => boolean>('isLocked')
/** Waits while the idle lock holds. Resolves with whether the screens were locked. */
export const untilUnlocked = lateBound<() => Promise<boolean>>('untilUnlocked')
export const keysAreOpen = lateBound<() => boolean>('keysAreOpen')
/** Whether the last password also proved itself by opening the keys, so that the screens may show clients. */
export const keysAreProven = lateBound<() => boolean>('keysAreProven')
/** Keeps the keys, but shows nothing of clients until the password is typed. */
export const shutKeys = lateBound<() => void>('shutKeys')
/** Shuts keys that are open if the password can't prove that it is more than a reset one. */
export const openKeysWithPassword = lateBound<(password: string) => Promise<void>>('openKeysWithPassword')
/** The same with the password that the portal sealed for this sign-in. */
export const openKeysFromTransfer =
  lateBound<(transfer: DeviceTransfer, deviceCode: string) => Promise<void>>('openKeysFromTransfer')
export const restoreKeyVault = lateBound<() => Promise<void>>('restoreKeyVault')
/** Called with the person's lines whenever the service lists them. */
export const noteServiceLines = lateBound<(lines: Record<string, unknown>[]) => void>('noteServiceLines')
/** Reads the feeds of all lines. */
export const syncLines = lateBound<() => Promise<unknown>>('syncLines')
/** Opens the submissions that waited for a key, and reads new ones. Resolves with whether all were read. */
export const catchUpFormsInbox = lateBound<() => Promise<boolean>>('catchUpFormsInbox')
/** Who filled in a form, if its submission is stored on this computer. */
export const localSubmissionContact =
  lateBound<
    (submissionId: string) => Promise<{ name: string | null; email: string | null; phone: string | null } | null>
  >('localSubmissionContact')
/** Stops the follow-up of new clients whose submissions the practice has dealt with. Resolves with those that have to be told again. */
export const tellClientJourneys =
  lateBound<(submissionIds: string[], status: 'done' | 'spam') => Promise<string[]>>('tellClientJourneys')
/** Closes the secure chats of a line. */
export const closeSecureChats = lateBound<(lineId: string) => Promise<void>>('closeSecureChats')
export const startSignal = lateBound<() => void>('startSignal')
/** Opens the socket anew if there is one. */
export const renewSignal = lateBound<() => void>('renewSignal')
export const stopSignal = lateBound<() => void>('stopSignal')
/** Also while a call is being set up, or rings. */
export const isOnCall = lateBound<() => boolean>('isOnCall')
/** The practice's own name for whoever has a phone number, or for a visit's client. */
export const contactNameFor =
  lateBound<
    (
      practiceId: string,
      phone: string,
      at?: string | null,
      email?: string | null,
      visitId?: string | null,
    ) => Promise<ClientName>
  >('contactNameFor')

/** Epoch milliseconds or ISO-8601 strings. */
type Time = number | string

/** What happened between the practice and a client, for the client's contact. None of these throws or is waited for. */
export interface ContactEvents {
  call: (call: {
    direction: string
    outcome: string
    /** Somebody at the practice and the client talked with each other. */
    talked: boolean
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
export const contactEvents = lateBound<() => ContactEvents | null>('contactEvents')
