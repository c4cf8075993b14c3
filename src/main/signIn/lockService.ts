/*
 * Connects the idle lock, the PIN store and the unlock attempts to the running app: its clock,
 * database, shell and push channel. A change of the lock goes first to the main page and then to
 * the lockChanged listeners, one of which clears the desktop of dialogs and names. Other modules
 * reach the lock through the late-bound lockNow and untilUnlocked, which get their implementations
 * here.
 */
import { setTimeout as wait } from 'node:timers/promises'

import { createListeners } from '#main/core/async/listeners.ts'
import { getDb, meta } from '#main/core/database/db.ts'
import { hideNames } from '#main/core/desktop/notify.ts'
import { isOnCall, keysAreProven, lockNow, untilUnlocked } from '#main/core/lateBound.ts'
import { warnOf } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { onSessionEnd } from '#main/core/session/sessionEnd.ts'

import { createIdleLock } from './idleLock.ts'
import { createPinLock } from './pinLockStore.ts'
import { createUnlockAttempts } from './unlockAttempts.ts'
import { dbAttemptStore } from './unlockAttemptsStore.ts'

/**
 * Looks the runtime up at each call, so defining the clock needs no runtime yet.
 */
const now = () => runtime().now()

export const unlockAttempts = createUnlockAttempts(dbAttemptStore(getDb), now)

export const pinLockService = createPinLock(getDb, now)

export const lockChanged = createListeners()

export const idleLockService = createIdleLock({
  now,
  meta,
  idleSeconds: () => runtime().shell.idleSeconds(),
  onPower: (event, listener) => runtime().shell.on(event, listener),
  isOnCall: isOnCall.run,
  keysAreProven: keysAreProven.run,
  locked: (reason) => {
    push.toMain('session-locked', reason)
    lockChanged.tell()
  },
  unlocked: (keysShut) => {
    push.toMain('session-unlocked', keysShut)
    lockChanged.tell()
  },
  info: logger.info,
})

lockNow.bind(async () => idleLockService.lockNow())

untilUnlocked.bind(async () => {
  const wasLocked = idleLockService.isLocked()
  // Looks again every 500 ms, so a waiter may resume up to half a second after the unlock. The
  // result tells callers whether they were held up at all.
  while (idleLockService.isLocked()) await wait(500)
  return wasLocked
})

const closeDialogs = () => runtime().shell.closeDialogs().catch(warnOf(logger.warn, 'dialogs_not_closed'))

// Open dialogs lie above the lock screen, and notices stay in the desktop's list. Both may name a client.
lockChanged.add(() => {
  // Listeners run on both changes. The idle lock sets or clears its reason before it reports, so
  // isLocked already gives the new state here.
  if (!idleLockService.isLocked()) return
  void closeDialogs()
  hideNames()
})
onSessionEnd('left', 'open dialogs', closeDialogs)
