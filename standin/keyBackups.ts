/*
 * Answers the requests by which people change what protects their keys, regain access with a
 * recovery code, or have a device vouched for. Three groups of routes are spread into one table
 * and share the world's key records. Control can pass from one group to another: a device that the
 * recovery routes put on the recovered list may afterwards be approved with the person's root key,
 * even while another approved device exists. Wrapped keys arrive ready-made from the client and
 * are stored as given.
 */
import type { BodyOf, KeyApi, KeyCopy, SignedApproval } from '#shared/account/keyApi.ts'

import { tellOfWraps } from './email/addressKeyRecords.ts'
import {
  approversOf,
  devicesOf,
  holdsLinks,
  keyRecords,
  sameScope,
  servesCopies,
  standingOf,
  type Scope,
} from './keyRecords.ts'
import { linesOf, linesWithFeed } from './lines.ts'
import { ok, refuse, type Answer, type Handler } from './router.ts'
import { approvalVerifies, rewrapVerifies, type RootRewrap } from './signatures.ts'
import { keySalts } from './signIn.ts'
import { endSessions, signedIn, timestamp, withToken, type Caller, type World } from './world.ts'

/**
 * Opening a backup and recovering a device draw on the same count per person.
 */
const MOST_CODE_TRIES = 5

/** What a password and a recovery code open, and the records by which devices vouch for one another. */
export function keyBackupRoutes(world: World) {
  return { ...passwordRoutes(world), ...recoveryRoutes(world), ...approvalRoutes(world) }
}

function passwordRoutes(world: World) {
  return {
    'GET /users/me/key-salt': withToken(world, (_request, { person }) => {
      const salt = keySalts(world)[person.sub]
      return salt ? ok({ salt }) : refuse(404, 'NO_KEY_SALT')
    }),
    'POST /users/me/key-salt': withToken(world, ({ body }, { person }) => {
      const salts = keySalts(world)
      // A salt is set here once. Replacing it goes through the password route, which takes the new
      // salt along with the rewrapped copies.
      if (salts[person.sub]) return refuse(409, 'KEY_SALT_EXISTS')
      const { salt } = body as BodyOf<'POST /users/me/key-salt'>
      salts[person.sub] = salt
      return ok({ salt })
    }),
    /** The password and every copy change together, or nothing does. */
    'POST /me/password': signedIn(world, ({ body }, caller) => {
      const { person, practiceId } = caller
      const given = body as BodyOf<'POST /me/password'>
      if (given.current_password !== person.password) return refuse(403, 'WRONG_PASSWORD')
      if (given.new_password.length < 8) return refuse(422, 'WEAK_PASSWORD')
      const records = keyRecords(world)
      // The scopes whose copies this device is served. Where it waits or was taken off, the client
      // cannot see the copies, so they are not demanded from it.
      const listed = [
        ...linesOf(world, practiceId, person.sub, linesWithFeed(world)).map((line) => ({
          scope_type: 'line',
          scope_id: line.id,
        })),
        { scope_type: 'practice', scope_id: practiceId },
        { scope_type: 'inbox', scope_id: person.sub },
      ].filter((scope) => servesCopies(world, caller, scope))
      // These are the stored objects themselves, not clones, which is why the loop at the end can
      // update them in place.
      const here = records.copies.filter(
        (one) => one.sub === person.sub && listed.some((scope) => sameScope(scope, one)),
      )
      // Brings the three request lists into one shape. Line entries carry their own id; practice
      // and inbox entries need none, since the caller has one of each, so it is filled in here. A
      // list left out counts as empty.
      const named = (type: 'line' | 'practice' | 'inbox') => {
        const id = (one: object) =>
          type === 'line' ? (one as { line_id: string }).line_id : type === 'practice' ? practiceId : person.sub
        const rewrapped: KeyCopy[] = given[`${type}_keys`] ?? []
        const unreadable = given.unreadable?.[`${type}_keys`] ?? []
        const scoped = <T extends object>(one: T) => ({ ...one, scope_type: type, scope_id: id(one) })
        return { rewrapped: rewrapped.map(scoped), unreadable: unreadable.map(scoped) }
      }
      const all = [named('line'), named('practice'), named('inbox')]
      // The version has to match too, because a scope keeps one copy per version. With versions 1
      // and 2 stored, a request that names only version 2 is refused with KEYS_CHANGED.
      const has = (list: (Scope & { key_version: number })[], copy: Scope & { key_version: number }) =>
        list.find((one) => sameScope(one, copy) && one.key_version === copy.key_version)
      const rewrapped = all.flatMap((one) => one.rewrapped)
      const unreadable = all.flatMap((one) => one.unreadable)
      // A client that sends the salt it worked from is refused if another has been stored since;
      // leaving old_salt out skips this check.
      if (given.old_salt && given.old_salt !== keySalts(world)[person.sub]) return refuse(409, 'KEYS_CHANGED')
      // Every copy found must be either rewrapped or declared unreadable, so the client cannot
      // overlook one by accident.
      if (here.some((copy) => !has(rewrapped, copy) && !has(unreadable, copy))) return refuse(409, 'KEYS_CHANGED')

      // Writing starts here. All refusals stand above and nothing is awaited in between; a refusal
      // added below would leave a half-made change.
      person.password = given.new_password
      if (given.new_salt) keySalts(world)[person.sub] = given.new_salt
      for (const copy of here) {
        // A copy declared unreadable falls back to itself and keeps its old contents. From a
        // rewrapped one only nonce and ciphertext are taken, so version and public key stay as
        // stored.
        const { nonce, ciphertext } = (has(rewrapped, copy) as (Scope & KeyCopy) | undefined) ?? copy
        Object.assign(copy, { nonce, ciphertext })
      }
      return ok({ ok: true, keys_rewrapped: rewrapped.length > 0 })
    }),
  } satisfies Partial<Record<keyof KeyApi, Handler>>
}

function recoveryRoutes(world: World) {
  const records = () => keyRecords(world)
  /** Null when the code is right; wrong ones are counted. */
  function codeProblem(sub: string, verifier: string, code: string): Answer | null {
    // The limit is checked before the code. After four wrong tries the right code still works and
    // clears the count; after five even the right one gets 429.
    const tries = records().codeTries
    if ((tries[sub] ?? 0) >= MOST_CODE_TRIES) return refuse(429, 'RATE_LIMITED')
    if (records().recoveryCodes[sub] === verifier) {
      delete tries[sub]
      return null
    }
    tries[sub] = (tries[sub] ?? 0) + 1
    // The error code is a parameter because the two routes that call this report a wrong code
    // under different names.
    return refuse(403, code)
  }

  /** Whoever has only reset the password by e-mail must not be able to give themselves a code. */
  function waitsForApproval({ session, person, deviceId }: Omit<Caller, 'practiceId'>): boolean {
    // A session without a practice is checked against all practices, and waiting in one of them is
    // enough to hold the person back.
    const practices = session.practiceId ? [session.practiceId] : world.records.practices.map(({ id }) => id)
    return practices.some((practiceId) => standingOf(world, practiceId, person.sub, deviceId) === 'waiting')
  }

  return {
    'GET /me/recovery-code': withToken(world, (_request, { person }) => {
      const exists = person.sub in records().recoveryCodes
      return ok({ exists, origin: exists ? 'device' : null })
    }),
    'PUT /me/recovery-code': withToken(world, ({ body }, caller) => {
      if (waitsForApproval(caller)) return refuse(409, 'LINK_APPROVAL_REQUIRED')
      records().recoveryCodes[caller.person.sub] = (body as BodyOf<'PUT /me/recovery-code'>).verifier
      return ok()
    }),
    'GET /me/key-backup': withToken(world, (_request, { person }) => {
      const backup = records().backups[person.sub]
      if (!backup) return ok({ exists: false, current: false })
      // The listing shows only which scopes and versions are covered. The complete parts are
      // handed out by the open route, once the code has been checked.
      const parts = backup.parts.map(({ scope_type, scope_id, key_versions }) => ({
        scope_type,
        scope_id,
        key_versions,
      }))
      // The backup keeps the hash of the code it was made with, so current turns false as soon as
      // a different recovery code is stored.
      return ok({
        exists: true,
        current: backup.code_hash === records().recoveryCodes[person.sub],
        backup_public_key_b64: backup.backup_public_key_b64,
        updated_at: backup.updatedAt,
        kdf: backup.kdf,
        parts,
      })
    }),
    'PUT /me/key-backup': withToken(world, ({ body }, caller) => {
      if (waitsForApproval(caller)) return refuse(409, 'LINK_APPROVAL_REQUIRED')
      const { person } = caller
      const { backups, recoveryCodes } = records()
      const given = body as BodyOf<'PUT /me/key-backup'>
      const updatedAt = timestamp(world)
      // The request has two shapes: with code_hash it replaces the whole backup, without it the
      // parts are merged into the existing one.
      if ('code_hash' in given) {
        // The new code's verifier has to be stored before its backup, or the hash matches nothing.
        if (recoveryCodes[person.sub] !== given.code_hash) return refuse(403, 'INVALID_RECOVERY_CODE')
        backups[person.sub] = { ...given, updatedAt }
        return ok()
      }
      const backup = backups[person.sub]
      if (!backup) return refuse(404, 'NO_BACKUP')
      // Merging parts made for a different backup key would leave a record that names one key but
      // holds parts for two.
      if (backup.backup_public_key_b64 !== given.backup_public_key_b64) return refuse(409, 'BACKUP_CHANGED')
      // Parts are replaced whole per scope. With A and B stored and a new B sent, the result is A
      // and the new B; the versions inside a part are not merged, so it must bring all that should
      // remain.
      const kept = backup.parts.filter((part) => !given.parts.some((one) => sameScope(one, part)))
      backups[person.sub] = { ...backup, parts: [...kept, ...given.parts], updatedAt }
      return ok()
    }),
    'POST /me/key-backup/open': withToken(world, ({ body }, { person }) => {
      const backup = records().backups[person.sub]
      // Answered before the code is looked at, so a missing backup costs no try.
      if (!backup) return refuse(404, 'NO_BACKUP')
      const problem = codeProblem(person.sub, (body as { code_hash: string }).code_hash, 'INVALID_RECOVERY_CODE')
      const { kdf, backup_public_key_b64, parts } = backup
      return problem ?? ok({ kdf, backup_public_key_b64, parts })
    }),
    'POST /device-links/recover': signedIn(world, ({ body }, { person, practiceId, session }) => {
      const { device_id, recovery_code_verifier, remove_other_devices } = body as BodyOf<'POST /device-links/recover'>
      const problem = codeProblem(person.sub, recovery_code_verifier, 'RECOVERY_CODE_INVALID')
      if (problem) return problem
      // From now on standingOf no longer reports this device as waiting, and the approval route
      // accepts the person's root for it.
      records().recovered.push(device_id)
      const others = world.records.devices.filter(
        (one) => one.sub === person.sub && one.practiceId === practiceId && one.deviceId !== device_id && !one.removed,
      )
      if (remove_other_devices) {
        // A removed device stays in the records, so the list of approvals can still show it as
        // revoked, while devicesOf leaves it out.
        for (const one of others) one.removed = true
        // The session making this request is spared by identity; the person's others are picked
        // whatever their practice.
        endSessions(world, (one) => one.sub === person.sub && one !== session, 'SESSION_REVOKED', {
          reason: 'recovered_with_code',
          practice_id: practiceId,
        })
      }
      // The list was gathered before the removal, so the difference is the number just removed:
      // with three others it is 3 when the flag is set and 0 otherwise.
      const kept = others.filter((one) => !one.removed)
      return ok({
        standing: 'recovered',
        removed_devices: others.length - kept.length,
        kept_devices: kept.map((one) => ({ device_id: one.deviceId, device_name: one.name, platform: one.platform })),
      })
    }),
  } satisfies Partial<Record<keyof KeyApi, Handler>>
}

function approvalRoutes(world: World) {
  const records = () => keyRecords(world)

  // Both approval routes end here. Ownership, the record's contents and the signature are checked
  // in that order, and nothing is written until all three hold.
  function store(deviceId: string, approval: SignedApproval, { person, practiceId }: Caller): Answer {
    const { sub, device_id, practice_id, signer_kind, signer_device_id } = approval.record
    const own = devicesOf(world, practiceId, [person.sub]).map((one) => one.deviceId)
    if (sub !== person.sub || !own.includes(deviceId)) return refuse(403, 'NOT_YOUR_DEVICE')
    if (device_id !== deviceId || practice_id !== practiceId) return refuse(422, 'RECORD_MISMATCH')
    // A signing device must be one of the person's own in this practice, not removed, and hold a
    // link that is not revoked.
    const signer = own.find((id) => id === signer_device_id && holdsLinks(world, id)) ?? ''
    // A root signature is checked against the person's stored root, any other against the key that
    // the signing device registered, so that key has to be registered first.
    const signerKey =
      signer_kind === 'person_root' ? records().roots[sub]?.public_key_b64 : records().signingKeys[signer]
    if (!approvalVerifies(approval, signerKey)) return refuse(403, 'BAD_SIGNATURE')
    records().approvals[deviceId] = { ...approval, createdAt: timestamp(world) }
    // Only a signed device is handed the keys of e-mail addresses.
    tellOfWraps(world, practiceId)
    return ok()
  }

  return {
    'POST /devices/:id/signing-key': signedIn(world, ({ params: { id = '' }, body }, { person }) => {
      if (!world.records.devices.some((one) => one.deviceId === id && one.sub === person.sub))
        return refuse(404, 'DEVICE_NOT_FOUND')
      const { signing_public_key_b64: key } = body as BodyOf<'POST /devices/:id/signing-key'>
      const known = records().signingKeys[id]
      // The first key stays. Sending the same one again succeeds with created false; a different
      // one is refused.
      if (known && known !== key) return refuse(409, 'SIGNING_KEY_EXISTS')
      records().signingKeys[id] = key
      return ok({ created: !known })
    }),
    'POST /devices/:id/approval': signedIn(world, ({ params: { id = '' }, body }, caller) => {
      const { person, practiceId } = caller
      const approval = body as SignedApproval
      const byRoot = approval.record.signer_kind === 'person_root'
      const another = approversOf(world, practiceId, person.sub, id).some((one) => one.deviceId in records().approvals)
      // The root is enough for the person's first approved device and for a recovered one. Once
      // another linked device has an approval, a root signature no longer suffices.
      if (byRoot && another && !records().recovered.includes(id)) return refuse(403, 'APPROVAL_FROM_DEVICE_REQUIRED')
      return store(id, approval, caller)
    }),
    'POST /devices/:id/approval/backfill': signedIn(world, ({ params: { id = '' }, body }, caller) => {
      // Gives a record to a device that already holds keys but has none yet; an existing approval
      // is not replaced this way.
      if (!holdsLinks(world, id)) return refuse(403, 'NOT_LINKED')
      return id in records().approvals
        ? refuse(403, 'BACKFILL_NOT_ELIGIBLE')
        : store(id, body as SignedApproval, caller)
    }),
    'GET /practice/devices/approvals': signedIn(world, (_request, { practiceId }) => {
      const members = world.records.memberships.filter((one) => one.practiceId === practiceId).map((one) => one.sub)
      const devices = world.records.devices.filter((one) => one.practiceId === practiceId)
      const { approvals, roots } = records()
      return ok({
        devices: devices.map(({ sub, deviceId, removed }) => {
          // The empty object lets the destructuring work for a device without an approval; record
          // is then undefined, which selects the unsigned answer.
          const { record, signature_b64, createdAt } = approvals[deviceId] ?? {}
          if (!record)
            return { sub, device_id: deviceId, state: removed ? 'revoked' : 'not_yet_signed', reason: 'no_record' }
          const state = removed ? 'revoked' : 'signed'
          return { sub, device_id: deviceId, state, record: { ...record, signature_b64, created_at: createdAt } }
        }),
        roots: members.flatMap((sub) => {
          const root = roots[sub]
          return root ? [{ sub, version: 1, public_key_b64: root.public_key_b64 }] : []
        }),
      })
    }),
    'GET /users/me/signing-root': signedIn(world, (_request, { person, practiceId, deviceId }) => {
      // The answer includes the wrapped private key, so a waiting device is turned away before the
      // root is read.
      if (standingOf(world, practiceId, person.sub, deviceId) === 'waiting')
        return refuse(403, 'LINK_APPROVAL_REQUIRED')
      const root = records().roots[person.sub]
      return root ? ok(root) : refuse(404, 'NO_ROOT')
    }),
    'POST /users/me/signing-root': signedIn(world, ({ body }, { person }) => {
      const { public_key_b64, wrapped_private, rewrap } = body as RootRewrap
      const known = records().roots[person.sub]
      // The first root is taken without proof. After that the public key is fixed, and only the
      // wrapping of the private key can change, with a rewrap whose signature verifies.
      if (known && (!rewrap || known.public_key_b64 !== public_key_b64)) return refuse(409, 'ROOT_ATTESTATION_REQUIRED')
      if (known && !rewrapVerifies(person.sub, body as RootRewrap)) return refuse(403, 'BAD_SIGNATURE')
      records().roots[person.sub] = { public_key_b64, wrapped_private }
      return ok()
    }),
  } satisfies Partial<Record<keyof KeyApi, Handler>>
}
