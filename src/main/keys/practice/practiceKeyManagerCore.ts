import { succeeded } from '#main/core/api/succeeded.ts'
import { sameKey, toB64 } from '#main/core/crypto/base64.ts'
import {
  generateLineKeypair,
  importPublicKey,
  openSealedPayload,
  sealKeys,
  sealPayload,
} from '#main/core/crypto/lineSealedBox.ts'
import { deriveMatchKey, matchHash } from '#main/core/crypto/matchKey.ts'
import { zero } from '#main/core/crypto/secretBytes.ts'
import {
  keyVersionFromApi,
  scopeKeyPayload,
  sealToDevices,
  targetDevicesFromApi,
  type SwappedKeys,
} from '#main/keys/handOver.ts'
import { isInconclusive } from '#main/keys/keyRequest.ts'
import { zeroEntries, type ScopeKeyEntry } from '#main/keys/keyScope.ts'
import type { LookAgain } from '#main/keys/lookAgain.ts'
import {
  createScopeKeys,
  keyCopiesFromApi,
  type ListedKey,
  type Member,
  type ScopeKeysDeps,
} from '#main/keys/scopeKeys.ts'
import type { PracticeKeyRecord, SealedPayload } from '#shared/account/keyApi.ts'
import { digitsOf, toE164 } from '#shared/clients/phone.ts'
import { errorCodeIn, numberOrNull, recordOf, textOf, textOrNull } from '#shared/values/read.ts'

export interface PracticeKeyManagerDeps extends ScopeKeysDeps {
  swappedKeys: SwappedKeys
  /** A hand-over that this computer sealed to itself doesn't count as new. */
  noteHandOver: (ciphertextB64: string) => void
  /** Whether no other device is left that could hand over the key. */
  isKeyLost: (practiceId: string) => Promise<boolean>
  lookAgain: LookAgain
  now: () => number
}

export interface PracticeKeyStatus {
  /**
   * "no_key": the service has named none yet. "unanswered": nor has it said that there is none. "waiting": this computer
   * lacks the current version.
   */
  state: 'locked' | 'no_key' | 'unanswered' | 'waiting' | 'ready'
  practiceId: string | null
  keyVersion: number | null
  rotationRequired: boolean
}

export type PracticeKeyManager = ReturnType<typeof createPracticeKeyManager>

const EMAIL = /^[^\s@]+@[^\s@]+\.[^\s@]+$/

function phoneInput(phone: string): string[] {
  const { length } = digitsOf(phone)
  return length >= 10 && length <= 15 ? [`phone:${toE164(phone)}`] : []
}

function emailInput(email: string): string[] {
  const address = email.trim().toLowerCase()
  return EMAIL.test(address) ? [`email:${address}`] : []
}

function recordFromApi(value: unknown): PracticeKeyRecord | null {
  const record = recordOf(value)
  const public_key_b64 = textOrNull(record.public_key_b64)
  if (!public_key_b64) return null
  return {
    public_key_b64,
    key_version: numberOrNull(record.key_version) ?? 1,
    rotation_required: record.rotation_required === true,
    rotation_reason: textOrNull(record.rotation_reason),
    created_at: textOf(record.created_at),
  }
}

/**
 * The practice's own key. Contacts, team chat and whatever else its members share are sealed to its newest version, and
 * every member's computer that holds it hands it on to those that still wait.
 */
export function createPracticeKeyManager(deps: PracticeKeyManagerDeps) {
  const { vault, adminUnlink, info } = deps
  const keys = createScopeKeys('practice', deps, () => ready())
  const { ring } = keys
  let practiceId: string | null = null
  let record: PracticeKeyRecord | null = null
  let isUnanswered = false
  let matchKey: { version: number; key: Buffer } | null = null
  /** After every key was lost, whoever came back first or joined since has only the versions from then on. */
  let othersLackVersions = false
  /** Somebody who has the versions from before a fresh start has approved this computer. */
  let takesOlder = false

  function forget(): void {
    ring.clear()
    zero(matchKey?.key)
    practiceId = null
    record = null
    isUnanswered = false
    matchKey = null
    othersLackVersions = false
    takesOlder = false
  }

  function belongTo(wanted: string): void {
    if (practiceId && practiceId !== wanted) forget()
    practiceId = wanted
  }

  const ready = () => record !== null && keys.holds(record)
  const holdsEveryVersion = () => ready() && ring.size() >= (record?.key_version ?? 0)
  /** The versions before the oldest one here may have been lost with whoever had them. */
  const oldestHeld = () => ring.newestFirst().at(-1)
  const holdsWhatIsLeft = () => ready() && ring.size() > (record?.key_version ?? 0) - (oldestHeld()?.version ?? 0)

  function status(): PracticeKeyStatus {
    const missing = isUnanswered ? 'unanswered' : 'no_key'
    const state = !practiceId ? 'locked' : !record ? missing : ready() ? 'ready' : 'waiting'
    const { key_version: keyVersion = null, rotation_required: rotationRequired = false } = record ?? {}
    return { state, practiceId, keyVersion, rotationRequired }
  }

  async function sync(): Promise<PracticeKeyStatus> {
    if (practiceId) await pass(false, () => {})
    return status()
  }

  /** Resolves as soon as the key is open; handing it to other devices continues in the background. */
  async function unlock(): Promise<PracticeKeyStatus> {
    await new Promise<void>((opened, failed) => {
      pass(true, opened).then(opened, (error: unknown) => {
        info('practice_key_unlock_failed', { error: String(error) })
        failed(error)
      })
    })
    return status()
  }

  const pass = (unlocking: boolean, opened: () => void) =>
    keys.pass(unlocking, (me) => {
      belongTo(me.practiceId)
      return keys.tellingChanges(() => steps(me, unlocking, opened))
    })

  async function steps(me: Member, unlocking: boolean, opened: () => void): Promise<unknown> {
    let listed = await fetchKey(me)
    if (listed === 'none' && vault.canWrap()) {
      const created = await keys.createFirst(me)
      if (created === 'failed') return
      if (created !== 'exists') return keepCreated(created.pub)
      listed = await fetchKey(me)
    }
    if (typeof listed === 'string') return

    if (unlocking || !ready()) {
      const { opening } = keys.openCopies(listed)
      if (ready()) opened()
      if (unlocking && opening.size > 0 && (await keys.selfLink(me, me.practiceId)) === 'revoked') return
      if (unlocking) await keys.fillCopies(me, me.practiceId, listed, opening)
    }
    if (!holdsEveryVersion() && (await keys.collectHandOver(me, me.practiceId, listed, takesOlder)))
      othersLackVersions = true
    // Only a forgotten password opens the person's copies. Without a new version, no contact could be saved any more.
    if (!ready()) return listed.copies.length > 0 && (await isLost(me)) && rotate(me, true)
    if (record?.rotation_required) return rotate(me)
    // A device that got some versions no longer counts as waiting for the others.
    if (holdsWhatIsLeft() && (await distribute(me, ({ linked }) => othersLackVersions || !linked)) > 0)
      othersLackVersions = false
  }

  const isLost = (me: Member) => deps.isKeyLost(me.practiceId).catch(() => false)

  function keepCreated(public_key_b64: string): void {
    const created_at = new Date(deps.now()).toISOString()
    record = { public_key_b64, key_version: 1, rotation_required: false, rotation_reason: null, created_at }
  }

  /** "stop": nothing is known, or an administrator took the practice from this computer. */
  async function fetchKey({ request }: Member): Promise<ListedKey | 'none' | 'stop'> {
    const answer = await request('/practice-key')
    isUnanswered = isInconclusive(answer)
    if (!succeeded(answer) || !answer.data) {
      info('practice_key_fetch_failed', { status: answer.status, code: errorCodeIn(answer.data) })
      return 'stop'
    }
    const { key, wrapped_private_keys, practice_unlinked } = recordOf(answer.data)
    const unlinkedFrom = practice_unlinked === true ? practiceId : null
    const given = recordFromApi(key)
    // A practice that has a key keeps one, so this answer says nothing about it. Contacts would vanish until the next unlock.
    if (!given && !unlinkedFrom && ready()) {
      info('practice_key_missing_on_service')
      return 'stop'
    }
    record = given
    if (unlinkedFrom) {
      ring.clear()
      adminUnlink.note({ scope_type: 'practice', scope_id: unlinkedFrom })
      return 'stop'
    }
    return record ? { ...record, copies: keyCopiesFromApi(wrapped_private_keys) } : 'none'
  }

  /** Hands every version on: to the devices that lack the newest one, or after a rotation to all. */
  async function distribute(
    { request, practiceId: scopeId, deviceId }: Member,
    isMeant: (device: { device_id: string; linked: boolean }) => boolean,
  ): Promise<number> {
    const answer = await request('/practice-key/devices')
    const devices = succeeded(answer) ? targetDevicesFromApi(answer.data) : []
    const targets = devices.filter(isMeant)
    const key_version = keyVersionFromApi(answer.data) ?? record?.key_version
    // Rotated meanwhile: older versions would replace the new one, and the devices would count as having it.
    const isOutdated = key_version !== undefined && !ring.has(key_version)
    if (targets.length === 0 || isOutdated) return 0
    const swapped = await deps.swappedKeys(targets).catch(() => null)
    if (!swapped) {
      info('practice_key_hand_over_postponed', { count: targets.length })
      return 0
    }
    const updates = withKeys(scopeId, (payload) => sealToDevices(payload, targets, swapped, info))
    if (updates.length === 0) return 0
    for (const update of updates) if (update.device_id === deviceId) deps.noteHandOver(update.ciphertext_b64)
    const posted = await request('/practice-key/key-updates', { method: 'POST', body: { key_version, updates } })
    if (!succeeded(posted)) {
      info('practice_key_distribute_failed', { status: posted.status, code: errorCodeIn(posted.data) })
      return 0
    }
    info('practice_key_distributed', { key_version, count: updates.length })
    return updates.length
  }

  /** Runs work with copies of all held versions, and zeroes them afterwards. */
  function withKeys<T>(scopeId: string, work: (payload: object) => T): T {
    const entries = ring.entries()
    try {
      return work(scopeKeyPayload('practice', scopeId, entries))
    } finally {
      zeroEntries(entries)
    }
  }

  /** Old versions stay, so that what was sealed to them still opens. */
  async function rotate(me: Member, wasLost = false): Promise<boolean> {
    const before = record
    if (!before || !(ready() || wasLost) || !(await keys.mayMake(me))) return false
    const { publicKey, privateKey: priv } = generateLineKeypair()
    try {
      const pub = toB64(publicKey)
      const body = {
        expected_version: before.key_version,
        public_key_b64: pub,
        wrapped_private_key: vault.wrap(priv),
      }
      const answer = await me.request('/practice-key/rotate', { method: 'POST', body })
      let taken = keyVersionFromApi(answer.data)
      if (!succeeded(answer)) {
        info('practice_key_rotate_skipped', { status: answer.status, code: errorCodeIn(answer.data) })
        const listed = await fetchKey(me)
        // The service may have stored the key even though no response came.
        if (typeof listed === 'string' || !sameKey(listed.public_key_b64, pub)) return false
        taken = listed.key_version
      }
      const key_version = taken ?? before.key_version + 1
      if (ring.keep({ key_version, pub, priv }) === 'refused') return false
      record = { ...before, public_key_b64: pub, key_version, rotation_required: false, rotation_reason: null }
      info('practice_key_rotated', { key_version })
    } finally {
      zero(priv)
    }
    await distribute(me, () => true)
    const failed = (error: unknown) => info('practice_key_hand_over_postponed', { error: String(error) })
    void deps.lookAgain(sync, () => !me.ended(), failed)
    return true
  }

  /**
   * To a device that was just approved. After a forgotten password and a sign-out it lacks the key, and doesn't count as
   * waiting, because it had it. False if it has to be tried again.
   */
  async function handTo(deviceId: string): Promise<boolean> {
    const me = await keys.member()
    return !me || !holdsWhatIsLeft() || (await distribute(me, ({ device_id }) => device_id === deviceId)) > 0
  }

  async function rotateNow(): Promise<boolean> {
    const me = await keys.member()
    if (!me) return false
    belongTo(me.practiceId)
    if (!record) await fetchKey(me)
    return keys.tellingChanges(() => rotate(me))
  }

  function usedMatchKey(): Buffer {
    const first = ring.pair(1) ?? (holdsWhatIsLeft() ? oldestHeld() : null)
    if (!first || !practiceId) throw new Error('practice_key_unavailable')
    if (matchKey?.version !== first.version) {
      zero(matchKey?.key)
      matchKey = { version: first.version, key: deriveMatchKey(first.privateKey, practiceId) }
    }
    return matchKey.key
  }

  return {
    unlock,
    sync,
    status,
    ready,
    hasVersion: ring.has,
    newestHeld: () => ring.newest()?.version ?? null,
    /** When the practice got its first key: no contact is made from anything older. */
    createdAt: () => record?.created_at || null,
    seal(data: unknown): SealedPayload & { key_version: number } {
      const pair = record && ready() ? ring.pair(record.key_version) : null
      if (!pair) throw new Error('practice_key_unavailable')
      return { ...sealPayload(data, pair.publicKey), key_version: pair.version }
    },
    open(ciphertext_b64: string, keyVersion: number): unknown {
      const pair = ring.pair(keyVersion)
      if (!pair) throw new Error('practice_key_version_unavailable')
      return openSealedPayload({ ciphertext_b64 }, pair)
    },
    /** Lets the service find the same number or address on two contacts without learning either. */
    matchHashes(phones: string[], emails: string[]): string[] {
      const key = usedMatchKey()
      const inputs = [...phones.flatMap(phoneInput), ...emails.flatMap(emailInput)]
      return [...new Set(inputs.map((input) => matchHash(key, input)))]
    },
    /** For a value that the caller has normalised and prefixed with its kind. */
    matchHashOf: (input: string) => matchHash(usedMatchKey(), input),
    sealForDevice(devicePublicKeyB64: string): string {
      if (!practiceId || ring.size() === 0) throw new Error('This desktop does not hold the practice key')
      return withKeys(practiceId, (payload) => sealKeys(payload, importPublicKey(devicePublicKeyB64)).ciphertext_b64)
    },
    /** Copies, newest first, which the caller zeroes. */
    entries: ring.entries,
    async importFromBackup(entries: ScopeKeyEntry[]): Promise<number> {
      const me = await keys.restorer()
      belongTo(me.practiceId)
      const listed = await fetchKey(me)
      if (typeof listed === 'string') throw new Error('practice_key_fetch_failed')
      const heldBefore = ring.size()
      const stored = await keys.importKeys(me, me.practiceId, listed, entries)
      if (heldBefore > 0 && ring.size() > heldBefore) {
        othersLackVersions = true
        sync().catch((error: unknown) => info('practice_key_hand_over_postponed', { error: String(error) }))
      }
      return stored
    },
    /** Keys of the last run, before any password or network. */
    restore(wanted: string, entries: ScopeKeyEntry[]): number {
      belongTo(wanted)
      return keys.restore(entries)
    },
    takeOlder: () => {
      takesOlder = true
    },
    rotateNow,
    handTo,
    clear: () => {
      keys.leavePass()
      forget()
    },
  }
}
