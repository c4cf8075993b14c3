import { idInPath, linePath } from '#main/core/api/paths.ts'
import { succeeded } from '#main/core/api/succeeded.ts'
import { importPublicKey, sealKeys } from '#main/core/crypto/lineSealedBox.ts'
import { zeroWithin } from '#main/core/crypto/secretBytes.ts'
import type { linkApproval } from '#main/core/device/linkApproval.ts'
import { isLinkApprovalRequired } from '#main/core/device/linkApprovalRecords.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import {
  keysFromPayload,
  keyVersionFromApi,
  scopeKeyPayload,
  sealToDevices,
  targetDevicesFromApi,
  type SwappedKeys,
} from '#main/keys/handOver.ts'
import type { DeviceLinkOperations, LineKeyOperations } from '#main/keys/keyOperations.ts'
import { isInconclusive, type KeyRequest } from '#main/keys/keyRequest.ts'
import { zeroEntries } from '#main/keys/keyScope.ts'
import type { LineKeyCache } from '#main/keys/lines/lineKeyCache.ts'
import type { WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { DeviceSigning } from '#main/keys/signing/deviceSigningCore.ts'
import type { PendingLinkRequest } from '#shared/account/deviceLinks.ts'
import type { DeviceLink, LinkRequest, SealedScopeKey } from '#shared/account/keyApi.ts'
import { isReleased } from '#shared/lines/lines.ts'
import { DAY_MS } from '#shared/time/day.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { listOf, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

import { inPractice, orFail, type InPractice } from './linkFailure.ts'
import { linkRevokedScope, scopeEntry, type LinkRevoked } from './linkRevokedCore.ts'

type OpenSealed = (ciphertextB64: string, practiceId: string) => Promise<unknown>

const LEFT_UNUSED_MS = 14 * DAY_MS

export interface DeviceLinksDeps {
  whoIsSignedIn: WhoIsSignedIn
  appId: () => string
  cache: Pick<LineKeyCache, 'getKeypair' | 'getAllKeypairs' | 'lineEntries'>
  lineKeys: () => Pick<LineKeyOperations, 'importLineKey' | 'mayMakeKeys' | 'waitsForKeys' | 'rotateLineKeypair'>
  practiceKeys: { ready: () => boolean; sealForDevice: (devicePublicKeyB64: string) => string }
  signApprovalFor: (request: Partial<LinkRequest>) => Promise<boolean>
  /** The service approved the device, or may have: its answer can be lost. */
  approved: (deviceId: string) => void
  swappedKeys: SwappedKeys
  /** Whether the person's own devices have signed this one. */
  verifyTarget: DeviceSigning['verifyTarget']
  /** A hand-over that this computer sealed to itself doesn't count as new. */
  noteHandOver: (ciphertextB64: string) => void
  /** Opens what was sealed to this computer. The caller zeroes the private keys in it. */
  openForDevice: OpenSealed
  /** The same for the answer to this computer's own link request. */
  openApproved: OpenSealed
  approval: Pick<typeof linkApproval, 'mark' | 'isRequired'>
  linkRevoked: LinkRevoked['linkRevoked']
  noteLinkRevoked: LinkRevoked['noteLinkRevoked']
  now: () => number
  info: LogEvent
  warn: LogEvent
}

const unique = (ids: readonly string[]) => [...new Set(ids)].filter(Boolean)

/** The key holder's side: approves other devices, sends them line keys and imports the keys they send. */
export function createDeviceLinks(deps: DeviceLinksDeps) {
  const { cache, lineKeys, practiceKeys, linkRevoked, info, warn } = deps
  const signedIn = () => inPractice(deps.whoIsSignedIn)
  const heldVersions = (lineId: string) => cache.getAllKeypairs(lineId).map(({ version }) => version)
  /** Incomplete hand-overs that this computer has answered; the service may go on serving them. */
  const completed = new Set<string>()

  /** The practice's pending requests, except this computer's own. */
  async function listPending(): Promise<PendingLinkRequest[]> {
    const { request, deviceId } = await signedIn()
    const answer = await request(`/link-requests/pending?app_id=${encodeURIComponent(deps.appId())}`)
    const pending = listOf(recordOf(orFail('pending', answer, warn)).items)
      .map(recordOf)
      .filter((one) => textOrNull(one.request_id) && one.device_id !== deviceId)
    return pending.map(
      (one) =>
        ({
          ...one,
          ...(one.scope_type === 'practice' ? { can_approve: practiceKeys.ready() } : {}),
        }) as unknown as PendingLinkRequest,
    )
  }

  async function approve(requestId: string, lineIds: readonly string[]): Promise<{ links: DeviceLink[] }> {
    const { practiceId, request } = await signedIn()
    const wanted = unique(lineIds)
    const asking = (await listPending()).find((one) => one.request_id === requestId)
    if (!asking) throw new Error('Link request is no longer pending')
    if (asking.scope_type !== 'practice' && wanted.length === 0) throw new Error('Choose at least one line')

    // Checked before signing, since the approval would vouch for a swapped key.
    const { device_id, requester_sub: sub, device_public_key_b64: publicKey } = asking
    const swapped = await deps.swappedKeys([{ device_id, sub, public_key_b64: publicKey }])
    if (swapped.has(device_id)) throw new Error('DEVICE_KEY_MISMATCH')

    if (asking.scope_type !== 'practice') await applyKeyUpdates()
    const sealed_keys: SealedScopeKey[] =
      asking.scope_type === 'practice'
        ? [{ scope_type: 'practice', scope_id: practiceId, ciphertext_b64: practiceKeys.sealForDevice(publicKey) }]
        : wanted.map((lineId) => sealedLine(lineId, publicKey))
    await deps.signApprovalFor(asking)
    return { links: await postApproval(request, requestId, sealed_keys, () => deps.approved(device_id)) }
  }

  async function postApproval(
    request: KeyRequest,
    requestId: string,
    sealed_keys: SealedScopeKey[],
    onTaken = () => {},
  ) {
    const path = `/link-requests/${idInPath(requestId)}/approve`
    const answer = await request(path, { method: 'POST', body: { sealed_keys } })
    if (answer.status < 400 || answer.status >= 500) onTaken()
    const { links } = recordOf(orFail('approve', answer, warn))
    info('device_link_approved', { request_id: requestId, count: sealed_keys.length })
    return listOf(links) as DeviceLink[]
  }

  /**
   * After a forgotten password, a computer whose keys are shut approves nobody. But it may confirm another one of the same
   * person that held the same keys before: that one learns nothing new, and opens the keys that it has.
   */
  async function listShutToo(): Promise<PendingLinkRequest[]> {
    const { sub } = await signedIn()
    const found: PendingLinkRequest[] = []
    for (const one of (await listPending()).filter(({ requester_sub }) => requester_sub === sub)) {
      const { decision } = await deps.verifyTarget(one.device_id, one.device_public_key_b64, one.requester_sub)
      if (decision === 'ok' && (await linesToReopen(one)).length > 0) found.push(one)
    }
    return found
  }

  /** The lines held here that the asking device is linked to already. */
  async function linesToReopen({ device_id }: PendingLinkRequest): Promise<string[]> {
    const linked = (await list()).filter((link) => link.device_id === device_id && link.status === 'active')
    const lineIds = linked.flatMap(({ scope_type, scope_id }) => (scope_type === 'line' ? scope_id : []))
    return lineIds.filter((lineId) => cache.getKeypair(lineId))
  }

  async function reopenOther(requestId: string): Promise<void> {
    const { request } = await signedIn()
    const asking = (await listShutToo()).find((one) => one.request_id === requestId)
    if (!asking) throw new Error('Link request is no longer pending')
    const lineIds = await linesToReopen(asking)
    await postApproval(
      request,
      requestId,
      lineIds.map((lineId) => sealedLine(lineId, asking.device_public_key_b64)),
    )
  }

  const sealedLine = (lineId: string, publicKey: string): SealedScopeKey => ({
    scope_type: 'line',
    scope_id: lineId,
    ...withLineKeys(lineId, (payload) => sealKeys(payload, importPublicKey(publicKey))),
  })

  /** Runs work with copies of all held versions of a line, and zeroes them afterwards. */
  function withLineKeys<T>(lineId: string, work: (payload: object) => T): T {
    const entries = cache.lineEntries(lineId)
    if (entries.length === 0) throw new Error(`This desktop does not hold the key for line ${lineId}`)
    try {
      return work(scopeKeyPayload('line', lineId, entries))
    } finally {
      zeroEntries(entries)
    }
  }

  async function deny(requestId: string): Promise<void> {
    const { request } = await signedIn()
    orFail('deny', await request(`/link-requests/${idInPath(requestId)}/deny`, { method: 'POST' }), warn)
  }

  async function list(lineId?: string | null, includeRevoked = false): Promise<DeviceLink[]> {
    const { request } = await signedIn()
    const query = new URLSearchParams({ app_id: deps.appId(), all: 'true' })
    if (lineId) query.set('scope_id', lineId)
    if (includeRevoked) query.set('include_revoked', 'true')
    const answer = await request(`/device-links?${query.toString()}`)
    return listOf(recordOf(orFail('list', answer, warn)).links) as DeviceLink[]
  }

  async function revoke(linkId: string, reason = 'revoked_from_desktop'): Promise<void> {
    const { request } = await signedIn()
    const path = `/device-links/${idInPath(linkId)}/revoke`
    orFail('revoke', await request(path, { method: 'POST', body: { reason } }), warn)
  }

  async function listedLines(): Promise<(Record<string, unknown> & { id: string })[]> {
    const { request } = await signedIn()
    const { lines } = recordOf(orFail('lines', await request('/lines'), warn))
    return listOf(lines).flatMap((one) => {
      const line = recordOf(one)
      const id = textOrNull(line.id)
      return id ? [{ ...line, id }] : []
    })
  }

  /** The lines as the service lists them, of which this computer holds a key. */
  const heldLines = async () => (await listedLines()).filter(({ id }) => cache.getKeypair(id))

  /**
   * No other device is left that could hand over what this one lacks of a line's keys, as after the only person who
   * answered it was removed, or of the practice's. A new key would also end the wait for the recovery code.
   */
  const isKeyLost: DeviceLinkOperations['isKeyLost'] = async (scopeId, scopeType = 'line') => {
    const me = await signedIn()
    const { deviceId } = me
    if (lineKeys().waitsForKeys() || linkRevoked.has(deviceId, `${scopeType}:${scopeId}`)) return false
    const links = await list(scopeId)
    const holders = links.filter(
      ({ scope_id, status, device_id }) => scope_id === scopeId && status === 'active' && device_id !== deviceId,
    )
    // Nobody opens Kivo any more on a computer that the person has replaced.
    return !(await canHandOver(me, holders, deps.now() - LEFT_UNUSED_MS))
  }

  /** Whether these links are of a device that is still there. One that the person has replaced or removed keeps its links. */
  async function canHandOver({ sub, request }: InPractice, holders: DeviceLink[], usedSince = 0): Promise<boolean> {
    if (holders.length === 0 || holders.some((one) => one.sub !== sub)) return holders.length > 0
    const { devices } = recordOf(orFail('own_devices', await request('/devices'), warn))
    const isInUse = ({ device_id, last_seen_at, status }: Record<string, unknown>) =>
      holders.some((one) => one.device_id === device_id) &&
      status !== 'revoked' &&
      !(Date.parse(textOf(last_seen_at)) < usedSince)
    return !Array.isArray(devices) || devices.map(recordOf).some(isInUse)
  }

  /** Whether any other device of the practice has keys. A colleague's who has just been invited holds their own inbox's. */
  async function othersHaveKeys(): Promise<boolean> {
    const me = await signedIn()
    const holders = (await list()).filter(
      ({ status, device_id, sub, scope_type }) =>
        status === 'active' && device_id !== me.deviceId && (sub === me.sub || scope_type !== 'inbox'),
    )
    return canHandOver(me, holders)
  }

  /** Whether another device has the key of one of these lines, as far as the practice still has them. */
  async function othersHaveLine(lineIds: string[]): Promise<boolean> {
    const { deviceId } = await signedIn()
    const current = (await listedLines()).filter((line) => lineIds.includes(line.id) && !isReleased(line))
    return (await list()).some(
      ({ scope_id, status, device_id }) =>
        status === 'active' && device_id !== deviceId && current.some(({ id }) => id === scope_id),
    )
  }

  /** The lines that can be handed to someone: this computer holds them, and the person is a member. */
  async function linesForRequester(
    requesterSub: string,
    excludeLineId?: string | null,
  ): Promise<{ id: string; name: string }[]> {
    const { request } = await signedIn()
    if (!requesterSub) return []
    const found: { id: string; name: string }[] = []
    for (const line of await heldLines()) {
      if (line.id === excludeLineId) continue
      const answer = await request(linePath(line.id, '/members'))
      // The approver would be told that there is no such line.
      if (isInconclusive(answer)) orFail('members', answer, warn)
      if (!succeeded(answer)) continue
      const members = Array.isArray(answer.data) ? answer.data : listOf(recordOf(answer.data).members)
      const name = textOrNull(line.display_name) ?? textOrNull(line.telnyx_number) ?? line.id
      if (members.some((one) => recordOf(one).user_id === requesterSub)) found.push({ id: line.id, name })
    }
    return found
  }

  // A hand-over replaces the one before it, so one that was sealed earlier must not arrive later.
  const inTurn = createInTurn()
  const distributeLineKey: DeviceLinkOperations['distributeLineKey'] = (lineId, options) =>
    inTurn(lineId, () => handOverLineKey(lineId, options))

  const handOverLineKey: DeviceLinkOperations['distributeLineKey'] = async (
    lineId,
    { onlySub, pendingOnly = false, keyVersion } = {},
  ) => {
    const { request, deviceId } = await signedIn()
    if (!cache.getKeypair(lineId)) throw new Error(`This desktop does not hold the key for line ${lineId}`)
    const devices = onlySub
      ? `members/${idInPath(onlySub)}/devices`
      : pendingOnly
        ? 'members/pending-devices'
        : 'linked-devices'
    const answer = await request(linePath(lineId, `/${devices}`))
    // Only some members may see who waits.
    if (answer.status === 403 && pendingOnly && !onlySub) return 0
    const listed = orFail('list_devices', answer, warn)
    const targets = targetDevicesFromApi(listed)
    const current = keyVersionFromApi(listed) ?? 1
    const held = heldVersions(lineId)
    // It would replace what a computer with the current version has handed over.
    const isOutdated = !onlySub && (held[0] ?? 0) < current
    // Left to a computer that has every version: a device that got some of them no longer counts as waiting. The versions
    // before the oldest one here were lost with whoever had them.
    const hasGaps = pendingOnly && held.length <= current - (held.at(-1) ?? 0)
    if (targets.length === 0 || isOutdated || (hasGaps && !(await isKeyLost(lineId)))) return 0

    const swapped = await deps.swappedKeys(targets)
    const updates = withLineKeys(lineId, (payload) => sealToDevices(payload, targets, swapped, warn))
    if (updates.length === 0) return 0
    for (const update of updates) if (update.device_id === deviceId) deps.noteHandOver(update.ciphertext_b64)
    const key_version = keyVersion ?? cache.getKeypair(lineId)?.version ?? current
    const posted = await request(linePath(lineId, '/key-updates'), { method: 'POST', body: { key_version, updates } })
    const count = numberOrNull(recordOf(orFail('key_updates', posted, warn)).count) ?? updates.length
    const only_sub = onlySub ?? null
    info('line_key_distributed', { line_id: lineId, key_version, count: updates.length, only_sub })
    return count
  }

  async function applyKeyUpdates(): Promise<number> {
    const { request, deviceId, practiceId, ended } = await signedIn()
    if (!deviceId) return 0
    const answer = await request('/line-key-updates/me')
    let count = 0
    const handed = new Map<string, { versions: number[]; id: string }>()
    for (const update of succeeded(answer) ? listOf(recordOf(answer.data).updates).map(recordOf) : []) {
      if (ended()) break
      const lineId = textOf(update.line_id)
      try {
        const sealed = textOf(update.ciphertext_b64)
        const imported = await importHandOver(lineId, await deps.openForDevice(sealed, practiceId))
        if (!imported) warn('line_key_update_mismatch', { line_id: lineId })
        if (!imported?.kept) continue
        // A sealed box begins with a key that is used once.
        handed.set(lineId, {
          versions: [...imported.versions, ...(handed.get(lineId)?.versions ?? [])],
          id: sealed.slice(0, 40),
        })
        linkRevoked.remove(deviceId, scopeEntry({ scope_type: 'line', scope_id: lineId }))
        count += 1
      } catch (error) {
        warn('line_key_update_failed', { line_id: lineId, error: String(error) })
      }
    }
    if (count > 0) info('line_key_updates_applied', { count })
    for (const [lineId, { versions, id }] of handed) await completeHandOver(lineId, versions, id)
    return count
  }

  /**
   * Each hand-over replaces the one before, so of two rotations at the same moment only one reaches the others. Whoever
   * holds a version that the last hand-over lacks hands everything over again.
   */
  async function completeHandOver(lineId: string, handed: number[], id: string): Promise<void> {
    const held = heldVersions(lineId)
    if (completed.has(id) || held.every((version) => handed.includes(version))) return
    try {
      if ((await distributeLineKey(lineId)) > 0) completed.add(id)
    } catch (error) {
      warn('line_key_hand_over_postponed', { line_id: lineId, error: String(error) })
    }
  }

  /** Imports line keys sealed to this computer, and returns how many versions; null when they are for another line. */
  const importSealed = async (lineId: string, ciphertextB64: string, practiceId: string): Promise<number | null> =>
    (await importHandOver(lineId, await deps.openApproved(ciphertextB64, practiceId), true))?.kept ?? null

  async function importHandOver(lineId: string, payload: unknown, isApproved = false) {
    try {
      const keys = keysFromPayload(payload, 'line', lineId)
      if (!keys) return null
      const { kept } = await lineKeys().importLineKey(lineId, keys, isApproved)
      return { kept, versions: keys.map((key) => key.key_version) }
    } finally {
      zeroWithin(payload)
    }
  }

  const selfDeclare: DeviceLinkOperations['selfDeclare'] = async (lineIds) => {
    const { request, deviceId } = await signedIn()
    const scope_ids = unique(lineIds).filter((id) => !linkRevoked.has(deviceId, `line:${id}`))
    if (!deviceId || scope_ids.length === 0) return 0
    const body = { app_id: deps.appId(), scope_type: 'line', device_id: deviceId, scope_ids }
    const answer = await request('/device-links/self', { method: 'POST', body })
    if (isLinkApprovalRequired(answer)) {
      deps.approval.mark()
      info('device_links_self_declare_needs_approval', { line_count: scope_ids.length })
      return 0
    }
    const removed = linkRevokedScope(answer)
    if (removed) {
      await deps.noteLinkRevoked(deviceId, removed)
      const others = scope_ids.filter((id) => id !== removed.scope_id)
      const oneOfThese = removed.scope_type === 'line' && others.length < scope_ids.length
      return oneOfThese && others.length > 0 ? selfDeclare(others) : 0
    }
    if (!succeeded(answer)) {
      warn('device_links_self_declare_failed', { status: answer.status, line_count: scope_ids.length })
      return 0
    }
    return listOf(recordOf(answer.data).links).length
  }

  /**
   * Someone left a line: what arrives from now on is sealed to a key that they never had. If nobody else had the old one,
   * it would be sealed for nobody.
   */
  async function rotateFlaggedLines(): Promise<number> {
    if (!lineKeys().mayMakeKeys() || deps.approval.isRequired()) return 0
    let rotated = 0
    for (const { id } of (await listedLines()).filter((line) => Boolean(line.key_rotation_required))) {
      try {
        if (!cache.getKeypair(id) && !(await isKeyLost(id))) continue
        await lineKeys().rotateLineKeypair(id)
        rotated += 1
      } catch (error) {
        warn('flagged_line_rotation_failed', { line_id: id, error: String(error) })
      }
    }
    return rotated
  }

  async function distributePendingMemberKeys(): Promise<number> {
    let devices = 0
    for (const { id } of await heldLines()) {
      try {
        devices += await distributeLineKey(id, { pendingOnly: true })
      } catch (error) {
        warn('pending_member_keys_failed', { line_id: id, error: String(error) })
      }
    }
    if (devices > 0) info('pending_member_keys_distributed', { devices })
    return devices
  }

  return {
    listPending,
    approve,
    listShutToo,
    reopenOther,
    deny,
    list,
    revoke,
    linesForRequester,
    distributeLineKey,
    isKeyLost,
    othersHaveKeys,
    othersHaveLine,
    applyKeyUpdates,
    importSealed,
    selfDeclare,
    rotateFlaggedLines,
    distributePendingMemberKeys,
  }
}
