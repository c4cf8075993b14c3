/*
 * Signs this computer's approval record with the person's root key, and keeps that root openable
 * when the password changes. After an unlock, a pending re-wrapped copy is uploaded first, then
 * the computer is registered and listed. If its signature is missing, outdated or mistimed, the
 * root is fetched or created and the approval posted. A password change goes through prepare and
 * then either commit or abandon, with the new copy kept in `pendingRewrap` meanwhile. The paths
 * share `recovered`, `running` and `undo`, so a change waits for a signing run that is under way.
 */
import { idInPath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { normaliseKeyB64, sameKey, toB64 } from '#main/core/crypto/base64.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import { generateSigningKeypair, signBytes, wrappedSha256 } from '#main/core/crypto/signatures.ts'
import { mayStoreCopies, saltIsCurrent } from '#main/keys/lines/keySalt.ts'
import type { SignedIn } from '#main/keys/signedIn.ts'
import type { WrappedPrivateKey } from '#shared/account/keyApi.ts'
import { errorCodeIn, recordOf, textOrNull } from '#shared/values/read.ts'

import { rewrapSignedBytes, signApproval } from './deviceRecords.ts'
import { checkTarget } from './deviceTrust.ts'
import type { PendingRewrap, Self, SigningContext } from './signingContext.ts'

const ROOT_PATH = '/users/me/signing-root'

/**
 * 'root_untrusted' is a key, or the lack of one, that contradicts the pin. 'waiting_for_approval'
 * comes from a 403 or 409, and 'root_unavailable' covers the rest, such as a copy that doesn't
 * open.
 */
type NoRoot = 'root_untrusted' | 'root_unavailable' | 'waiting_for_approval'
type Mode = 'approve' | 'backfill'
/**
 * 'locked' means that a signature is needed but the vault can't wrap. 'failed' also stands for
 * anything thrown during the run.
 */
export type AfterUnlock = NoRoot | 'no_device' | 'failed' | 'already_signed' | 'locked' | 'signed'

interface Root {
  /** Zeroed when the work with it is done. */
  secretKey: Buffer
  publicKeyB64: string
  /**
   * A root made in this run is first used in 'approve' mode, whichever mode was asked for.
   */
  created: boolean
}

interface ServedRoot {
  publicKeyB64: string
  wrapped: WrappedPrivateKey
}

/**
 * The public key, nonce and ciphertext must all be there. If one is missing or empty the result is
 * null, so no caller goes on with half a root.
 */
function servedRootFromApi(value: unknown): ServedRoot | null {
  const { public_key_b64, wrapped_private } = recordOf(value)
  const { nonce, ciphertext } = recordOf(wrapped_private)
  const publicKeyB64 = normaliseKeyB64(public_key_b64)
  const wrapped = { nonce: textOrNull(nonce), ciphertext: textOrNull(ciphertext) }
  return publicKeyB64 && wrapped.nonce && wrapped.ciphertext
    ? { publicKeyB64, wrapped: { nonce: wrapped.nonce, ciphertext: wrapped.ciphertext } }
    : null
}

/** The first copy that opens, as the 64 bytes of a signing key. */
function openRoot(unwrap: (copy: WrappedPrivateKey) => Buffer, copies: WrappedPrivateKey[]): Buffer | null {
  for (const copy of copies) {
    try {
      const secretKey = unwrap(copy)
      // A copy may open and still not be a signing key. It is zeroed then, and the next copy gets
      // its turn.
      if (secretKey.length === 64) return secretKey
      zero(secretKey)
    } catch {
      // Wrapped under another password: the next copy may open.
    }
  }
  return null
}

/**
 * The person's signing root: it approves the computer that no other one can, and follows the password when that changes.
 */
export function createSigningRoot(context: SigningContext) {
  const { deps, ensureKey, register, listing, recordFor, saysEmailOff } = context
  const { vault, pins, pendingRewrap, info } = deps
  // While true, signing starts in 'approve' mode even without a record. Failed runs leave it set;
  // a successful signature or `reset` clears it.
  let recovered = false
  let running: Promise<AfterUnlock> | null = null
  /** What was pending before the password change that is under way; undefined when none is. */
  let undo: PendingRewrap | null | undefined

  // A failed read looks the same as nothing pending, so the callers have no read error to handle.
  const readPending = () => pendingRewrap.read().catch(() => null)

  /** The copy is no longer needed; when it can't be removed, the next run finds that out again. */
  async function dropPending(reason?: 'server_copy_current' | 'root_replaced'): Promise<void> {
    await pendingRewrap.write(null).catch(logWriteFailure)
    if (reason) info('signing_root_rewrap_pending_dropped', { reason })
  }

  const logWriteFailure = (error: unknown) => info('signing_root_rewrap_pending_write_failed', { error: String(error) })

  // The check sits inside the update, so it sees the pins as they are at that moment. The first
  // key pinned for a person stays, and a later call with another key changes nothing.
  const pin = (practiceId: string, sub: string, publicKeyB64: string) =>
    pins.update(practiceId, (current) => ({
      pins: current.has(sub) ? current : new Map([...current, [sub, publicKeyB64]]),
    }))

  // Lends the opened root to `work` and zeroes it when `work` ends, so `work` must not keep
  // `secretKey`. If no root can be used, `work` isn't called and the returned string says why.
  async function withRoot<T>(self: Self, work: (root: Root) => Promise<T>): Promise<T | NoRoot> {
    const { practiceId, sub } = self
    const answer = await self.request(ROOT_PATH)
    const { status } = answer
    const code = errorCodeIn(answer.data)
    // Only this pair of status and code leads to a new root. A 404 for another reason doesn't
    // prove that the person has none.
    if (status === 404 && code === 'NO_ROOT') return createRoot(self, work)
    // Asked before the status test below, because such an answer counts as unavailable even when
    // its status is 403 or 409.
    if (await saysEmailOff(practiceId, answer)) return 'root_unavailable'
    if (status === 403 || status === 409) return 'waiting_for_approval'
    const served = succeeded(answer) ? servedRootFromApi(answer.data) : null
    if (!served) {
      info('signing_root_fetch_failed', { status, code })
      return 'root_unavailable'
    }

    const { publicKeyB64 } = served
    const pinned = (await pins.read(practiceId)).get(sub)
    const trusted = context.cachedListing(practiceId)?.evaluation.trusted.get(sub)
    // A key other than the pinned one passes only if the cached listing vouches for it. With A
    // pinned and B served, a set that holds B lets it through, while a set with only A, or no
    // cached listing, ends in 'root_untrusted'.
    if (pinned && !sameKey(pinned, publicKeyB64) && !trusted?.has(publicKeyB64)) {
      info('signing_root_untrusted', { sub })
      return 'root_untrusted'
    }
    // The first key served is pinned as it is. An existing pin isn't replaced here, even when the
    // listing vouched for another key.
    if (!pinned) await pin(practiceId, sub, publicKeyB64)

    const pending = await readPending()
    // A pending copy of another person, or of a different root, must not be opened in place of the
    // served one.
    const ours = pending?.sub === sub && sameKey(pending.public_key_b64, publicKeyB64)
    // The pending copy matters when the vault already has the new password but the upload hasn't
    // succeeded, so that the served copy is still under the old one.
    const secretKey = openRoot(vault.unwrap, [served.wrapped, ...(ours ? [pending.wrapped_private] : [])])
    if (!secretKey) {
      info('signing_root_unwrap_failed', {})
      return 'root_unavailable'
    }
    try {
      return await work({ secretKey, publicKeyB64, created: false })
    } finally {
      zero(secretKey)
    }
  }

  async function createRoot<T>(
    { practiceId, sub, request }: Self,
    work: (root: Root) => Promise<T>,
  ): Promise<T | NoRoot> {
    // A pin shows that this person had a root before. When the service then reports none, no
    // replacement is made.
    if ((await pins.read(practiceId)).has(sub)) {
      info('signing_root_missing_but_pinned', { sub })
      return 'root_untrusted'
    }
    if (!(await mayStoreCopies(request, vault))) return 'root_unavailable'
    const { publicKey, secretKey } = generateSigningKeypair()
    const publicKeyB64 = toB64(publicKey)
    try {
      const body = { public_key_b64: publicKeyB64, wrapped_private: vault.wrap(secretKey) }
      const answer = await request(ROOT_PATH, { method: 'POST', body })
      if (!succeeded(answer)) {
        info('signing_root_create_failed', { status: answer.status, code: errorCodeIn(answer.data) })
        return 'root_unavailable'
      }
      info('signing_root_created', {})
      // Pinned only after the service has accepted the root. A pin for a rejected one would make
      // the next attempt stop at the check above.
      await pin(practiceId, sub, publicKeyB64)
      return await work({ secretKey, publicKeyB64, created: true })
    } finally {
      zero(secretKey)
    }
  }

  // Posts the approval at most twice: in the first mode and, if the refusal calls for it, in the
  // other. The second answer is final, and a string from `withRoot` is passed on as it is.
  async function selfSignWithRoot(self: Self, firstMode: Mode): Promise<AfterUnlock> {
    const { deviceId, devicePublicKeyB64: publicKeyB64 } = self
    const signingPublicKeyB64 = toB64((await ensureKey(deviceId)).publicKey)
    const approve = async (root: Root, mode: Mode) => {
      const record = recordFor(self, { deviceId, publicKeyB64, signingPublicKeyB64 }, null)
      const path = `/devices/${idInPath(deviceId)}/approval${mode === 'backfill' ? '/backfill' : ''}`
      const body = { record, signature_b64: signApproval(record, root.secretKey) }
      return { mode, answer: await self.request(path, { method: 'POST', body }) }
    }
    const result = await withRoot(self, async (root) => {
      const first = await approve(root, root.created ? 'approve' : firstMode)
      const otherMode = ['APPROVAL_FROM_DEVICE_REQUIRED', 'BACKFILL_NOT_ELIGIBLE', 'NOT_LINKED']
      // For example, a 'backfill' refused with 403 and BACKFILL_NOT_ELIGIBLE is followed by an
      // 'approve'. A 403 without a code isn't in the list, so it is returned without a second try.
      if (first.answer.status !== 403 || !otherMode.includes(errorCodeIn(first.answer.data) ?? '')) return first
      return approve(root, first.mode === 'approve' ? 'backfill' : 'approve')
    })
    if (typeof result === 'string') return result

    const { mode, answer } = result
    if (succeeded(answer)) {
      const event = mode === 'backfill' ? 'device_approval_backfilled' : 'device_approval_self_signed'
      info(event, { device_id: deviceId, recovered })
      recovered = false
      // The cached listing dates from before this signature and would still show the computer
      // without it.
      context.dropListing()
      return 'signed'
    }
    const code = errorCodeIn(answer.data)
    if (answer.status === 403) {
      info('device_approval_needs_device', { device_id: deviceId, code })
      return 'waiting_for_approval'
    }
    info('device_approval_self_sign_failed', { device_id: deviceId, status: answer.status, code })
    return 'failed'
  }

  async function afterUnlockNow(): Promise<AfterUnlock> {
    const self = await context.self()
    if (!self) return 'no_device'
    // Goes first so that the service's copy opens under the present password before it is fetched.
    // A failure doesn't end the run, since `withRoot` can open the pending copy too.
    await commitPending().catch(logRetry)
    const listed = (await register(self)) && (await listing(self, true))
    if (!listed) return 'failed'

    const own = listed.listing.devices.find((one) => one.deviceId === self.deviceId)
    const record = own?.approval?.record
    const { publicKey } = await ensureKey(self.deviceId)
    // A record signed while this computer's clock was wrong is trusted by nobody.
    const decision = checkTarget(listed.listing, self.practiceId, listed.evaluation.trusted, self)
    const wasMistimed = decision.decision === 'refuse' && decision.reason === 'issued_at_mismatch'
    // The signed record must name both keys that this computer has now. If either the signing key
    // or the device key has changed since, it is signed again.
    if (
      !wasMistimed &&
      own?.state === 'signed' &&
      record?.device_signing_public_key_b64 === toB64(publicKey) &&
      sameKey(record.device_public_key_b64, self.devicePublicKeyB64)
    )
      return 'already_signed'
    // Comes after the check above, so a computer that needs nothing reports 'already_signed' even
    // while the vault can't wrap.
    if (!vault.canWrap()) return 'locked'
    // A computer without a record starts with 'backfill'. After `noteRecovered`, or with a record
    // that no longer holds, it starts with 'approve'.
    return selfSignWithRoot(self, !recovered && (!record || own?.reason === 'no_record') ? 'backfill' : 'approve')
  }

  // Calls made during a run get that run's promise, so the approval isn't posted twice. Errors
  // turn into 'failed' and don't reject.
  function afterUnlock(): Promise<AfterUnlock> {
    if (running) return running
    const run = afterUnlockNow()
      .catch((error: unknown) => {
        info('device_signing_after_unlock_failed', { error: String(error) })
        return 'failed' as const
      })
      .finally(() => {
        // After a `reset` a newer run may be stored here, and an older one that ends late must not
        // clear it.
        if (running === run) running = null
      })
    running = run
    return run
  }

  const logRetry = (error: unknown) => {
    info('signing_root_rewrap_failed', { error: String(error), will_retry: true })
    return false
  }

  /** Uploads the root wrapped under the new password, and returns whether nothing is left pending. */
  async function commitPending(): Promise<boolean> {
    const pending = await readPending()
    if (!pending) return true
    const self = await deps.whoIsSignedIn()
    // A copy that belongs to someone else stays stored until that person is signed in.
    if (!self || pending.sub !== self.sub || !vault.canWrap()) return false
    const secretKey = openRoot(vault.unwrap, [pending.wrapped_private])
    if (!secretKey) return pendingUnreadable(self)

    // The root itself signs the hash of its new copy, which ties the upload to someone who holds
    // the root. The body must repeat the same `issued_at`, because the signature covers it.
    const rewrap = {
      sub: self.sub,
      public_key_b64: pending.public_key_b64,
      wrapped_sha256: wrappedSha256(pending.wrapped_private),
      issued_at: new Date(deps.now()).toISOString(),
    }
    const signature_b64 = signBytes(rewrapSignedBytes(rewrap), secretKey)
    zero(secretKey)
    const { public_key_b64, wrapped_private } = pending
    const body = { public_key_b64, wrapped_private, rewrap: { issued_at: rewrap.issued_at, signature_b64 } }
    const answer = await self.request(ROOT_PATH, { method: 'POST', body })
    const code = errorCodeIn(answer.data)
    if (succeeded(answer)) {
      await dropPending()
      info('signing_root_rewrapped', {})
      return true
    }
    // A retry can't succeed once another root has taken this one's place, so the copy is dropped
    // and counts as settled.
    if (answer.status === 409 && code === 'ROOT_ATTESTATION_REQUIRED') {
      await dropPending('root_replaced')
      return true
    }
    info('signing_root_rewrap_failed', { status: answer.status, code, will_retry: true })
    return false
  }

  /**
   * The pending copy is under a password that isn't this vault's: either the change never took effect, or it did and the
   * vault still has the old password. Only in the first case the copy may go; in the second it is the only one left.
   */
  async function pendingUnreadable({ request }: SignedIn): Promise<boolean> {
    const answer = await request(ROOT_PATH)
    const served = succeeded(answer) ? servedRootFromApi(answer.data) : null
    const opened = served && openRoot(vault.unwrap, [served.wrapped])
    zero(opened)
    // While `undo` is set, the vault still has the old password as expected, so a served copy that
    // opens says nothing about how the change will end. The salt must be current as well before
    // the pending copy is dropped.
    if (opened && undo === undefined && (await saltIsCurrent(request, vault.salt()))) {
      await dropPending('server_copy_current')
      return true
    }
    info('signing_root_rewrap_stuck', { reason: 'pending_unreadable', status: answer.status })
    return false
  }

  /**
   * Runs before a password change. After "failed" the change must not go ahead, or only the old password would open the
   * root.
   */
  async function prepareRootRewrap(
    unwrapOld: (copy: WrappedPrivateKey) => Buffer,
    wrapNew: (privateKey: Uint8Array) => WrappedPrivateKey,
  ): Promise<'none' | 'failed' | 'prepared'> {
    // A run that makes the root right now would leave it under the old password.
    await running
    // Set again only after the new copy is written, so abandoning after 'none' or 'failed' leaves
    // the store alone.
    undo = undefined
    const self = await deps.whoIsSignedIn()
    if (!self?.sub) return 'none'
    const { sub, practiceId, request } = self
    const answer = await request(ROOT_PATH)
    const code = errorCodeIn(answer.data)
    if ((answer.status === 404 && code === 'NO_ROOT') || (await saysEmailOff(practiceId, answer))) return 'none'
    const served = succeeded(answer) ? servedRootFromApi(answer.data) : null
    if (!served) {
      info('signing_root_rewrap_prepare_failed', { status: answer.status, code })
      return 'failed'
    }

    const before = await readPending()
    const ours = before?.sub === sub && sameKey(before.public_key_b64, served.publicKeyB64)
    // The pending copy may be the only one under the old password if an earlier change was never
    // uploaded. Both belong to the same public key, so it doesn't matter which one opens.
    const secretKey = openRoot(unwrapOld, [...(ours ? [before.wrapped_private] : []), served.wrapped])
    if (!secretKey) {
      info('signing_root_rewrap_unreadable', {})
      return 'none'
    }
    try {
      const wrapped_private = wrapNew(secretKey)
      const prepared_at = new Date(deps.now()).toISOString()
      await pendingRewrap.write({ sub, public_key_b64: served.publicKeyB64, wrapped_private, prepared_at })
      // Null means that nothing was pending before, and abandoning then empties the store again.
      // Undefined means that there is nothing to undo.
      undo = before
      return 'prepared'
    } catch (error) {
      logWriteFailure(error)
      return 'failed'
    } finally {
      zero(secretKey)
    }
  }

  /** The password stays as it was. */
  async function abandonRootRewrap(): Promise<void> {
    if (undo === undefined) return
    const before = undo
    undo = undefined
    await pendingRewrap.write(before).catch(logWriteFailure)
  }

  /** The service took the new password and the vault has its key. What fails here is tried again at every unlock. */
  async function commitRootRewrap(): Promise<boolean> {
    // Must be cleared before the commit, or `pendingUnreadable` would take the change to be still
    // under way and keep the copy.
    undo = undefined
    return commitPending().catch(logRetry)
  }

  return {
    afterUnlock,
    /** Resolves when the run after an unlock, if there is one, has ended. */
    settled: async () => void (await running),
    /** A recovery code linked this computer, so the root approves it anew. */
    noteRecovered: () => {
      recovered = true
    },
    prepareRootRewrap,
    abandonRootRewrap,
    commitRootRewrap,
    /** The next person's run doesn't wait for this one's. */
    reset: () => {
      recovered = false
      // The old run isn't stopped, only no longer shared. `undo` stays, as it belongs to a
      // password change and not to a run.
      running = null
    },
  }
}
