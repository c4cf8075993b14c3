/*
 * Keeps the sign-ins of this computer: it seals tokens into session rows, reads them back, and
 * remembers in the meta store who was here last. A sign-in seals its token first, then writes the
 * row and the memory in one transaction, and finally announces a change of account. Readers take
 * either the active row or the newest one, so a lapsed session can still say whose it was. The
 * epoch ties the asynchronous sealing to sign-outs that may happen in the meantime. Many getters
 * turn a failed read into a cautious answer, but getActiveSession lets it through.
 */
import { quietly } from '#main/core/async/quietly.ts'
import type { MetaStore } from '#main/core/database/metaStore.ts'
import type { ActiveSession } from '#main/core/lateBound.ts'
import type { FieldEncryption } from '#main/core/secrets/fieldEncryptionCore.ts'
import { practiceOrNull } from '#shared/account/session.ts'

import { tokenSub } from './sessionClaims.ts'
import type { SessionRow, SessionRowsStore } from './sessionRowsStore.ts'
import { LAST_SESSION_IDENTITY, LAST_SIGN_IN, readAccount, type SignInAccount, writeAccount } from './signInMemory.ts'

/**
 * These three marks describe a session that has ended. The next sign-in deletes them together, in
 * the transaction that stores its row.
 */
const SIGNED_OUT = 'ring_only_signed_out'
const END_REASON = 'last_end_reason'
const SWEPT = 'signed_out_swept'

const DEVICE_ERASED_REASON = 'device_erased'
const ERASED_BY_RECOVERY_REASON = 'recovered_with_code'

export interface SessionIdentity {
  sub: string
  practiceId: string
  userEmail: string | null
}

export interface SessionStoreDeps {
  rows: SessionRowsStore
  meta: MetaStore
  fields: Pick<FieldEncryption, 'encryptFieldFor' | 'decryptFieldFor'>
  practiceWrites: { areClosed: () => boolean; open: () => void; close: () => void }
  /**
   * `guard` returns a check that turns false as soon as the epoch is raised.
   */
  epoch: { guard: () => () => boolean; raise: () => void }
  /** Another person, or the same one in another practice, is signed in now. */
  accountChanged: () => void
  now: () => number
}

export function createSessionStore({
  rows,
  meta,
  fields,
  practiceWrites,
  epoch,
  accountChanged,
  now,
}: SessionStoreDeps) {
  async function tokenOf({ practice_id, encrypted_token }: SessionRow): Promise<string> {
    // A row without a token gives an empty string, which getNewestSessionToken turns into null.
    if (!encrypted_token) return ''
    return (await fields.decryptFieldFor(practice_id ?? '', 'tokens', encrypted_token)).toString()
  }

  /** Rejects when the token can't be read. */
  async function getActiveSession(): Promise<ActiveSession | null> {
    const row = rows.active()
    if (!row) return null
    const { practice_id: practiceId, token_expiry: tokenExpiry, user_email: userEmail } = row
    return { practiceId: practiceId ?? '', token: await tokenOf(row), tokenExpiry, userEmail }
  }

  async function sealToken(practiceId: string, token: string): Promise<Buffer> {
    // A practice that signs in again after a wipe gets its new key only while practice writes are open.
    const wereClosed = practiceWrites.areClosed()
    // Must be taken before the await, or a sign-out during the sealing would go unnoticed.
    const isCurrent = epoch.guard()
    practiceWrites.open()
    try {
      const sealed = await fields.encryptFieldFor(practiceId, 'tokens', token)
      if (isCurrent()) return sealed
    } catch (error) {
      // Restores only what this call changed: if writes were open before, a session may be using
      // them and they stay open.
      if (wereClosed) practiceWrites.close()
      throw error
    }
    // Reached when the epoch moved during the sealing. Practice writes are left as they now stand,
    // because reopening or closing them here could undo what the sign-out did.
    throw new Error('SESSION_ENDED_MEANWHILE')
  }

  async function upsertSession({ practiceId, token, tokenExpiry, userEmail }: ActiveSession): Promise<void> {
    // Comes before the transaction, whose work is synchronous and can't wait for the encryption.
    // If it rejects, nothing has been stored.
    const encryptedToken = await sealToken(practiceId, token)
    const sub = tokenSub(token)
    const practice = practiceOrNull(practiceId)
    // Read before the transaction overwrites it, or no sign-in would ever look like another
    // account.
    const before = lastSignIn()
    rows.inTransaction(() => {
      for (const mark of [SIGNED_OUT, END_REASON, SWEPT]) meta.delete(mark)
      rows.insertActive({
        practice_id: practiceId,
        encrypted_token: encryptedToken,
        token_expiry: tokenExpiry,
        last_login_at: now(),
        user_email: userEmail,
      })
      // Needs both person and practice, so a sign-in during onboarding leaves the earlier identity
      // in place.
      if (sub && practice) writeAccount(meta, LAST_SESSION_IDENTITY, { sub, practiceId: practice })
      if (sub) writeAccount(meta, LAST_SIGN_IN, { sub, practiceId: practice })
      else meta.delete(LAST_SIGN_IN)
    })
    // A renewal by the same person in the same practice ends here, so work guarded by the epoch
    // goes on. The first sign-in has no `before` and counts as a change.
    if (before && before.sub === sub && before.practiceId === practice) return
    epoch.raise()
    accountChanged()
  }

  /** Whose session was the last one here, signed in or not. */
  async function getLastSessionIdentity(): Promise<SessionIdentity | null> {
    // A stored row decides alone: if it is in onboarding or its token can't be read, the answer is
    // null, even when the meta store remembers someone.
    const row = rows.newest()
    if (!row) {
      const remembered = readAccount(meta, LAST_SESSION_IDENTITY)
      return remembered?.practiceId ? { sub: remembered.sub, practiceId: remembered.practiceId, userEmail: null } : null
    }
    const practiceId = practiceOrNull(row.practice_id)
    if (!practiceId) return null
    const sub = tokenSub(await tokenOf(row).catch(() => null))
    return sub ? { sub, practiceId, userEmail: row.user_email } : null
  }

  async function getNewestSessionToken(): Promise<string | null> {
    if (isSignedOut()) return null
    try {
      const row = rows.newestInPractice()
      // May fall back to an inactive row, so the token can belong to a session that has lapsed.
      return row && ((await tokenOf(row)) || null)
    } catch {
      return null
    }
  }

  function lastSignIn(): SignInAccount | null {
    return readAccount(meta, LAST_SIGN_IN)
  }

  async function lastKnownSignIn(): Promise<SignInAccount | null> {
    // The remembered sign-in may have a null practice. The fallback can't, because an identity
    // without a practice is null.
    const last = lastSignIn() ?? (await getLastSessionIdentity().catch(() => null))
    return last && { sub: last.sub, practiceId: last.practiceId }
  }

  /** Sign-out calls it before the stored sessions go. */
  async function rememberLastIdentity(): Promise<void> {
    const identity = await getLastSessionIdentity().catch(() => null)
    // An unreadable identity leaves the earlier record alone.
    if (identity) quietly(() => writeAccount(meta, LAST_SESSION_IDENTITY, identity))
  }

  // A database that can't be read counts as holding a session that has ended: nothing is swept or rung for it.
  const isSignedOut = () => orTrue(() => meta.get(SIGNED_OUT) === '1')

  /** Lines ring on for the person of a session that lapsed, until that person signs out. */
  async function getRingOnlySession(): Promise<{ sub: string; practiceId: string } | null> {
    if (isSignedOut()) return null
    const identity = await getLastSessionIdentity()
    return identity && { sub: identity.sub, practiceId: identity.practiceId }
  }

  /** A session is stored, but its token no longer opens. */
  async function unreadableRingOnlySession(): Promise<{ practiceId: string } | null> {
    if (isSignedOut()) return null
    const row = rows.newest()
    const practiceId = practiceOrNull(row?.practice_id ?? null)
    // With a token and a practice present, a null identity means that no person could be read from
    // the token.
    if (!row?.encrypted_token || !practiceId || (await getLastSessionIdentity())) return null
    return { practiceId }
  }

  return {
    getActiveSession,
    upsertSession,
    /** The rows stay, inactive. */
    clearSession: rows.deactivateAll,
    updateSessionEmail: rows.setEmail,
    getSessionRenewedAt: () => rows.active()?.last_login_at ?? null,
    newestSignInAt: () => quietly(() => rows.newest()?.last_login_at) ?? null,
    // A failed read counts as having a session.
    hasActiveSession: () => orTrue(() => rows.active() !== null),
    hasStoredSession: () => orTrue(() => rows.newest() !== null),
    storedSessionPracticeId: () => quietly(() => rows.newestInPractice()?.practice_id) ?? null,
    getNewestSessionToken,
    getLastSessionIdentity,
    lastSignIn,
    lastKnownSignIn,
    rememberLastIdentity,
    markSignedOut: () => void quietly(() => meta.set(SIGNED_OUT, '1')),
    isSignedOut,
    /** The last step of erasing the computer, which then looks like a new one. */
    forgetSignOut: () => meta.delete(SIGNED_OUT),
    markDeviceErased: (why: string) => {
      // Just two values are ever stored: a recovery keeps its own reason, and the rest become
      // 'device_erased'.
      const reason = why === ERASED_BY_RECOVERY_REASON ? why : DEVICE_ERASED_REASON
      quietly(() => meta.set(END_REASON, reason))
    },
    lastEndReason: () => quietly(() => meta.get(END_REASON)),
    markSignedOutSwept: () => void quietly(() => meta.set(SWEPT, '1')),
    signedOutSwept: () => orTrue(() => meta.get(SWEPT) === '1'),
    getRingOnlySession,
    unreadableRingOnlySession,
  }
}

/**
 * `??` replaces only a missing result, so a read that gives false stays false.
 */
const orTrue = (read: () => boolean): boolean => quietly(read) ?? true
