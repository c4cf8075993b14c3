import type { LogEvent } from '#main/core/logEvent.ts'
import type { UpdateChoice, UpdateStatus } from '#shared/account/updates.ts'
import { HOUR_MS } from '#shared/time/day.ts'
import { numberOrNull, recordOf, textOrNull } from '#shared/values/read.ts'
import type { UpdateClient, UpdateEvent } from '#shell/os/updateClient.ts'

import {
  cancelledPlan,
  decideInstall,
  initialPlan,
  isNewerVersion,
  planAfterAutoChange,
  planForChoice,
  planFromFile,
  releaseNotesLine,
  type UpdatePlan,
} from './installPlan.ts'
import type { createUpdateGuard, UpdateBlocker } from './updateGuard.ts'

const CHECK_INTERVAL_MS = 4 * HOUR_MS
const WAKE_CHECK_DELAY_MS = 30_000
const INSTALL_POLL_MS = 60_000
const CALL_WATCH_MS = 3000
/** "Installing" shows for a moment before Kivo closes. */
const INSTALL_NOTICE_MS = 1500
const INSTALL_STUCK_MS = 90_000
const LONGEST_ERROR = 300

interface StoredFile {
  read: () => unknown
  write: (value: unknown) => Promise<void>
  remove: () => Promise<void>
}

export interface UpdatesDeps {
  packaged: boolean
  platform: string
  version: string
  /** Null where this computer has no feed. */
  feed: { address: string; channel: string } | null
  client: UpdateClient | null
  guard: Pick<ReturnType<typeof createUpdateGuard>, 'blockers' | 'channels'>
  isOnCall: () => boolean
  idleSeconds: () => Promise<number>
  /** Whether the installation's folder can't be written by this person. */
  needsAdmin: () => Promise<boolean>
  pendingFile: StoredFile
  planFile: StoredFile
  onWake: (listener: () => void) => void
  /** Closes Kivo and starts it again. */
  restart: () => Promise<void>
  push: (status: UpdateStatus) => void
  log: Record<'info' | 'warn', LogEvent>
  now: () => number
}

const errorText = (error: unknown): string =>
  (error instanceof Error ? error.message : String(error)).replaceAll(/\s+/g, ' ').slice(0, LONGEST_ERROR)

const BUSY = ['checking', 'available', 'downloading', 'downloaded', 'installing']

export type Updates = ReturnType<typeof createUpdates>

/** Keeps the application current without interrupting the practice. */
export function createUpdates(deps: UpdatesDeps) {
  const { packaged, client, feed, guard, isOnCall, log, now } = deps
  const status: UpdateStatus = {
    status: 'idle',
    lastCheckedAt: null,
    version: null,
    error: null,
    currentVersion: null,
    userCheck: 0,
    interactive: false,
    errorDuring: null,
    onCall: false,
    restartQueued: false,
    unfinishedVersion: null,
    bannerReveal: 0,
    plan: null,
    releaseNotes: null,
    autoOvernight: true,
    waitingFor: null,
    needsAdmin: false,
  }
  const listeners = new Set<(status: UpdateStatus) => void>()
  const beforeInstall = new Set<() => unknown>()
  let plan: UpdatePlan | null = null
  /** What an install has already failed to become. Trying again unattended could restart Kivo all night. */
  let failedVersion: string | null = null
  /** The person asked for a restart: the update installs as soon as it can. */
  let restartRequested = false
  let milestone = -1
  let checksStarted = false
  const timers: { poll?: NodeJS.Timeout; calls?: NodeJS.Timeout; stuck?: NodeJS.Timeout } = {}

  const getStatus = (): UpdateStatus => ({ ...status })

  function push(change: Partial<UpdateStatus> = {}): void {
    Object.assign(status, change)
    deps.push(getStatus())
    for (const listener of listeners) listener(getStatus())
  }

  const installsAlone = () => status.autoOvernight && !status.needsAdmin
  const blockers = (): UpdateBlocker[] => [...(isOnCall() ? (['call'] as const) : []), ...guard.blockers()]

  // What becomes of these two files must never hold up an update.
  const store = (file: StoredFile, value: unknown) => void (value ? file.write(value) : file.remove()).catch(() => {})

  function pendingInstall() {
    const { version, downloadedAt, installRequestedAt } = recordOf(deps.pendingFile.read())
    const to = textOrNull(version)
    const requestedAt = numberOrNull(installRequestedAt)
    return (
      to && {
        version: to,
        downloadedAt: numberOrNull(downloadedAt) ?? 0,
        ...(requestedAt ? { installRequestedAt: requestedAt } : {}),
      }
    )
  }

  function setPlan(next: UpdatePlan | null, why: string): void {
    plan = next
    status.plan = next && { choice: next.choice, installAt: next.installAt, remindAt: next.remindAt }
    store(deps.planFile, next)
    if (!next) return
    const install_at = next.installAt === null ? null : new Date(next.installAt).toISOString()
    log.info('plan', { to: next.version, choice: next.choice, install_at, why })
  }

  const forgetRestart = { restartQueued: false }

  function fail(error: unknown, event: string): void {
    const during = ['available', 'downloading', 'installing'].includes(status.status) ? 'download' : 'check'
    restartRequested = false
    log.warn(event, { during, error: errorText(error) })
    push({ ...forgetRestart, status: 'error', errorDuring: during, error: `${during}_failed` })
  }

  function downloaded(version: string, notes: string): void {
    const stored = plan ?? planFromFile(deps.planFile.read())
    const kept = stored?.version === version ? stored : null
    setPlan(kept ?? initialPlan(version, installsAlone(), now()), kept ? 'restored' : 'downloaded')
    const before = pendingInstall()
    const known = before && before.version === version ? before : { version, downloadedAt: now() }
    store(deps.pendingFile, known)
    log.info('downloaded', { to: version })
    Object.assign(status, { status: 'downloaded', version, releaseNotes: releaseNotesLine(notes) })
    // Nobody had asked for it, so it only waited.
    if (version !== failedVersion) status.unfinishedVersion = null
    watchCalls()
    if (restartRequested && blockers().length === 0) return installNow('user')
    push()
    installWhenQuiet()
    void evaluateInstall()
  }

  function onClientEvent(event: UpdateEvent): void {
    switch (event.kind) {
      case 'checking':
        log.info('checking', { interactive: status.interactive })
        return push({ status: 'checking', error: null, errorDuring: null, lastCheckedAt: now() })
      case 'available':
        milestone = -1
        log.info('available', { to: event.version })
        return push({ status: 'available', version: event.version, releaseNotes: releaseNotesLine(event.notes) })
      case 'none':
        restartRequested = false
        log.info('not_available', { latest: event.version })
        return push({ ...forgetRestart, status: 'not_available', version: event.version })
      case 'progress': {
        const { kind: _kind, ...progress } = event
        const reached = Math.floor(progress.percent / 25) * 25
        if (reached > milestone) log.info('progress', { to: status.version, percent: reached })
        milestone = Math.max(milestone, reached)
        return push({ status: 'downloading', progress })
      }
      case 'downloaded':
        return downloaded(event.version, event.notes)
      case 'error':
        if (status.status !== 'installing') fail(event.error, 'error')
    }
  }

  /** Whether the update that the last run was installing is the one that runs now. */
  function checkLastInstall(): void {
    const pending = pendingInstall()
    if (!pending) return
    const { version: to, installRequestedAt } = pending
    if (isNewerVersion(to, deps.version)) {
      status.unfinishedVersion = to
      const install_requested = installRequestedAt !== undefined
      if (install_requested) failedVersion = to
      log.warn('install_did_not_finish', { to, current: deps.version, install_requested })
      return
    }
    const scheduled = planFromFile(deps.planFile.read())?.choice ?? null
    log.info('installed', { current: deps.version, downloaded: to, scheduled })
    store(deps.pendingFile, null)
    setPlan(null, '')
  }

  async function probeFolder(): Promise<void> {
    status.needsAdmin = await deps.needsAdmin()
  }

  function init(): void {
    status.currentVersion = deps.version
    if (!packaged) return push({ status: 'disabled' })
    if (!feed || !client) {
      log.warn('disabled_platform', {})
      return push({ status: 'disabled', error: 'platform' })
    }
    checkLastInstall()
    void probeFolder()
    log.info('feed_set', { feed: feed.channel })
    client.on(onClientEvent)
  }

  async function checkForUpdates({ user = false } = {}): Promise<UpdateStatus> {
    if (user) {
      Object.assign(status, { userCheck: status.userCheck + 1, interactive: true })
      log.info('check_requested', { status: status.status })
    }
    if (!packaged || !feed || !client) {
      push({ status: 'disabled', error: packaged ? 'platform' : null })
      return getStatus()
    }
    if (BUSY.includes(status.status)) {
      if (user || status.status !== 'checking') push()
      return getStatus()
    }
    if (!user) status.interactive = false
    log.info('check_start', { feed: feed.channel, interactive: status.interactive })
    try {
      await client.check(feed.address)
    } catch (error) {
      fail(error, 'check_failed')
    }
    return getStatus()
  }

  const checkNowIfIdle = () => {
    if (!['checking', 'downloading', 'downloaded', 'installing'].includes(status.status)) void checkForUpdates()
  }

  function startPeriodicChecks(): void {
    if (checksStarted || !packaged) return
    checksStarted = true
    setInterval(checkNowIfIdle, CHECK_INTERVAL_MS).unref()
    deps.onWake(() => {
      log.info('wake', { status: status.status, due: plan?.installAt != null && plan.installAt <= now() })
      void evaluateInstall()
      setTimeout(checkNowIfIdle, WAKE_CHECK_DELAY_MS).unref()
    })
  }

  function installWhenQuiet(): void {
    timers.poll ??= setInterval(() => void evaluateInstall(), INSTALL_POLL_MS).unref()
  }

  function watchCalls(): void {
    status.onCall = isOnCall()
    timers.calls ??= setInterval(() => {
      if (status.status !== 'downloaded') return stopTimer('calls')
      if (restartRequested && blockers().length === 0) {
        status.onCall = false
        return installNow('after_call')
      }
      if (isOnCall() !== status.onCall) push({ onCall: isOnCall() })
    }, CALL_WATCH_MS).unref()
  }

  function stopTimer(name: keyof typeof timers): void {
    clearInterval(timers[name])
    delete timers[name]
  }

  async function evaluateInstall(): Promise<void> {
    if (status.status !== 'downloaded') return
    const [idleSeconds] = await Promise.all([deps.idleSeconds(), probeFolder()])
    // The answer may have taken a while.
    if (status.status !== 'downloaded') return
    const { needsAdmin } = status
    const decision = decideInstall({
      now: now(),
      plan: status.version === failedVersion ? null : plan,
      restartRequested,
      blockers: blockers(),
      idleSeconds,
      needsAdmin,
    })
    const waitingFor = decision.kind === 'wait' ? decision.reason : null
    if (waitingFor !== status.waitingFor) {
      const channels = waitingFor === 'sending' || waitingFor === 'uploading' ? { channels: guard.channels() } : {}
      if (waitingFor) log.info('install_waiting', { to: status.version, reason: waitingFor, ...channels })
      push({ waitingFor })
    }
    if (decision.kind === 'install') installNow(decision.reason === 'user' ? 'after_call' : 'scheduled')
  }

  /** The next start compares it with the version that it is. */
  async function noteInstall(): Promise<void> {
    const { version } = status
    const downloadedAt = (pendingInstall() || null)?.downloadedAt ?? now()
    if (version) await deps.pendingFile.write({ version, downloadedAt, installRequestedAt: now() }).catch(() => {})
  }

  function installNow(reason: 'user' | 'after_call' | 'scheduled'): void {
    stopTimer('poll')
    stopTimer('calls')
    push({ ...forgetRestart, status: 'installing' })
    const to = status.version
    void noteInstall()
    log.info('install', { to, reason, platform: deps.platform })
    setTimeout(() => void closeAndInstall(reason), INSTALL_NOTICE_MS)
  }

  /** Whether something came up that a restart would interrupt. The update then installs after it. */
  function postponed(reason: 'user' | 'after_call' | 'scheduled'): boolean {
    const [blocker] = blockers()
    if (!blocker) return false
    log.warn('install_postponed_call', { to: status.version, waiting_for: blocker })
    restartRequested ||= reason !== 'scheduled'
    push({ status: 'downloaded', restartQueued: restartRequested })
    watchCalls()
    installWhenQuiet()
    return true
  }

  async function closeAndInstall(reason: 'user' | 'after_call' | 'scheduled'): Promise<void> {
    const to = status.version
    if (postponed(reason)) return
    for (const hook of beforeInstall)
      await Promise.resolve()
        .then(hook)
        .catch(() => {})
    try {
      if (!(await client?.install())) {
        log.warn('install_failed', { to, error: 'no administrator' })
        restartRequested = false
        return push({ status: 'downloaded', waitingFor: 'needs_admin' })
      }
      // Finding an administrator may have taken minutes.
      if (postponed(reason)) return
      timers.stuck = setTimeout(() => {
        if (status.status !== 'installing') return
        log.warn('install_did_not_quit', { to })
        // It must not try again every night.
        if (plan?.installAt != null) setPlan(cancelledPlan(plan.version, now()), 'did_not_quit')
        push({ status: 'downloaded' })
      }, INSTALL_STUCK_MS).unref()
      await deps.restart()
    } catch (error) {
      stopTimer('stuck')
      if (reason !== 'scheduled') status.interactive = true
      // The next check finds it downloaded still, or downloads it again.
      fail(error, 'install_failed')
    }
  }

  /** The person's restart: at once, or as soon as nothing blocks it. */
  function installUpdate(): void {
    if (!packaged) return
    const { unfinishedVersion, version } = status
    log.info('install_requested', { to: version ?? unfinishedVersion, status: status.status, on_call: isOnCall() })
    if (status.status === 'installing') return
    if (status.status === 'downloaded' && blockers().length === 0) return installNow('user')
    restartRequested = true
    status.restartQueued = true
    if (status.status === 'downloaded') {
      watchCalls()
      installWhenQuiet()
      return push()
    }
    push()
    void checkForUpdates({ user: true })
  }

  function chooseUpdate(choice: UpdateChoice): void {
    if (!packaged) return
    const { version } = status
    log.info('choice', { to: version, choice, status: status.status })
    if (choice === 'now') return installUpdate()
    if (status.status !== 'downloaded' || !version) return
    setPlan(planForChoice(version, choice, installsAlone(), now()), 'chosen')
    push()
  }

  return {
    init,
    startPeriodicChecks,
    checkNowIfIdle,
    checkForUpdates,
    installUpdate,
    chooseUpdate,
    cancelSchedule: () => {
      if (!plan) return
      setPlan(cancelledPlan(plan.version, now()), 'cancelled')
      push()
    },
    setAutoOvernight: (on: boolean) => {
      if (status.autoOvernight === on) return
      status.autoOvernight = on
      const changed = plan && status.status === 'downloaded' ? planAfterAutoChange(plan, installsAlone(), now()) : plan
      if (changed !== plan) setPlan(changed, 'setting')
      push()
    },
    getStatus,
    isOnCall,
    revealBanner: () => push({ bannerReveal: status.bannerReveal + 1 }),
    onChange: (listener: (status: UpdateStatus) => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    /** Runs right before Kivo closes for an install. */
    onBeforeInstall: (hook: () => unknown) => {
      beforeInstall.add(hook)
      return () => void beforeInstall.delete(hook)
    },
    /** At quit, a downloaded update becomes the version that starts next. */
    installAtQuit: async () => {
      if (status.status !== 'downloaded' || status.needsAdmin || status.version === failedVersion) return
      await client?.install()
      await noteInstall()
    },
  }
}
