import { randomBytes } from 'node:crypto'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

import { serviceClock } from '#main/core/api/serviceClock.ts'
import { keepTrying } from '#main/core/async/keepTrying.ts'
import { within } from '#main/core/async/within.ts'
import { deriveLineKey } from '#main/core/crypto/lineCrypto.ts'
import { readSecretJson, zeroWithin } from '#main/core/crypto/secretBytes.ts'
import { getDb, meta } from '#main/core/database/db.ts'
import { createLinesStore } from '#main/core/database/linesStore.ts'
import { notify } from '#main/core/desktop/notify.ts'
import { describeComputer } from '#main/core/device/computerName.ts'
import { deviceIdentity } from '#main/core/device/deviceIdentityService.ts'
import { linkApproval } from '#main/core/device/linkApproval.ts'
import type { ApprovalScope } from '#main/core/device/linkApprovalRecords.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import {
  isLocked,
  keysAreOpen,
  keysAreProven,
  noteServiceLines,
  openKeysFromTransfer,
  openKeysWithPassword,
  syncLines,
  rendererMayRead,
  restoreKeyVault as restoreKeyVaultHook,
  shutKeys,
  wipeKeyScopes,
} from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { practiceContext } from '#main/core/session/practiceContext.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { untilDone } from '#main/core/session/untilDone.ts'
import { DEVICE_APPROVAL_PINS_FILE, KEY_BACKUP_FILE } from '#main/core/wipeClasses.ts'
import { idleLockService, lockChanged, unlockAttempts } from '#main/signIn/lockService.ts'
import { listOf, recordOf, textOf } from '#shared/values/read.ts'

import { heldForBackup, restoreFromBackup, type RestoredScopes } from './backup/backedUpScopes.ts'
import { createKeyBackupService } from './backup/keyBackupCore.ts'
import { createKeyBackupLocal } from './backup/keyBackupLocal.ts'
import { createKeyBackupPrompt } from './backup/keyBackupPrompt.ts'
import { createResetRecovery } from './backup/resetRecovery.ts'
import { resetDecryptedViews } from './decryptedViews.ts'
import { keysFromPayload } from './handOver.ts'
import { createInboxKeyManager } from './inbox/inboxKeyManagerCore.ts'
import type { LineKeyOperations } from './keyOperations.ts'
import { isInconclusive } from './keyRequest.ts'
import type { HeldScopeKeys } from './keyScope.ts'
import { onKeysOpened, tellKeysOpened } from './keysOpened.ts'
import { createLineKeyCache } from './lines/lineKeyCache.ts'
import { createLineKeyManager } from './lines/lineKeyManagerCore.ts'
import {
  BACKGROUND_POLL_MS,
  BACKGROUND_REQUEST_MAX_MS,
  BACKGROUND_RETRY_MS,
  createBackgroundLinkRequest,
} from './links/backgroundLinkRequest.ts'
import { createDeviceLinks } from './links/deviceLinksCore.ts'
import { createLinkRevoked } from './links/linkRevokedCore.ts'
import { createOwnLink } from './links/ownLinkCore.ts'
import { createSeenHandOvers } from './links/seenHandOvers.ts'
import { lookAgain } from './lookAgain.ts'
import { createOlderPassword } from './password/olderPassword.ts'
import { createPasswordChange } from './password/passwordChangeCore.ts'
import { createPracticeKeyManager } from './practice/practiceKeyManagerCore.ts'
import { createRecordFile } from './recordFile.ts'
import { createDeviceSigning } from './signing/deviceSigningCore.ts'
import { createPendingRewrap, createRootPins } from './signing/signingFiles.ts'
import { createCopiesAt, inboxScope, lineScope, practiceScope } from './vault/keyScopes.ts'
import { keyVault, verifyAccountPassword, whoIsSignedIn } from './vault/keyVaultService.ts'

const { info, warn } = logger
const now = () => runtime().now()
const KEEP_AT_QUIT_MS = 1000
const BACKUP_AFTER_MS = 2000
const appId = () => kivoConfig.appId
const inUserData = (name: string) => () => join(runtime().userData, name)

export const lineKeyCache = createLineKeyCache()

const storedLines = createLinesStore(getDb)

const { linkRevoked, noteLinkRevoked, adminUnlinkHook } = createLinkRevoked({
  meta,
  notify,
  forgetLine: lineKeyCache.forgetLine,
  lineName: (lineId) => storedLines.get(lineId)?.display_name ?? null,
  info,
})

/** The links that an administrator revoked from this computer. */
export const adminUnlink = adminUnlinkHook(deviceIdentity.currentOwnDeviceId)

const seenHandOvers = createSeenHandOvers(meta, warn)

/**
 * Opens what other devices hand to all of a practice's computers. After a forgotten password that proves nothing about who
 * typed the new one: every rotation would let in whoever stole this computer and can reset the password.
 */
export async function openBytesForDevice(ciphertextB64: string, practice: string): Promise<Buffer> {
  seenHandOvers.add(ciphertextB64)
  if (!(await keyVault.takesHandOvers()) || seenHandOvers.isShut(ciphertextB64))
    throw new Error('hand_over_not_requested')
  return deviceIdentity.openSealedBytesForDevice(ciphertextB64, practice)
}

const openForDevice = async (ciphertextB64: string, practice: string): Promise<unknown> =>
  readSecretJson(await openBytesForDevice(ciphertextB64, practice))

/** Opens what another device sent because someone there approved this one. Nothing from before counts as such an answer. */
async function openApproved(ciphertextB64: string, practice: string): Promise<unknown> {
  if (!keyVault.passwordIsStale()) seenHandOvers.add(ciphertextB64)
  else if (seenHandOvers.isFromBefore(ciphertextB64)) throw new Error('hand_over_from_before')
  return readSecretJson(await deviceIdentity.openSealedBytesForDevice(ciphertextB64, practice))
}

export const deviceSigning = createDeviceSigning({
  // A record counts only if it was signed within minutes of the service's time.
  now: serviceClock.now,
  whoIsSignedIn,
  vault: keyVault,
  pins: createRootPins(createRecordFile(inUserData(DEVICE_APPROVAL_PINS_FILE), 'device_approval_pins', warn)),
  pendingRewrap: createPendingRewrap(inUserData('device-signing-pending-rewrap.json')),
  signingSeed: deviceIdentity.signingSeed,
  whenRestored: keyVault.restore,
  info,
})
const { swappedKeys } = deviceSigning

const noteHandOver = seenHandOvers.add
const scopeKeys = { whoIsSignedIn, appId, vault: keyVault, openForDevice, adminUnlink, approval: linkApproval, info }
/** Keys often come several at a time. Without its newest one, the backup would bring back less than the person had. */
const refreshBackup = untilDone('key_backup_refresh_error', async () => {
  await wait(BACKUP_AFTER_MS, null, { ref: false })
  const answer = await keyBackup.refresh()
  return answer.ok || answer.reason !== 'failed'
})

function changedIn(scope: 'practice' | 'inbox') {
  refreshBackup()
  keyVault.changed()
  tellKeysOpened(scope)
}

export const practiceKeys = createPracticeKeyManager({
  ...scopeKeys,
  changed: () => changedIn('practice'),
  swappedKeys,
  noteHandOver,
  isKeyLost: (practiceId: string): Promise<boolean> => deviceLinks.isKeyLost(practiceId, 'practice'),
  lookAgain,
  now,
})
export const inboxKeys = createInboxKeyManager({ ...scopeKeys, changed: () => changedIn('inbox') })

const deviceLinks = createDeviceLinks({
  whoIsSignedIn,
  appId,
  cache: lineKeyCache,
  lineKeys: (): LineKeyOperations => lineKeyManager,
  practiceKeys,
  signApprovalFor: deviceSigning.signApprovalFor,
  // An approval for lines doesn't carry the practice key, without which a new colleague sees no contacts.
  approved: (deviceId) =>
    void keepTrying(() => practiceKeys.handTo(deviceId), sessionEpoch.guard())
      .then(practiceKeys.sync)
      .catch(warnOf(warn, 'practice_key_sync_failed')),
  verifyTarget: deviceSigning.verifyTarget,
  swappedKeys,
  noteHandOver,
  openForDevice,
  openApproved,
  approval: linkApproval,
  linkRevoked,
  noteLinkRevoked,
  now: serviceClock.now,
  info,
  warn,
})

/** Runs before the feeds are read: new items may be sealed to new keys, and must not reach members who left. */
export async function updateLineKeys(): Promise<void> {
  await deviceLinks.applyKeyUpdates()
  await deviceLinks.rotateFlaggedLines()
  await deviceLinks.distributePendingMemberKeys()
}

/**
 * A request for line keys reaches the person's own devices and whoever shares a line with them. After a forgotten password,
 * the practice's key, which every colleague has, brings back the rest.
 */
async function scopeToAskFor(): Promise<ApprovalScope> {
  const me = await whoIsSignedIn()
  if (!me || linkApproval.isRequired()) return linkApproval.scope()
  const shut = await olderPassword.shutCopies(me)
  const shutIn = (type: string) => shut.flatMap(({ scope_type, scope_id }) => (scope_type === type ? scope_id : []))
  if (!keyVault.needsRecovery() && shutIn('practice').length === 0) return linkApproval.scope()
  return (await deviceLinks.othersHaveLine(shutIn('line'))) ? 'line' : 'practice'
}

async function importPracticeKey(scopeId: string, ciphertextB64: string, practiceId: string): Promise<number | null> {
  const payload = await openApproved(ciphertextB64, practiceId)
  try {
    const keys = keysFromPayload(payload, 'practice', scopeId)
    return keys && (await practiceKeys.importFromBackup(keys))
  } finally {
    zeroWithin(payload)
  }
}

const ownLink = createOwnLink({
  whoIsSignedIn,
  appId,
  ensureDeviceKeypair: deviceIdentity.ensureDeviceKeypair,
  identityRetiredNote: deviceIdentity.identityRetiredNote,
  clearIdentityRetiredNote: deviceIdentity.clearIdentityRetiredNote,
  computerName: async () => (await describeComputer(runtime().platform)).device_name ?? null,
  approval: linkApproval,
  practiceIsMissing: practiceContext.isMissing,
  linkRevoked,
  importSealed: { line: deviceLinks.importSealed, practice: importPracticeKey },
  scope: scopeToAskFor,
  reopenKeys: () =>
    keyVault.reopen().finally(() => {
      readFeeds()
      // The practice's key comes a moment after the approval, and no signal tells of it.
      void lookAgain(practiceKeys.sync, sessionEpoch.guard(), warnOf(warn, 'practice_key_sync_failed'))
    }),
  readStanding: (): Promise<void> => lineKeyManager.readStanding(),
  signing: {
    prepareRequest: () => {
      seenHandOvers.noteRequest()
      return deviceSigning.prepareRequest()
    },
    noteRecovered: deviceSigning.noteRecovered,
  },
  now: serviceClock.now,
  info,
  warn,
})

const backgroundRequest = createBackgroundLinkRequest({
  waiting: () => linkApproval.isRequired() && linkApproval.reason() === 'invited',
  identity: async () => {
    const me = await whoIsSignedIn()
    return me?.sub && me.practiceId ? `${me.sub}|${me.practiceId}` : null
  },
  requestOwn: ownLink.requestOwn,
  pollOwn: ownLink.pollOwn,
  onCodeChanged: () => push.toMain('DEVICE_LINKS_OWN_CODE_CHANGED'),
  now,
  setTimer: (work, ms) => setTimeout(work, ms).unref(),
  clearTimer: clearTimeout,
  info,
  warn,
  pollMs: BACKGROUND_POLL_MS,
  maxMs: BACKGROUND_REQUEST_MAX_MS,
  retryMs: BACKGROUND_RETRY_MS,
})
linkApproval.onSessionEnded(backgroundRequest.stop)
// The service may say so only after the screens have opened without asking.
linkApproval.onInvited(backgroundRequest.startLater)

async function approve(requestId: string, lineIds: readonly string[]) {
  const approved = await deviceLinks.approve(requestId, lineIds)
  // The new device finds the keys in its request only if it is still running.
  deviceLinks.distributePendingMemberKeys().catch(warnOf(warn, 'pending_member_keys_failed'))
  // A device that asks after a forgotten password stores the keys anew, and then this one needs the new password too.
  void lookAgain(keyVault.opensCopies, sessionEpoch.guard(), warnOf(warn, 'key_vault_password_check_failed'))
  return approved
}

/** The screens may call this before the keys are open, but not before the person has typed the right password. */
async function reopenOther(requestId: string) {
  if (!keyVault.canWrap()) throw new Error('Enter your password first.')
  await deviceLinks.reopenOther(requestId)
}

export const deviceLinksService = {
  ...deviceLinks,
  ...ownLink,
  approve,
  reopenOther,
  requestInBackground: backgroundRequest.start,
  ownCode: backgroundRequest.code,
}

const backupLocal = createKeyBackupLocal(createRecordFile(inUserData(KEY_BACKUP_FILE), 'key_backup_local', warn))

/** A backup identifies its owner by the same id as the forms inbox. */
const whoBacksUp = async () => {
  const me = await whoIsSignedIn()
  return me && { ...me, sub: inboxKeys.sub() ?? me.sub }
}

const restoreScopes = (scopes: HeldScopeKeys[]): Promise<RestoredScopes> =>
  restoreFromBackup(scopes, { inboxKeys, practiceKeys, lineKeys: lineKeyManager }, warn)
/** The feeds were skipped for want of a key, and nothing else would read them before the next text arrives. */
const readFeeds = () => void syncLines.run()
const reopen = () => keyVault.recheck().catch(warnOf(warn, 'key_vault_recheck_failed')).finally(readFeeds)

export const keyBackup = createKeyBackupService({
  whoIsSignedIn: whoBacksUp,
  isUnlocked: keyVault.canWrap,
  maySend: keyVault.mayMakeKeys,
  held: () => heldForBackup({ inboxKeys, practiceKeys, lineKeys: lineKeyManager }),
  restoreScopes,
  reopen,
  isOfThisPractice: ({ scope_type, scope_id }) =>
    scope_type === 'line'
      ? storedLines.get(scope_id) !== null
      : [practiceKeys.status().practiceId, inboxKeys.sub()].includes(scope_id),
  pins: backupLocal,
  randomBytes,
  now,
  wait,
  info,
})

export const keyBackupPrompt = createKeyBackupPrompt({
  whoIsSignedIn: whoBacksUp,
  isUnlocked: keyVault.canWrap,
  status: keyBackup.status,
  local: backupLocal,
})

// Kivo stays open for weeks, in which it is only ever locked and unlocked.
lockChanged.add(() => {
  if (idleLockService.isLocked()) return keyBackupPrompt.noteLock()
  void keyBackupPrompt.noteUnlock().catch(warnOf(warn, 'key_backup_unlock_error'))
  // The last computer with a line's key may have been removed since.
  void lineKeyManager.makeMissingKeypairs().catch(warnOf(warn, 'missing_line_keys_failed'))
})

export const lineKeyManager = createLineKeyManager({
  whoIsSignedIn,
  vault: keyVault,
  cache: lineKeyCache,
  derive: deriveLineKey,
  restoreKeys: keyVault.restore,
  approval: linkApproval,
  linkRevoked,
  noteLinkRevoked,
  clearIdentityRetiredNote: deviceIdentity.clearIdentityRetiredNote,
  deviceLinks,
  lookAgain,
  olderApproved: practiceKeys.takeOlder,
  keyBackup: {
    onKeysUnlocked: async () => {
      replaceLostKeys()
      await keyBackupPrompt.noteUnlock()
      refreshBackup()
    },
    refreshKeyBackupSoon: refreshBackup,
  },
  passwordProven: idleLockService.passwordProven,
  noteLines: noteServiceLines.run,
  guarded: unlockAttempts.guarded,
  resetDecryptedViews,
  info,
  warn,
})

export const olderPassword = createOlderPassword({
  whoIsSignedIn,
  fetchLineKeys: lineKeyManager.fetchLineKeys,
  derive: deriveLineKey,
  vault: keyVault,
  rootRewrap: deviceSigning,
  restoreScopes,
  reopen,
  meta,
  warn,
})

export const { changePassword } = createPasswordChange({
  whoIsSignedIn,
  lineKeys: lineKeyManager,
  derive: deriveLineKey,
  rootRewrap: deviceSigning,
  keepSalt: olderPassword.keepSalt,
  verifyAccountPassword,
  wait,
  info,
})

async function shutHandOvers(): Promise<void> {
  const me = await whoIsSignedIn()
  for (const path of ['line-key', 'practice-key', 'inbox-key', 'email/address-key']) {
    const answer = await me?.request(`/${path}-updates/me`)
    if (!answer || isInconclusive(answer)) throw new Error('HAND_OVERS_UNKNOWN')
    for (const update of listOf(recordOf(answer.data).updates).map(recordOf))
      for (const { ciphertext_b64, sealed_b64 } of [update, ...listOf(update.sealed).map(recordOf)])
        if (ciphertext_b64 ?? sealed_b64) seenHandOvers.add(textOf(ciphertext_b64 ?? sealed_b64))
  }
  seenHandOvers.shutAll()
}

export const resetRecovery = createResetRecovery({
  vault: keyVault,
  backup: keyBackup,
  handOvers: { line: deviceLinks.applyKeyUpdates, practice: practiceKeys.sync, inbox: inboxKeys.sync },
  wasHandedKeys: seenHandOvers.hasAny,
  othersHaveKeys: deviceLinks.othersHaveKeys,
  shutHandOvers,
  readFeeds,
  makeMissingLineKeys: async () => {
    const isDone = await lineKeyManager.makeMissingKeypairs()
    if (!isDone) void keepTrying(lineKeyManager.makeMissingKeypairs, sessionEpoch.guard())
  },
  warn,
})
const replaceLostKeys = untilDone('lost_keys_error', resetRecovery.replaceLost)

// The order in which a password is proven and the scopes open.
keyVault.register(
  lineScope({ manager: lineKeyManager, cache: lineKeyCache, whoIsSignedIn, isUnlinked: adminUnlink.has }),
)
keyVault.register(deviceSigning.scope)
const copiesAt = createCopiesAt(whoIsSignedIn)
keyVault.register(
  practiceScope(practiceKeys, {
    copies: () => copiesAt('/practice-key'),
    isUnlinked: adminUnlink.has,
    afterOpen: () => tellKeysOpened('practice'),
  }),
)
const isAnswered = () => practiceKeys.status().state !== 'unanswered'
onKeysOpened('practice', 'practice_key_sync_failed', async () => {
  if (!isAnswered()) await practiceKeys.sync()
  return isAnswered()
})
if (kivoConfig.practiceScope) {
  keyVault.register(
    inboxScope(inboxKeys, {
      copies: () => copiesAt('/inbox-keys/me'),
      isUnlinked: adminUnlink.has,
      afterOpen: () => tellKeysOpened('inbox'),
    }),
  )
}

onQuit(async () => {
  // The next start hands a key that was made just now to the other computers, even while it is locked.
  await within(KEEP_AT_QUIT_MS, keyVault.flush())
  lineKeyManager.clear()
})
wipeKeyScopes.bind(lineKeyManager.wipe)
rendererMayRead.bind(keyVault.rendererMayRead)
isLocked.bind(() => !keyVault.isOpen() || idleLockService.isLocked())
keysAreOpen.bind(keyVault.canWrap)
keysAreProven.bind(keyVault.isOpen)
shutKeys.bind(keyVault.shut)
openKeysWithPassword.bind(async (password) => {
  if (!(await keyVault.isHeldPassword(password))) await lineKeyManager.initialize(password)
})
openKeysFromTransfer.bind(async (transfer, code) => void (await lineKeyManager.initializeFromTransfer(transfer, code)))
restoreKeyVaultHook.bind(async () => void (await keyVault.restore()))
