/*
 * Answers the requests through which devices publish, fetch and hand over end-to-end keys. Nothing
 * here encrypts or decrypts: public keys, wrapped copies and sealed updates are stored and passed
 * on as they come. All handlers share the records behind keyRecords(world), where a key is found
 * by its scope and a link ties one device to one scope and notes the key version it holds. New
 * versions go through keyChangeRefusal and then nextVersion, which leaves the other devices' links
 * behind until someone hands them the new key. A device without access files a link request, and
 * an approval gives it links and sealed keys.
 */
import { randomInt, randomUUID } from 'node:crypto'

import type { BodyOf, KeyApi, KeyCopy, NewKey } from '#shared/account/keyApi.ts'
import { DAY_MS, MINUTE_MS } from '#shared/time/day.ts'

import { recordLinkAnswer } from './account/activity.ts'
import { tellOfWraps } from './email/addressKeyRecords.ts'
import { keyBackupRoutes } from './keyBackups.ts'
import {
  approversOf,
  copiesFor,
  currentVersion,
  devicesOf,
  keyChangeRefusal,
  keyOf,
  keyRecords,
  link,
  linkAnswer,
  linkOf,
  mayHoldKeys,
  nameOf,
  standingOf,
  storeCopy,
  storeUpdates,
  updatesFor,
  type HandOver,
  type Scope,
} from './keyRecords.ts'
import { isAdmin, linesOf, linesWithFeed, lineRecords } from './lines.ts'
import { ok, refuse, type Answer, type Handler, type Routes } from './router.ts'
import { signedIn, timestamp, type Caller, type Device, type World } from './world.ts'

/**
 * Much shorter than the day a request lives, so expire() may give one request several codes in
 * turn.
 */
const CODE_LIFETIME_MS = 30 * MINUTE_MS

const lineScope = (id: string | undefined): Scope => ({ scope_type: 'line', scope_id: id ?? '' })
const practiceScope = (id: string): Scope => ({ scope_type: 'practice', scope_id: id })
/**
 * The person's own sub is the scope id, so each person has a single inbox scope, and the inbox_id
 * in the answers below is that sub.
 */
const inboxScope = (sub: string): Scope => ({ scope_type: 'inbox', scope_id: sub })

/**
 * The form in which clients see a device that can approve; its public key and owner are left out.
 */
const approver = (device: Device) => ({
  device_id: device.deviceId,
  device_name: device.name,
  platform: device.platform,
  last_seen_at: device.lastSeenAt,
})

/** End-to-end keys as the service keeps them: public keys, and private ones only wrapped or sealed. */
export function keyRoutes(world: World): Routes {
  // The type asks for a handler for each KeyApi route but GET /devices, so a route that no group
  // supplies is a type error here. Should two groups name the same route, the later spread wins.
  const all: Record<Exclude<keyof KeyApi, 'GET /devices'>, Handler> = {
    ...lineKeyRoutes(world),
    ...practiceKeyRoutes(world),
    ...inboxKeyRoutes(world),
    ...linkRoutes(world),
    ...keyBackupRoutes(world),
  }
  return all
}

/** Adds a scope's next version, whose maker holds it from then on. */
export function nextVersion(world: World, { person, deviceId }: Caller, scope: Scope, body: NewKey): number {
  const records = keyRecords(world)
  // An existing key is the stored record itself and is changed in place below; a first key starts
  // from an empty list of versions.
  const key = keyOf(world, scope) ?? {
    ...scope,
    versions: [],
    createdAt: timestamp(world),
    rotationRequired: false,
  }
  // Numbers run on from the current version: a scope without a key gets 0 + 1 = 1, and a key at
  // version 3 gets 4.
  const key_version = (currentVersion(key)?.key_version ?? 0) + 1
  key.versions.push({ key_version, public_key_b64: body.public_key_b64 })
  // A new version is what endMembership asked for, so the request is settled here.
  key.rotationRequired = false
  // The record is taken out by identity and put back at the end, which serves a first key and a
  // later version alike without listing it twice.
  records.keys = [...records.keys.filter((one) => one !== key), key]
  // The maker's own wrapped private key is filed under the new number, so the maker can fetch it
  // again through copiesFor.
  storeCopy(world, person.sub, scope, { key_version, public_key_b64: body.public_key_b64, ...body.wrapped_private_key })
  // Only the maker's device moves up. Other links keep their old number, say 3 when the key is now
  // at 4, and that gap is how pending-devices finds them. A caller without a device id gets a copy
  // but no link.
  if (deviceId) link(world, { deviceId, sub: person.sub }, scope).version = key_version
  return key_version
}

/**
 * Shared by the line and practice routes. The updates are stored only when keyChangeRefusal has
 * nothing to object, because ?? doesn't evaluate its right side otherwise.
 */
const handOver = (world: World, caller: Caller, scope: Scope, body: unknown): Answer =>
  keyChangeRefusal(world, caller, scope) ?? ok({ count: storeUpdates(world, scope, body as HandOver) })

function lineKeyRoutes(world: World) {
  // Looked up again on each call, so a change of members counts from the next request on.
  const lineOf = (id: string | undefined) => linesWithFeed(world).find((one) => one.id === id)
  /** Answers who is on the line, and those who run the practice: they give new lines their keys. */
  const member = (handler: (caller: Caller, scope: Scope, body: unknown, sub: string) => Answer): Handler =>
    signedIn(world, ({ params, body }, caller) =>
      lineOf(params.id)?.members.includes(caller.person.sub) ||
      (lineOf(params.id)?.practiceId === caller.practiceId && isAdmin(world, caller))
        ? handler(caller, lineScope(params.id), body, params.sub ?? '')
        : refuse(403, 'NOT_A_MEMBER'),
    )
  // While a scope has no key yet the answer says version 1, the number nextVersion will give to
  // the first one.
  const targets = (scope: Scope, devices: Device[]) =>
    ok({
      key_version: currentVersion(keyOf(world, scope))?.key_version ?? 1,
      devices: devices.map((one) => ({ device_id: one.deviceId, sub: one.sub, public_key_b64: one.publicKey })),
    })
  // The devices that may be handed this line's key. A device with no link yet stays in the list;
  // only a revoked link, or mayHoldKeys saying no, takes it out. An unknown line has no members
  // and so no devices.
  const membersDevices = ({ practiceId }: Caller, scope: Scope) =>
    devicesOf(world, practiceId, lineOf(scope.scope_id)?.members ?? []).filter(
      (one) => mayHoldKeys(world, one) && !linkOf(world, one.deviceId, scope)?.revoked,
    )

  return {
    'GET /users/me/line-keys': signedIn(world, (_request, caller) => {
      const { practiceId, person, deviceId } = caller
      const standing = standingOf(world, practiceId, person.sub, deviceId)
      // Copies are looked up over linesWithFeed, while the missing keys further down are worked
      // out from the person's current lines alone.
      const lines = linesOf(world, practiceId, person.sub, linesWithFeed(world)).map((one) => lineScope(one.id))
      // A line may yield several copies or none, and each one is marked with its line so that the
      // flat list can be told apart.
      const copies = lines.flatMap((scope) =>
        copiesFor(world, caller, scope).map((copy) => ({ line_id: scope.scope_id, ...copy })),
      )
      // Nobody hands over the key of a line that was given up.
      const current = linesOf(world, practiceId, person.sub).map((one) => lineScope(one.id))
      // A line counts as missing only if it has a key and the caller got no copy of it. A line
      // without a key is left out, since there is nothing to hand over yet.
      const missing = current
        .map((scope) => scope.scope_id)
        .filter((id) => keyOf(world, lineScope(id)) && !copies.some((copy) => copy.line_id === id))
      const approvers = approversOf(world, practiceId, person.sub, deviceId).map(approver)
      // Someone on a line gets the practice key along with the line's.
      const practice = practiceScope(practiceId)
      // The practice key is asked for by itself only when the person is on no line at all. With
      // even one current line this is false, and the line ids carry the request instead.
      const lacksPracticeKey =
        current.length === 0 && !!keyOf(world, practice) && copiesFor(world, caller, practice).length === 0
      // A newcomer's computer links itself to their own forms inbox, which opens nothing of the practice.
      const isNewcomer =
        standing === 'linked' &&
        approvers.length === 0 &&
        (missing.length > 0 || lacksPracticeKey) &&
        !(lacksPracticeKey ? [practice] : current).some((scope) => linkOf(world, deviceId, scope))
      // A newcomer is reported as first_device although standingOf says linked. Take a person on
      // one line that has a key, with no copy of it, no approvers and no link from this device:
      // missing holds that line, so the standing changes. A link to the line, even a revoked one,
      // would keep it at linked.
      const details = {
        standing: isNewcomer ? 'first_device' : standing,
        needs_approval: { line_ids: missing, practice: lacksPracticeKey },
        unlinked_line_ids: lines
          .map((one) => one.scope_id)
          .filter((id) => linkOf(world, deviceId, lineScope(id))?.revoked),
        approvers,
        recovery_required: false,
        member_can_approve: missing.length > 0 || lacksPracticeKey,
      }
      // Only a waiting device is refused. It gets no copies, but the details still go along, so it
      // can tell which keys it lacks and who could approve it.
      if (standing !== 'waiting') return ok({ keys: copies, link: details })
      const { status, body } = refuse(409, 'LINK_APPROVAL_REQUIRED')
      // The usual refusal body is kept and the link details are added to it, so the error code
      // stays where clients look for it.
      return { status, body: { ...(body as object), link: details } }
    }),
    'POST /lines/:id/keypair': member((caller, scope, body) => {
      // Must be read before nextVersion runs, which creates the key; afterwards it would be true
      // for a first key as well.
      const rotated = keyOf(world, scope) !== undefined
      return (
        keyChangeRefusal(world, caller, scope) ??
        ok({ key_version: nextVersion(world, caller, scope, body as NewKey), rotated })
      )
    }),
    'POST /lines/:id/members/me/wrapped-key': member(({ person }, scope, body) => {
      // Files a copy under the caller's own sub. The version doesn't change here, so
      // keyChangeRefusal isn't asked.
      storeCopy(world, person.sub, scope, body as KeyCopy)
      return ok()
    }),
    'GET /lines/:id/linked-devices': member((caller, scope) =>
      targets(
        scope,
        membersDevices(caller, scope).filter((one) => linkOf(world, one.deviceId, scope)),
      ),
    ),
    'GET /lines/:id/members/:sub/devices': member((caller, scope, _body, sub) =>
      targets(
        scope,
        membersDevices(caller, scope).filter((one) => one.sub === sub),
      ),
    ),
    'GET /lines/:id/members/pending-devices': member((caller, scope) => {
      // Without a key this is 0, not the 1 that targets reports, so the comparison below finds
      // nobody pending for a key that doesn't exist.
      const version = currentVersion(keyOf(world, scope))?.key_version ?? 0
      // A missing link counts as version 0. With the key at 2, a device at 1, one just approved at
      // 0 and one never linked all count as lacking it, while one at 2 does not.
      const lacks = (one: Device) => (linkOf(world, one.deviceId, scope)?.version ?? 0) < version
      return targets(scope, membersDevices(caller, scope).filter(lacks))
    }),
    'POST /lines/:id/key-updates': member((caller, scope, body) => handOver(world, caller, scope, body)),
    'GET /line-key-updates/me': signedIn(world, (_request, { deviceId, person }) => {
      // Updates stay stored by device, so the members are checked at reading time: someone who is
      // no longer on a line doesn't get its updates. Running the practice is not enough here,
      // unlike in the routes that use member.
      const mine = updatesFor(world, deviceId, 'line').filter((one) =>
        lineOf(one.scope_id)?.members.includes(person.sub),
      )
      return ok({ updates: mine.map(({ scope_id, ciphertext_b64 }) => ({ line_id: scope_id, ciphertext_b64 })) })
    }),
  } satisfies Partial<Record<keyof KeyApi, Handler>>
}

function practiceKeyRoutes(world: World) {
  const colleagues = (practiceId: string) =>
    world.records.memberships.filter((one) => one.practiceId === practiceId).map((one) => one.sub)

  return {
    'GET /practice-key': signedIn(world, (_request, caller) => {
      const scope = practiceScope(caller.practiceId)
      const key = keyOf(world, scope)
      // Stays undefined when there is no key, which the answer turns into null. The fields of the
      // current version are laid flat beside the state of the key itself.
      const record = key && {
        ...currentVersion(key),
        rotation_required: key.rotationRequired,
        rotation_reason: null,
        created_at: key.createdAt,
      }
      // practice_unlinked is true only for a link that was revoked; a device that was never linked
      // gets false.
      return ok({
        key: record ?? null,
        wrapped_private_keys: copiesFor(world, caller, scope),
        practice_unlinked: Boolean(linkOf(world, caller.deviceId, scope)?.revoked),
      })
    }),
    'POST /practice-key': signedIn(world, ({ body }, caller) => {
      const scope = practiceScope(caller.practiceId)
      // Only the first version is made here. Later ones go through the rotate route, which checks
      // the version the caller started from.
      if (keyOf(world, scope)) return refuse(409, 'PRACTICE_KEY_EXISTS')
      return (
        keyChangeRefusal(world, caller, scope) ?? ok({ key_version: nextVersion(world, caller, scope, body as NewKey) })
      )
    }),
    'POST /practice-key/wrapped': signedIn(world, ({ body }, { practiceId, person }) => {
      // The body nests the wrapped key, but a stored copy is flat, so the version fields and the
      // wrapped fields are merged into one object.
      const { wrapped_private_key, ...version } = body as BodyOf<'POST /practice-key/wrapped'>
      storeCopy(world, person.sub, practiceScope(practiceId), { ...version, ...wrapped_private_key })
      return ok()
    }),
    'POST /practice-key/rotate': signedIn(world, ({ body }, caller) => {
      const scope = practiceScope(caller.practiceId)
      const { expected_version, ...key } = body as BodyOf<'POST /practice-key/rotate'>
      // Keeps two rotations from following each other unnoticed. If two devices both start from
      // version 3, the first makes 4, and the second, still expecting 3, is refused and has to
      // read the key again. A practice without a key is refused too, as it has no version to
      // match.
      if (currentVersion(keyOf(world, scope))?.key_version !== expected_version) return refuse(409, 'VERSION_CHANGED')
      return keyChangeRefusal(world, caller, scope) ?? ok({ key_version: nextVersion(world, caller, scope, key) })
    }),
    'GET /practice-key/devices': signedIn(world, (_request, { practiceId }) => {
      const scope = practiceScope(practiceId)
      const version = currentVersion(keyOf(world, scope))?.key_version ?? 1
      // The same conditions as for a line's devices, applied to everyone with a membership in the
      // practice.
      const devices = devicesOf(world, practiceId, colleagues(practiceId)).filter(
        (one) => mayHoldKeys(world, one) && !linkOf(world, one.deviceId, scope)?.revoked,
      )
      // A link alone isn't enough to count as linked: it has to be at the current version. A
      // device linked at 1 while the key is at 2 is listed with linked false, so it can be handed
      // the new key.
      return ok({
        key_version: version,
        devices: devices.map((one) => ({
          device_id: one.deviceId,
          sub: one.sub,
          public_key_b64: one.publicKey,
          linked: linkOf(world, one.deviceId, scope)?.version === version,
        })),
      })
    }),
    'POST /practice-key/key-updates': signedIn(world, ({ body }, caller) =>
      handOver(world, caller, practiceScope(caller.practiceId), body),
    ),
    'GET /practice-key-updates/me': signedIn(world, (_request, { deviceId }) =>
      ok({ updates: updatesFor(world, deviceId, 'practice').map(({ ciphertext_b64 }) => ({ ciphertext_b64 })) }),
    ),
  } satisfies Partial<Record<keyof KeyApi, Handler>>
}

function inboxKeyRoutes(world: World) {
  return {
    'GET /inbox-keys/me': signedIn(world, (_request, caller) => {
      const scope = inboxScope(caller.person.sub)
      const key = keyOf(world, scope)
      // A missing inbox key is a 404, whereas GET /practice-key answers a missing key with null.
      if (!key) return refuse(404, 'NO_INBOX_KEY')
      const wrapped_private_keys = copiesFor(world, caller, scope)
      return ok({ inbox_id: scope.scope_id, ...currentVersion(key), wrapped_private_keys })
    }),
    'POST /inbox-keys': signedIn(world, ({ body }, caller) => {
      const scope = inboxScope(caller.person.sub)
      // The check comes before nextVersion, which would otherwise add a second version to the
      // existing key.
      if (keyOf(world, scope)) return refuse(409, 'INBOX_KEY_EXISTS')
      return (
        keyChangeRefusal(world, caller, scope) ??
        ok({ inbox_id: scope.scope_id, key_version: nextVersion(world, caller, scope, body as NewKey) })
      )
    }),
    'POST /inbox-keys/wrapped': signedIn(world, ({ body }, { person }) => {
      const { wrapped_private_key, ...version } = body as BodyOf<'POST /inbox-keys/wrapped'>
      storeCopy(world, person.sub, inboxScope(person.sub), { ...version, ...wrapped_private_key })
      return ok()
    }),
    'GET /inbox-key-updates/me': signedIn(world, (_request, { deviceId }) =>
      ok({ updates: updatesFor(world, deviceId, 'inbox').map(({ ciphertext_b64 }) => ({ ciphertext_b64 })) }),
    ),
  } satisfies Partial<Record<keyof KeyApi, Handler>>
}

function linkRoutes(world: World) {
  // A function, so each request reads the records as they are then.
  const records = () => keyRecords(world)
  const requestOf = (id: string | undefined) => records().requests.find((one) => one.request_id === id)
  // The number runs from 0 to 999999 and is padded, so 4217 becomes 004217 and a code has six
  // digits in every case.
  const newCode = () => ({
    verification_code: String(randomInt(1_000_000)).padStart(6, '0'),
    code_expires_at: new Date(world.now() + CODE_LIFETIME_MS).toISOString(),
  })
  /** A request waits for a day, and changes its code meanwhile. */
  const expire = () => {
    // There is no timer: the handlers that call this bring the requests up to date when they read
    // them. The age of the request is tested before its code, so one past its day gets no new
    // code. A request made at 9:00 and next read at 10:00 has outlived its 9:30 code and gets one
    // that lasts until 10:30.
    for (const one of records().requests.filter(({ status }) => status === 'waiting'))
      if (Date.parse(one.created_at ?? '') + DAY_MS < world.now()) one.status = 'expired'
      else if (Date.parse(one.code_expires_at) < world.now()) Object.assign(one, newCode())
  }
  /** Another device of the same person, someone who shares a line with them, or for the practice key any colleague. */
  const mayAnswer = (
    { practiceId, person, deviceId }: Caller,
    request: { requester_sub: string; device_id: string; scope_type: string },
  ) =>
    request.device_id !== deviceId &&
    standingOf(world, practiceId, person.sub, deviceId) === 'linked' &&
    (request.requester_sub === person.sub ||
      request.scope_type === 'practice' ||
      linesOf(world, practiceId, person.sub).some((line) => line.members.includes(request.requester_sub)))

  return {
    'POST /device-links/self': signedIn(world, ({ body }, { practiceId, person }) => {
      const { scope_type, scope_ids, device_id } = body as BodyOf<'POST /device-links/self'>
      // The standing is that of the device named in the body, which is also the one that gets the
      // links.
      if (standingOf(world, practiceId, person.sub, device_id) === 'waiting')
        return refuse(409, 'LINK_APPROVAL_REQUIRED')
      const scopes = scope_ids.map((scope_id) => ({ scope_type, scope_id }))
      // One revoked scope refuses the whole request before any link is made. A device can't lift
      // its own revocation this way; an approval does that by setting revoked back to null.
      const removed = scopes.find((scope) => linkOf(world, device_id, scope)?.revoked)
      if (removed) return refuse(409, 'LINK_REVOKED', removed)
      const links = scopes.map((scope) => link(world, { deviceId: device_id, sub: person.sub }, scope))
      // A computer declares an address once it has opened the person's own copy.
      for (const one of links)
        if (scope_type === 'email_address') one.version = currentVersion(keyOf(world, one))?.key_version ?? 0
      return ok({ links: links.map((one) => linkAnswer(world, one)) })
    }),
    'GET /device-links': signedIn(world, ({ query }, { practiceId }) => {
      // Links are matched to the practice through the devices registered in it.
      const ids = new Set(
        world.records.devices.filter((one) => one.practiceId === practiceId).map((one) => one.deviceId),
      )
      // Both filters are optional. Without scope_id links of all scopes are listed, and revoked
      // ones appear only when include_revoked is exactly true.
      const links = records().links.filter(
        (one) =>
          ids.has(one.deviceId) &&
          (!query.get('scope_id') || one.scope_id === query.get('scope_id')) &&
          (!one.revoked || query.get('include_revoked') === 'true'),
      )
      return ok({ links: links.map((one) => linkAnswer(world, one)) })
    }),
    'POST /device-links/:id/revoke': signedIn(world, ({ params, body }, caller) => {
      const found = records().links.find((one) => one.id === params.id)
      if (!found) return refuse(404, 'LINK_NOT_FOUND')
      // People may revoke links of their own devices; for those of others the caller has to be an
      // admin.
      if (found.sub !== caller.person.sub && !isAdmin(world, caller)) return refuse(403, 'ADMIN_REQUIRED')
      // The reason itself is stored and doubles as the mark that the link is revoked. The link
      // stays in the records, because its presence keeps the device out of the hand-over lists and
      // stops it from linking itself again.
      found.revoked = (body as { reason?: string } | null)?.reason ?? 'revoked'
      return ok()
    }),
    'POST /link-requests': signedIn(world, ({ body }, { practiceId, person }) => {
      const asked = body as BodyOf<'POST /link-requests'>
      // Built without practiceId and sealed_keys, since this object is also the answer; the stored
      // record below adds both.
      const request = {
        request_id: randomUUID(),
        status: 'waiting',
        app_id: asked.app_id,
        scope_type: asked.scope_type,
        device_id: asked.device_id,
        device_public_key_b64: asked.device_public_key_b64,
        device_signing_public_key_b64: records().signingKeys[asked.device_id] ?? null,
        requester_sub: person.sub,
        created_at: new Date(world.now()).toISOString(),
        ...newCode(),
      }
      records().requests.push({ ...request, practiceId, sealed_keys: [] })
      const approvers = approversOf(world, practiceId, person.sub, asked.device_id)
      // The same approvers appear twice in the answer, here by name and time of use only, and
      // under approvers with their device ids.
      const waiting_for = approvers.map((one) => ({
        device_name: one.name,
        platform: one.platform,
        last_used_at: one.lastSeenAt,
      }))
      world.signal({ type: 'practice_todos_changed' }, { practiceId })
      return ok({ ...request, waiting_for, approvers: approvers.map(approver) })
    }),
    'GET /link-requests/pending': signedIn(world, (_request, caller) => {
      // Runs before the list is read, so a request past its day is left out and the codes shown
      // are still valid.
      expire()
      const items = records().requests.filter(
        (one) => one.status === 'waiting' && one.practiceId === caller.practiceId && mayAnswer(caller, one),
      )
      // Sealed keys and the practice are dropped from each item, as the stored record holds more
      // than an approver needs.
      return ok({
        items: items.map(({ sealed_keys: _keys, practiceId: _practice, ...item }) => {
          // The asking device may not be among the registered ones; its name and platform are then
          // null and the request is still listed.
          const device = world.records.devices.find((one) => one.deviceId === item.device_id)
          const requester_name = nameOf(world, item.requester_sub)
          return { ...item, requester_name, device_name: device?.name ?? null, platform: device?.platform ?? null }
        }),
      })
    }),
    'GET /link-requests/:id': signedIn(world, ({ params }, { person }) => {
      expire()
      const request = requestOf(params.id)
      // Anyone but the requester gets the same 404 as for an unknown id. The whole record is
      // answered, sealed keys included, which is how the requester picks them up after an
      // approval.
      return request?.requester_sub === person.sub ? ok(request) : refuse(404, 'LINK_REQUEST_NOT_FOUND')
    }),
    'POST /link-requests/:id/approve': signedIn(world, ({ params, body }, caller) => {
      // Has to come before the status check, or a request past its day could still be approved.
      expire()
      const request = requestOf(params.id)
      // An unknown, an already decided and a forbidden request get the same answer.
      if (request?.status !== 'waiting' || !mayAnswer(caller, request)) return refuse(409, 'LINK_REQUEST_CLOSED')
      const { sealed_keys } = body as BodyOf<'POST /link-requests/:id/approve'>
      // The device and its owner come from the stored request, not from the approver's body.
      const device = { deviceId: request.device_id, sub: request.requester_sub }
      // Closes the request, so a second approval stops at the check above.
      request.status = 'consumed'
      recordLinkAnswer(world, caller, request, 'device_link_approved')
      request.sealed_keys = sealed_keys
      // An approval names no version, so the device still counts as waiting for the current one.
      const links = sealed_keys.map((key) => Object.assign(link(world, device, key), { revoked: null, version: 0 }))
      // The requester opens lines from its request; every other key reaches it as an update.
      for (const key of sealed_keys.filter((one) => one.scope_type !== 'line'))
        storeUpdates(world, key, {
          key_version: 0,
          updates: [{ device_id: device.deviceId, sub: device.sub, ciphertext_b64: key.ciphertext_b64 }],
        })
      // Only a linked device is handed the keys of e-mail addresses.
      tellOfWraps(world, caller.practiceId)
      // Sent after the keys and links are stored, so a client that reads the request on this
      // signal finds them there.
      tellOfAnswer(world, request)
      return ok({ links: links.map((one) => linkAnswer(world, one)) })
    }),
    'POST /link-requests/:id/deny': signedIn(world, ({ params }, caller) => {
      const request = requestOf(params.id)
      // The requester may also take back their own request, even from the asking device itself,
      // which mayAnswer would turn down.
      if (!request || (request.requester_sub !== caller.person.sub && !mayAnswer(caller, request)))
        return refuse(404, 'LINK_REQUEST_NOT_FOUND')
      // Denying a request that is already decided changes nothing, so a repeated call succeeds and
      // an approval stands.
      if (request.status !== 'waiting') return ok()
      request.status = 'denied'
      tellOfAnswer(world, request)
      // A device that withdraws its own request isn't recorded as having been denied by someone.
      if (request.device_id !== caller.deviceId) recordLinkAnswer(world, caller, request, 'device_link_denied')
      return ok()
    }),
  } satisfies Partial<Record<keyof KeyApi, Handler>>
}

const tellOfAnswer = (world: World, { request_id, practiceId }: { request_id: string; practiceId: string }) =>
  world.signal({ type: 'link_request_decided', request_id }, { practiceId })

/** Someone left: their devices lose the scope, and whoever holds it is asked for the next version. */
export function endMembership(world: World, sub: string, scope: Scope): void {
  const records = keyRecords(world)
  const key = keyOf(world, scope)
  // Stays set until nextVersion adds a version. Until then the current key is one that the person
  // who left has held.
  if (key) key.rotationRequired = true
  // The links are deleted, not marked as revoked, so no earlier revocation stands in the way if
  // the person joins the scope again. Their links to other scopes are untouched.
  records.links = records.links.filter(
    (one) => !(one.sub === sub && one.scope_type === scope.scope_type && one.scope_id === scope.scope_id),
  )
  records.copies = records.copies.filter(
    (one) => !(one.sub === sub && one.scope_type === scope.scope_type && one.scope_id === scope.scope_id),
  )
  // Only a line scope changes a member list; leaving the practice scope takes nobody off its lines
  // here.
  for (const line of lineRecords(world))
    if (scope.scope_type === 'line' && line.id === scope.scope_id)
      line.members = line.members.filter((one) => one !== sub)
}
