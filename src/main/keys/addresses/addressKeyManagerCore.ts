/*
 * Joins the parts that list, open, rotate and hand over address keys into one manager, and decides
 * the order in which they run. Work on the network goes through a single queue, where each piece
 * begins its own turn; run and steps do the full pass for unlock and sync, while the other entry
 * points do narrower work. The parts share the held keys and the listing, which status and open
 * read directly without queueing. Listeners are told when the held keys or the refusals change,
 * and after a change of readers.
 */
import { succeeded } from '#main/core/api/succeeded.ts'
import { createListeners } from '#main/core/async/listeners.ts'
import { openSealedMessage } from '#main/core/crypto/lineSealedBox.ts'
import { readJson, zero } from '#main/core/crypto/secretBytes.ts'
import { warnOf } from '#main/core/logEvent.ts'
import type { ScopeKeyEntry } from '#main/keys/keyScope.ts'
import type { RecordFile } from '#main/keys/recordFile.ts'
import type { WhoIsSignedIn } from '#main/keys/signedIn.ts'
import type { DeviceSigning } from '#main/keys/signing/deviceSigningCore.ts'
import type { EmailKeysStatus, KeyHandOver, ReaderListState } from '#shared/email/emailSenders.ts'
import { isStaff } from '#shared/team/roles.ts'
import { createInTurn } from '#shared/values/inTurn.ts'
import { errorCodeIn, isRecordId, recordOf, textsIn } from '#shared/values/read.ts'

import { createAddressHandOver, type AddressHandOverDeps } from './addressHandOver.ts'
import { createAddressListing } from './addressListing.ts'
import { createAddressOpening, type AddressOpeningDeps } from './addressOpening.ts'
import { createAddressPinFile } from './addressPins.ts'
import { eachOnce, hasKey, versionOf, type AddressKeyRecord } from './addressRecords.ts'
import { readWithoutReader, senderPath } from './addressRequests.ts'
import { createAddressRights } from './addressRights.ts'
import { createAddressRotation } from './addressRotation.ts'
import { createAddressSessions, perSession, type Turn } from './addressSession.ts'
import { createHeldKeys } from './heldKeys.ts'
import { createReaderLists, type ReaderListsDeps } from './readerLists.ts'

export type AddressKeysDeps = ReaderListsDeps &
  AddressHandOverDeps &
  AddressOpeningDeps & {
    whoIsSignedIn: WhoIsSignedIn
    signing: Pick<DeviceSigning, 'ownApprovalState' | 'settled'>
    pins: RecordFile
  }

/**
 * On success, readers is the full list that was signed, while added and removed are what the
 * service reported. With rotated false, either no rotation was due or it didn't succeed.
 */
export type ReaderChangeResult =
  | { ok: true; readers: string[]; added: string[]; removed: string[]; rotated: boolean; handover: KeyHandOver }
  | { ok: false; code: string }

export interface ReaderChangeOptions {
  /** The person was shown every reader's name, and agreed to all of them. */
  confirmAll?: boolean
}

type AddressStatus = ReturnType<AddressKeyManager['status']>['addresses'][number]

export type AddressKeyManager = ReturnType<typeof createAddressKeyManager>

const refused = (code: string): ReaderChangeResult => ({ ok: false, code })

/** The keys of the practice's e-mail addresses, each of which reaches only the signed devices of its signed readers. */
export function createAddressKeyManager(deps: AddressKeysDeps) {
  const { vault, info } = deps
  const { add: onChange, tell: tellChange } = createListeners()
  const held = createHeldKeys()
  // The sessions get held.clear as a callback, so the held keys can be dropped together with the
  // session they belong to.
  const sessions = createAddressSessions(deps.whoIsSignedIn, held.clear)
  const pins = createAddressPinFile(info, deps.pins)
  const listing = createAddressListing(info, { held, pins })
  const rights = createAddressRights(info, listing)
  const lists = createReaderLists(deps, { held, pins, listing, rights })
  const handOver = createAddressHandOver(deps, { held, listing, rights, lists, tellChange })
  const opening = createAddressOpening(deps, { held, listing, rights, lists, tellChange })
  // Created last because it is given both the hand-over and the opening part.
  const rotation = createAddressRotation(deps, { held, listing, rights, lists, handOver, opening, tellChange })
  const { ringOf, holdsCurrent } = held
  const stateOf = perSession(() => ({
    /** The password whose copies were last completed, by its salt. */
    copiesUnder: null as Buffer | null,
    approval: 'unknown' as Awaited<ReturnType<DeviceSigning['ownApprovalState']>>,
  }))
  // Queued work must call the plain functions, such as changeNow, and not the queued ones. Waiting
  // inside the queue for a later place in the same queue would never end.
  const inTurn = createInTurn()
  /** Whatever goes to the network: a hand-over must not cross a rotation or a change of readers. */
  const oneByOne = <T>(work: () => Promise<T>) => inTurn('addresses', work)
  // The sync under way, shared by whoever asks for one meanwhile.
  let syncing: Promise<boolean> | null = null

  /** False when the service left a request unanswered. */
  async function run(unlocking: boolean): Promise<boolean> {
    const turn = await sessions.begin()
    // Nothing was asked of the service, so nothing was left unanswered.
    if (!turn || listing.emailIsOff(turn.session)) return true
    const { session } = turn
    // Compared again at the end, so listeners hear of a run only if it changed which versions are
    // held.
    const before = held.versions(session)
    try {
      // This computer may be approving itself right now.
      await deps.signing.settled()
      // Kept in the session state so that waitingFor can answer without the network. A failed
      // lookup becomes "unknown" and doesn't stop the run.
      stateOf(session).approval = await deps.signing.ownApprovalState().catch(() => 'unknown' as const)
      await steps(turn, unlocking)
    } catch (error) {
      // The failure ends the steps but not the run: keys gained before it are still announced, and
      // the result depends only on whether the service answered.
      info('address_keys_run_failed', { unlocking, error: String(error) })
    }
    if (turn.isLive() && held.versions(session) !== before) tellChange()
    return turn.isAnswered()
  }

  // The order matters. Keys are created, opened and collected first, because rotating and handing
  // over need the current version. Rotation comes before the hand-overs, which are deferred while
  // one is required. Lists are posted and signed before fulfilAll checks them.
  async function steps(turn: Turn, unlocking: boolean): Promise<void> {
    const { session } = turn
    const state = stateOf(session)
    // A function and not a fixed list, since the steps below can change the listing, for instance
    // when createMissing fetches it again.
    const keyed = () => listing.all(session).filter(hasKey)
    if (!(await listing.fetch(turn))) return
    await createMissing(turn)

    const salt = vault.salt()
    // After a password change, the copies that the old one wrapped open no more.
    const allCopies = unlocking || (salt !== null && state.copiesUnder?.equals(salt) !== true)
    // The versions whose copies opened, by sender id. An address that wasn't tried has no entry,
    // which differs from an empty set.
    const opened = new Map<string, Set<number>>()
    for (const record of keyed())
      if (allCopies || !holdsCurrent(session, record)) opened.set(record.sender_id, opening.openCopies(turn, record))
    if (unlocking) {
      // Only addresses with at least one opened copy take part.
      const opens = keyed().filter(({ sender_id }) => (opened.get(sender_id)?.size ?? 0) > 0)
      await opening.selfLink(
        turn,
        opens.map((record) => record.scope_key_id),
      )
    }
    // Asked only if opening the copies still left some address without its current key.
    if (keyed().some((record) => !holdsCurrent(session, record))) await opening.collectHandOvers(turn)
    // The salt is remembered only after success. Otherwise the next run finds a difference again
    // and goes through all copies once more.
    if (await opening.fillCopies(turn, allCopies ? opened : new Map())) state.copiesUnder = salt

    for (const record of keyed()) {
      // While the listing shows an older version than before, its word isn't enough to make a new
      // key.
      if (!record.key.rotation_required || listing.versionRegressed(session, record.sender_id)) continue
      if (holdsCurrent(session, record) && (await rights.mayGiveKey(turn, record))) await rotation.rotate(turn, record)
    }
    await startLostAfresh(turn)
    await handOver.retryWaiting(turn)
    await lists.postUnposted(turn, unlocking)
    for (const record of keyed()) if (record.kind === 'practice') await lists.signPracticeList(turn, record)
    await handOver.fulfilAll(turn, listing.all(session))
  }

  async function createMissing(turn: Turn): Promise<void> {
    const without = listing.all(turn.session).filter(({ key }) => key === null)
    let exists = false
    // Asked at most once for all addresses, and not at all if none of them may get a key from
    // here.
    let may: boolean | null = null
    for (const record of without) {
      if (!(await rights.mayGiveKey(turn, record))) continue
      may ??= await opening.mayMake(turn)
      if (!may) return
      // The call stands to the left of "||" on purpose. The other way round, the first "exists"
      // would keep the remaining addresses from being created.
      exists = (await opening.create(turn, record)) === 'exists' || exists
    }
    // A key that already exists isn't in the listing read earlier, so that has to be read again
    // before the later steps.
    if (exists) await listing.fetch(turn)
  }

  // Replaces the key of a personal address that can't be obtained here. Lacking the key isn't
  // enough: this person must also choose the readers, the vault must be able to wrap, and the
  // service must name the address as one without a reader.
  async function startLostAfresh(turn: Turn): Promise<void> {
    const lost: AddressKeyRecord[] = []
    for (const record of listing.all(turn.session))
      if (hasKey(record) && record.kind === 'personal' && !holdsCurrent(turn.session, record))
        if (await rights.choosesReaders(turn, record)) lost.push(record)
    // Spares the request when nothing is lost or a new key couldn't be stored anyway.
    if (lost.length === 0 || !vault.canWrap()) return
    const withoutReader = await readWithoutReader(turn.request)
    for (const record of lost) if (withoutReader.has(record.sender_id)) await rotation.startAfresh(turn, record)
  }

  /** "this_device": another of the person's devices has to approve this computer first. */
  function waitingFor(record: AddressKeyRecord): EmailKeysStatus['addresses'][number]['waiting_for'] {
    const session = sessions.current()
    if (!record.key || holdsCurrent(session, record)) return null
    // Comes before the list checks, since an approval has to happen first whatever the list says.
    if (stateOf(session).approval === 'not_yet_signed') return 'this_device'
    const stored = lists.storedOf(session, record.sender_id)
    const isLeftOut = stored && session.sub !== null && !stored.readers.includes(session.sub)
    // A practice address with no stored list, or with one that leaves this person out, waits for
    // "signed_list". A personal address in the same position waits for "hand_over".
    return record.kind === 'practice' && (stored === null || isLeftOut) ? 'signed_list' : 'hand_over'
  }

  // Reads only what is in memory, so it can be called at any time and shows the state as of the
  // last run.
  function status() {
    const session = sessions.current()
    const addresses = listing.all(session).map((record) => {
      const { sender_id, kind, scope_key_id, key } = record
      const scope = scope_key_id ?? sender_id
      // Held versions alone don't make an address ready. With versions 1 to 3 held and the key at
      // version 4, held_versions is 3 and the state is "waiting".
      return {
        sender_id,
        kind,
        scope_key_id,
        key_version: key?.key_version ?? null,
        held_versions: ringOf(session, scope_key_id)?.size() ?? 0,
        state: !key ? ('no_key' as const) : holdsCurrent(session, record) ? ('ready' as const) : ('waiting' as const),
        rotation_required: key?.rotation_required ?? false,
        waiting_wraps: handOver.waitingFor(session, scope),
        waiting_for: waitingFor(record),
        refused_wraps: handOver.refusedFor(session, scope),
      }
    })
    const open = session.practiceId ? ('open' as const) : ('locked' as const)
    return { state: listing.emailIsOff(session) ? ('off' as const) : open, addresses }
  }

  const isIdle = () => sessions.current().practiceId === null || listing.emailIsOff(sessions.current())

  /** Like `unlock` and `fulfilPendingWraps`, resolves with whether the service answered everything. */
  async function sync(): Promise<boolean> {
    if (isIdle()) return true
    // The finally clears the field also after a failure, so a failed sync doesn't block later
    // ones.
    syncing ??= oneByOne(() => run(false)).finally(() => (syncing = null))
    return syncing
  }

  // Doesn't join a running sync, because that one may skip copies which an unlock has to open.
  const unlock = () => oneByOne(() => run(true))

  /** Someone's device lacks a key that this computer may have. */
  const fulfilPendingWraps = () =>
    oneByOne(async () => {
      const turn = isIdle() ? null : await sessions.begin()
      if (!turn) return true
      // If the listing can't be fetched, the empty list makes the steps below do nothing, and the
      // result still tells of the missing answer.
      const records = (await listing.fetch(turn)) ?? []
      // The device that was waited for may be this one.
      const lacksKey = records.filter(hasKey).some((record) => !holdsCurrent(turn.session, record))
      // Done before the hand-overs, so a key that arrives now can be passed on in the same pass.
      if (lacksKey && (await opening.collectHandOvers(turn)) > 0) tellChange()
      for (const record of records.filter(hasKey)) await lists.signPracticeList(turn, record)
      await handOver.fulfilAll(turn, records)
      return turn.isAnswered()
    })

  /** Addresses that the screens were just shown. One that is new, also in a practice without e-mail so far, gets its key. */
  function noteSenders(senderIds: readonly string[]): void {
    const session = sessions.current()
    // A refused address counts as known. Otherwise each showing of it would start another sync
    // that can't help.
    const isKnown = (id: string) => rights.wasRefused(session, id) || hasKey(listing.get(session, id))
    if (senderIds.every(isKnown)) return
    // Has to come before sync, which returns early while e-mail is held to be off.
    listing.noteEmailIsOn(session)
    sync().catch(warnOf(info, 'address_keys_run_failed', { unlocking: false }))
  }

  const rotateNow = (scopeKeyId: string): Promise<boolean> =>
    oneByOne(async () => {
      const turn = await sessions.begin()
      if (!turn || listing.emailIsOff(turn.session)) return false
      // Fetched only if the key id isn't known yet; an address already listed is rotated on the
      // basis of the present listing.
      if (!listing.byKey(turn.session, scopeKeyId)) await listing.fetch(turn)
      const record = listing.byKey(turn.session, scopeKeyId)
      if (!record) return false
      if (await rights.mayGiveKey(turn, record)) return rotation.rotate(turn, record)
      info('address_key_rotate_not_allowed', { scope_key_id: scopeKeyId })
      return false
    })

  /** Whether the owner has to confirm who reads a personal address. */
  async function readerListState(senderId: string): Promise<ReaderListState> {
    // Everything that can't be judged ends as "unknown": a malformed id, a missing session, an
    // address that isn't personal, a failed fetch. "unsigned" and "unverified" are kept for an
    // answer that really shows it.
    if (!isRecordId(senderId) || isIdle()) return 'unknown'
    return oneByOne(async () => {
      const turn = await sessions.begin()
      const record = turn && listing.get(turn.session, senderId)
      if (!turn || record?.kind !== 'personal') return 'unknown'
      const pending = await lists.fetchPending(turn, record)
      if (!pending) return 'unknown'
      if (!pending.list) return 'unsigned'
      const checked = await lists.check(turn, record, pending.list)
      // A check that has to wait has given no verdict, so it isn't shown as a failed one.
      return checked.ok ? 'verified' : checked.wait ? 'unknown' : 'unverified'
    }).catch(() => 'unknown')
  }

  async function changeReaders(
    senderId: string,
    readers: readonly string[],
    added: readonly string[],
    options: ReaderChangeOptions = {},
  ): Promise<ReaderChangeResult> {
    if (!isRecordId(senderId)) return refused('failed')
    return oneByOne(() => changeNow(senderId, readers, added, options)).catch((error: unknown) => {
      // Whatever is thrown is logged here and reaches the caller as the plain code "failed".
      info('address_readers_change_failed', { scope_key_id: senderId, error: String(error) })
      return refused('failed')
    })
  }

  // Checks, signs and stores a new reader list, then rotates and hands over the key. The parameter
  // again allows a single repeat. The repeat calls this function directly and so keeps its place
  // in the queue.
  async function changeNow(
    senderId: string,
    readers: readonly string[],
    added: readonly string[],
    options: ReaderChangeOptions,
    again = true,
  ): Promise<ReaderChangeResult> {
    const turn = await sessions.begin()
    if (!turn?.sub || !vault.canWrap()) return refused('locked')
    const { session, sub } = turn
    const listed = await listing.fetch(turn)
    if (listing.emailIsOff(session)) return refused('email_off')
    if (!listed) return refused('failed')
    const record = listing.get(session, senderId)
    const scope_key_id = record?.scope_key_id ?? senderId
    if (record?.kind !== 'personal' || !(await rights.choosesReaders(turn, record))) {
      info('address_readers_change_not_owner', { scope_key_id })
      return refused('not_owner')
    }

    // The person asking is put in whether named or not, so owners can't lock themselves out. With
    // A asking, the readers B, an empty text and A become A and B.
    const wanted = eachOnce([sub, ...readers.filter((one) => one !== '')])
    const pending = await lists.fetchPending(turn, record)
    // Without the stored list, its version isn't known, and a list that nobody checked would take its place.
    if (!pending) return refused('failed')
    const stored = pending.list && (await lists.check(turn, record, pending.list))
    // A stored list that fails its check vouches for nobody but the person asking. If A and B are
    // stored and C is added, the change passes with a verified list; with an unverified one, B is
    // unconfirmed too and the change is refused unless confirmAll is set.
    const known = stored?.ok ? stored.readers : [sub]
    if (!options.confirmAll && !wanted.every((one) => known.includes(one) || added.includes(one))) {
      info('address_readers_change_unconfirmed', { scope_key_id, verified: stored?.ok === true })
      return refused('reader_not_confirmed')
    }
    const members = await turn.members().catch(() => null)
    const mayRead = (one: string) => members?.some((member) => member.sub === one && isStaff(member))
    // Left out when the members can't be fetched. The service's answer READER_NOT_MEMBER then
    // leads to the same code further down.
    if (members && !wanted.every(mayRead)) return refused('reader_not_member')

    // One above the stored version: 4 becomes 5, and with no list yet the first one is 1. The
    // service answers with a mismatch if another change came in between.
    const list_version = (versionOf(pending.list?.list_version) ?? 0) + 1
    const signed = await lists.sign(turn, record, wanted, list_version, pending.list?.issued_at ?? null)
    if (!signed) return refused('sign_unavailable')
    const answer = await turn.request(senderPath(senderId, 'readers'), { method: 'PUT', body: lists.listBody(signed) })
    const { status: answered, data } = answer
    const code = errorCodeIn(data)
    if (!succeeded(answer)) {
      if (answered === 403 && (code === 'FRESH_SIGN_IN_REQUIRED' || code === 'STEP_UP_REQUIRED')) {
        info('address_readers_change_step_up', { scope_key_id })
        return refused('FRESH_SIGN_IN_REQUIRED')
      }
      if (answered === 409 && code === 'READER_LIST_VERSION_MISMATCH' && again)
        return changeNow(senderId, readers, added, options, false)
      info('address_readers_change_failed', { scope_key_id, status: answered, code })
      // At status 0 or from 500 up, the list may or may not have been stored. That is told apart
      // as "unknown" from a clear "failed".
      const isLost = answered === 0 || answered >= 500
      if (answered === 422 && code === 'READER_NOT_MEMBER') return refused('reader_not_member')
      return refused(answered === 403 ? 'not_owner' : answered === 409 ? 'conflict' : isLost ? 'unknown' : 'failed')
    }
    // From here on the new list is stored, so what follows no longer turns the result into a
    // refusal by itself.
    await lists.noteReplaced(turn, record, signed)
    const change = { added: textsIn(recordOf(data).added), removed: textsIn(recordOf(data).removed) }
    info('address_readers_changed', {
      scope_key_id,
      list_version,
      readers: wanted.length,
      added: change.added.length,
      removed: change.removed.length,
    })

    // The change may have made a rotation necessary, which only a new listing shows.
    await listing.fetch(turn)
    const fresh = () => listing.get(session, senderId) ?? record
    const mustRotate = fresh().key?.rotation_required === true && !listing.versionRegressed(session, senderId)
    // Runs before the hand-over, so that the devices get the new version. The record is read anew
    // for each call, because a rotation changes it.
    const rotated = mustRotate && (await rotation.rotate(turn, fresh()))
    // A failed hand-over doesn't undo the stored list. The change is still reported as done, with
    // all three counts at zero.
    const handover = await handOver.fulfil(turn, fresh()).catch(() => {
      info('address_pending_wraps_failed', { scope_key_id })
      return { wrapped: 0, waiting: 0, refused: 0 }
    })
    tellChange()
    return { ok: true, readers: wanted, ...change, rotated, handover }
  }

  /** Opens an e-mail. What is thrown is a code and tells nothing of its content. */
  function open(scopeKeyId: string, keyVersion: number, ciphertext_b64: string): unknown {
    // Needs the very version the e-mail was sealed to; the newest key is no substitute for an
    // older one.
    const pair = ringOf(sessions.current(), scopeKeyId)?.pair(keyVersion)
    if (!pair) throw new Error('address_key_version_unavailable')
    let plaintext: Buffer | null = null
    try {
      plaintext = openSealedMessage({ ciphertext_b64 }, pair)
      return readJson(plaintext)
    } catch {
      // The caught error is dropped on purpose, since its text could carry parts of the content.
      throw new Error('address_open_failed')
    } finally {
      // Runs after readJson has built its result, and also when parsing fails, so the decrypted
      // bytes don't stay in memory.
      zero(plaintext)
    }
  }

  return {
    unlock,
    sync,
    status,
    fulfilPendingWraps,
    noteSenders,
    rotateNow,
    readerListState,
    changeReaders,
    open,
    /** Copies, newest first, which the caller zeroes. */
    held: () => [...held.ringsOf(sessions.current())].map(([scope_id, ring]) => ({ scope_id, keys: ring.entries() })),
    /** Keys of the last run, before any password or network. */
    restore(practiceId: string, scopeKeyId: string, keys: ScopeKeyEntry[]): number {
      if (!isRecordId(scopeKeyId)) return 0
      // Made by hand and not through begin. Nothing is awaited here, so the session can't end
      // halfway and isLive may be constantly true.
      const turn = { session: sessions.belongTo(practiceId), isLive: () => true }
      // The filter does the keeping as well as the counting. Of three keys, one added, one refused
      // and one with another result, all are tried and the count is 1.
      return keys.filter((key) => {
        const kept = held.keep(turn, scopeKeyId, key)
        if (kept === 'refused')
          info('address_key_restore_mismatch', { scope_key_id: scopeKeyId, key_version: key.key_version })
        return kept === 'added'
      }).length
    },
    onChange,
    clear: sessions.clear,
  }
}

/** What the screens learn of the status. */
export const emailKeysStatusView = ({
  state,
  addresses,
}: ReturnType<AddressKeyManager['status']>): EmailKeysStatus => ({
  state,
  addresses: addresses.map(({ scope_key_id: _key, ...view }: AddressStatus) => view),
})
