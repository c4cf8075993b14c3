/*
 * Seals an address's private keys to the devices of its readers and posts them to the service. The
 * path starts in fulfil, which sorts the service's requests by the state of the reader list and
 * passes the eligible ones to wrapNow; that verifies each device and seals every held version to
 * it. Devices whose verification must wait stay in per-session state, from which retryWaiting
 * takes them up again. Refusals from either step are counted and reported through refuse. A due
 * rotation has to run first, since wrapNow defers as long as one is required.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { fromB64Loose } from '#main/core/crypto/base64.ts'
import { sealMessage } from '#main/core/crypto/lineSealedBox.ts'
import type { LogEvent } from '#main/core/logEvent.ts'
import type { DeviceSigning } from '#main/keys/signing/deviceSigningCore.ts'
import { errorCodeIn } from '#shared/values/read.ts'

import type { AddressListing } from './addressListing.ts'
import { hasKey, type AddressKeyRecord, type KeyedAddress } from './addressRecords.ts'
import { senderPath } from './addressRequests.ts'
import type { AddressRights } from './addressRights.ts'
import { perSession, type AddressSession, type Turn } from './addressSession.ts'
import type { HeldKeys } from './heldKeys.ts'
import type { ReaderListCheck, ReaderLists } from './readerLists.ts'

/** A device to seal an address's key to, as the service names it. */
interface WrapTarget {
  device_id: string
  sub: string
  /**
   * Only what the service claims. It is handed to verifyTarget, and the key that gets sealed to is
   * the one that comes back from there.
   */
  public_key_b64: string
}

/** How many devices got the key, wait for it, were refused, or weren't reached. */
export interface WrapOutcome {
  wrapped: number
  /**
   * Also includes devices that were verified but whose sealed keys the service didn't accept.
   */
  waiting: number
  refused: number
}

type Refuse = (turn: Turn, record: AddressKeyRecord, deviceId: string, reason: string) => Promise<void>

export interface AddressHandOverDeps {
  signing: Pick<DeviceSigning, 'verifyTarget'>
  /** Tells whoever manages an address that a hand-over was stopped. */
  notice: () => void
  info: LogEvent
}

export type AddressHandOver = ReturnType<typeof createAddressHandOver>

/**
 * Hands an address's key to the devices of its readers. Only to the key in a device's own signed record, and only to
 * people on a verified reader list: the service alone can vouch for neither.
 */
export function createAddressHandOver(
  { signing, notice, info }: AddressHandOverDeps,
  {
    held,
    listing,
    rights,
    lists,
    tellChange,
  }: {
    held: HeldKeys
    listing: Pick<AddressListing, 'byKey'>
    rights: AddressRights
    lists: ReaderLists
    tellChange: () => void
  },
) {
  const { ringOf, holdsCurrent, highestHeld } = held
  const stateOf = perSession(() => ({
    /** Devices that can't be verified yet, by scope key id and device. */
    waiting: new Map<string, Map<string, WrapTarget>>(),
    /** How many devices were refused, by scope key id. */
    refusals: new Map<string, number>(),
    reported: new Set<string>(),
    noticeShown: false,
  }))

  // A check that throws counts as "wait" and not as a refusal, so a passing failure neither warns
  // anybody nor drops the device.
  const verify = (device: string, publicKey: string | null, sub: string) =>
    signing.verifyTarget(device, publicKey, sub).catch(() => ({ decision: 'wait', reason: 'verify_failed' }) as const)

  /** The key to seal to, or why there is none. */
  async function sealingKey(
    turn: Turn,
    record: AddressKeyRecord,
    { device_id, sub, public_key_b64 }: Omit<WrapTarget, 'public_key_b64'> & { public_key_b64: string | null },
  ): Promise<{ sub: string; key: Buffer } | 'wait' | 'refuse'> {
    const target = await verify(device_id, public_key_b64, sub)
    if (target.decision === 'wait') return 'wait'
    // Taken from the verified result, never from the public_key_b64 that was passed in. Exactly 32
    // bytes are needed: an "ok" target whose key decodes to 31 bytes is refused as bad_device_key.
    const key = target.decision === 'ok' ? fromB64Loose(target.devicePublicKeyB64) : null
    if (target.decision === 'ok' && key?.length === 32) return { sub: target.sub, key }
    await refuse(turn, record, device_id, target.decision === 'ok' ? 'bad_device_key' : target.reason)
    return 'refuse'
  }

  /** Every held version, and only when the reader list covers them all. */
  async function wrapNow(
    turn: Turn,
    record: KeyedAddress,
    targets: readonly WrapTarget[],
    covered: number,
  ): Promise<WrapOutcome> {
    const { scope_key_id, sender_id, key } = record
    const outcome: WrapOutcome = { wrapped: 0, waiting: 0, refused: 0 }
    const defer = (reason: string) => {
      info('address_key_wrap_deferred', { scope_key_id, reason, count: targets.length })
      return { ...outcome, waiting: targets.length }
    }
    // This check and the next two come before any device is verified. They leave the stored
    // waiting map alone, so a later retry still finds its devices.
    if (!holdsCurrent(turn.session, record)) return { ...outcome, waiting: targets.length }
    if (key.rotation_required) return defer('rotation_required')
    // All held versions are sealed together further down. With version 5 held and a list that
    // covers only up to 4, version 5 would go out uncovered, so the whole hand-over is put off.
    if (highestHeld(turn.session, record) > covered) return defer('versions_not_covered')

    // A copy, written back in one step after the loop. The stored map is not seen half-updated
    // while devices are being verified.
    const waiting = new Map(stateOf(turn.session).waiting.get(scope_key_id))
    const verified = new Map<string, { sub: string; key: Buffer }>()
    for (const target of targets) {
      const { device_id } = target
      // This device needs no hand-over to itself, and a device listed twice is sealed to once when
      // its first entry was verified.
      if (device_id === turn.deviceId || verified.has(device_id)) continue
      const found = await sealingKey(turn, record, target)
      // Removed whatever the result was, then put back only if the device still has to wait. One
      // that is now verified or refused thereby leaves the map.
      waiting.delete(device_id)
      if (found === 'wait') waiting.set(device_id, target)
      else if (found !== 'refuse') verified.set(device_id, found)
      if (found === 'wait') outcome.waiting += 1
      if (found === 'refuse') outcome.refused += 1
    }
    setWaiting(turn.session, scope_key_id, waiting)

    // The keys may have been cleared while the devices were verified.
    const pairs = turn.isLive() ? (ringOf(turn.session, scope_key_id)?.newestFirst().toReversed() ?? []) : []
    // With no verified device, or no key left to seal, no request is sent.
    if (verified.size === 0 || pairs.length === 0) return outcome
    // One entry for each device, holding a sealed copy of each version, oldest first. Two devices
    // and three versions make six sealed messages in a single request.
    const updates = [...verified].map(([device_id, { sub, key: publicKey }]) => ({
      device_id,
      sub,
      sealed: pairs.map(({ version, privateKey }) => ({
        version,
        sealed_b64: sealMessage(privateKey, publicKey).ciphertext_b64,
      })),
    }))
    const { key_version } = key
    const answer = await turn.request(senderPath(sender_id, 'key-updates'), {
      method: 'POST',
      body: { key_version, updates },
    })
    if (!succeeded(answer)) {
      const { status, data } = answer
      info('address_key_wrap_failed', { scope_key_id, key_version, status, code: errorCodeIn(data) })
      // None of the devices got the key, so they move to the waiting count. With 1 already waiting
      // and 3 sealed, the result is 0 wrapped and 4 waiting.
      return { ...outcome, waiting: outcome.waiting + updates.length }
    }
    info('address_key_wrapped', { scope_key_id, key_version, count: updates.length })
    return { ...outcome, wrapped: updates.length }
  }

  // An empty map is deleted and not stored, so retryWaiting doesn't fetch anything for an address
  // that nobody waits for.
  function setWaiting(session: AddressSession, scopeKeyId: string, targets: Map<string, WrapTarget>): void {
    const { waiting } = stateOf(session)
    if (targets.size > 0) waiting.set(scopeKeyId, targets)
    else waiting.delete(scopeKeyId)
  }

  /** Hands the key to the devices that the service says lack it. */
  async function fulfil(turn: Turn, record: AddressKeyRecord): Promise<WrapOutcome> {
    const outcome: WrapOutcome = { wrapped: 0, waiting: 0, refused: 0 }
    if (!hasKey(record)) return outcome
    let pending = await lists.fetchPending(turn, record)
    // The counts stay at zero here even if requests exist: without the current key, this computer
    // has nothing to give for them.
    if (!pending || pending.requests.length === 0 || !holdsCurrent(turn.session, record)) return outcome
    const unsigned = pending.requests.some(({ state }) => state === 'waiting_signature')
    // Signing can change the state of the requests, so they are fetched again. If that fails, the
    // earlier answer is used.
    if (record.kind === 'practice' && unsigned && (await lists.signPracticeList(turn, record)))
      pending = (await lists.fetchPending(turn, record)) ?? pending

    const list = await covering(turn, record, await lists.check(turn, record, pending.list))
    const targets: WrapTarget[] = []
    for (const { device_id, sub, state, handover, public_key_b64 } of pending.requests) {
      if (device_id === turn.deviceId) continue
      // Tested before any refusal. A list that can't be judged yet must not turn into a refusal,
      // which would be reported to the service.
      if (handover || state !== 'open' || (!list.ok && list.wait)) outcome.waiting += 1
      else if (!list.ok || !list.readers.includes(sub)) {
        await refuse(turn, record, device_id, list.ok ? 'not_on_signed_list' : `reader_list_${list.reason}`)
        outcome.refused += 1
      } else if (!public_key_b64) outcome.waiting += 1
      else targets.push({ device_id, sub, public_key_b64 })
    }
    if (targets.length === 0) return outcome
    // For example, one request held back above, one refused and two passed on, of which one is
    // sealed and one can't be verified yet, add up to 1 wrapped, 2 waiting and 1 refused.
    const sealed = await wrapNow(turn, record, targets, await lists.coveredVersion(turn, record))
    return {
      wrapped: sealed.wrapped,
      waiting: outcome.waiting + sealed.waiting,
      refused: outcome.refused + sealed.refused,
    }
  }

  // Turns a valid list that doesn't cover the current key version into one to wait for. Callers
  // then hold the devices back without refusing them.
  async function covering(turn: Turn, record: KeyedAddress, list: ReaderListCheck): Promise<ReaderListCheck> {
    if (!list.ok || (await lists.coversCurrent(turn, record))) return list
    const { scope_key_id, key } = record
    info('address_list_before_rotation', { scope_key_id, key_version: key.key_version })
    return { ok: false, wait: true, reason: 'list_before_rotation', list_version: list.list_version }
  }

  async function fulfilAll(turn: Turn, records: Iterable<AddressKeyRecord>): Promise<void> {
    for (const record of records) {
      await fulfil(turn, record).catch((error: unknown) => {
        // A failure at one address doesn't stop the others, but once the turn has ended there is
        // no point in going on, so the error ends the loop.
        if (!turn.isLive()) throw error
        info('address_pending_wraps_failed', { scope_key_id: record.scope_key_id ?? record.sender_id })
      })
    }
  }

  /** Tries devices again that couldn't be verified before. */
  async function retryWaiting(turn: Turn): Promise<void> {
    const { waiting } = stateOf(turn.session)
    // The loop replaces and deletes entries of the map it walks. That works because a replaced key
    // keeps its place in a Map and isn't visited a second time.
    for (const [scopeKeyId, targets] of waiting) {
      const record = listing.byKey(turn.session, scopeKeyId)
      if (!hasKey(record)) {
        waiting.delete(scopeKeyId)
        continue
      }
      const pending = await lists.fetchPending(turn, record)
      const list = await covering(turn, record, await lists.check(turn, record, pending?.list ?? null))
      // The devices stay in the map for the next run.
      if (!list.ok) continue
      const readers = [...targets.values()].filter(({ sub }) => list.readers.includes(sub))
      // Devices of people who are no longer on the list are dropped here without a refusal. This
      // comes before wrapNow, which starts from the stored map and would otherwise keep them.
      setWaiting(turn.session, scopeKeyId, new Map(readers.map((target) => [target.device_id, target])))
      if (readers.length > 0) await wrapNow(turn, record, readers, await lists.coveredVersion(turn, record))
    }
  }

  /** Each refusal is reported once, and the person who manages the address hears of the first. */
  const refuse: Refuse = async (turn, record, target_device_id, reason) => {
    const state = stateOf(turn.session)
    const { sender_id } = record
    const id = `${sender_id} ${target_device_id} ${reason}`
    if (state.reported.has(id)) return
    // Noted before the first await, so a second call for the same refusal returns at once even
    // while the report is under way. The reason is part of the id, so another reason for the same
    // device is reported and counted anew.
    state.reported.add(id)
    // An address without a scope key id is counted under its sender id. The manager's status looks
    // the count up by the same fallback.
    const scope_key_id = record.scope_key_id ?? sender_id
    state.refusals.set(scope_key_id, (state.refusals.get(scope_key_id) ?? 0) + 1)
    info('address_key_wrap_refused', { scope_key_id, target_device_id, reason })
    const body = { type: 'wrap_refused_unsigned', sender_id, target_device_id, reason }
    const answer = await turn.request('/me/security-event', { method: 'POST', body })
    if (!succeeded(answer)) info('address_wrap_refused_report_failed', { scope_key_id, status: answer.status })
    // Set only when this person does choose the readers, so a refusal at somebody else's address
    // doesn't use up the one notice.
    if (!state.noticeShown && (await rights.choosesReaders(turn, record))) {
      state.noticeShown = true
      notice()
    }
    tellChange()
  }

  return {
    fulfil,
    fulfilAll,
    retryWaiting,
    sealingKey,
    /** A new version goes to whoever is on the reader list by then. */
    forgetWaiting: (session: AddressSession, scopeKeyId: string) => void stateOf(session).waiting.delete(scopeKeyId),
    // Counts only devices whose verification has to wait. The waiting number in a WrapOutcome is
    // wider, as it includes requests held back by their state or by the list.
    waitingFor: (session: AddressSession, scopeKeyId: string) => stateOf(session).waiting.get(scopeKeyId)?.size ?? 0,
    refusedFor: (session: AddressSession, scopeKeyId: string) => stateOf(session).refusals.get(scopeKeyId) ?? 0,
  }
}
