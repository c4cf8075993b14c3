import { execFile } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { updateRequired } from '#main/core/api/updateRequired.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { showMainWindow } from '#main/core/desktop/mainWindow.ts'
import { relaunchStatePath, routeFromUrl, saveRelaunchState } from '#main/core/desktop/relaunchState.ts'
import { jsonFile } from '#main/core/jsonFile.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { activeCallStatus } from '#main/core/lateBound.ts'
import { push } from '#main/core/push.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { computerPrefs } from '#main/core/settings/computerPrefs.ts'
import { MINUTE_MS } from '#shared/day.ts'
import { CHECK_START, installationOf, releaseChannel } from '#shell/os/installation.ts'
import { createUpdateClient, removeOldVersions } from '#shell/os/updateClient.ts'

import { isNewerVersion } from './installPlan.ts'
import { updateGuard } from './updateGuard.ts'
import { createUpdateNotices } from './updateNoticesCore.ts'
import { updaterLog } from './updaterLog.ts'
import { createUpdates } from './updatesCore.ts'

const CHECK_MS = 2 * MINUTE_MS

/** Null on platforms without releases. */
function feedOf(platform: string, arch: string): { address: string; channel: string } | null {
  const channel = releaseChannel(platform, arch, kivoConfig.appId)
  return channel ? { address: `${kivoConfig.updatesUrl.replace(/\/+$/, '')}/${channel}`, channel } : null
}

const ownFeed = () => {
  const { platform, arch, updatePlatform = platform } = runtime()
  return kivoConfig.updateKey ? feedOf(updatePlatform, arch) : null
}

/** Where this copy gets its updates from, as the support report names it. */
export const updateChannel = (): string =>
  runtime().packaged ? (ownFeed()?.channel ?? 'none (platform)') : 'none (not packaged)'

/** Starts the version once, with an empty folder for its home, so that it can't reach or change the practice's data. */
async function checkVersion(folder: string): Promise<void> {
  const home = await mkdtemp(join(runtime().temp, 'check-'))
  const env = { ...process.env, HOME: home, APPDATA: home, XDG_CONFIG_HOME: home }
  try {
    await promisify(execFile)(process.execPath, [folder, CHECK_START], { env, timeout: CHECK_MS, windowsHide: true })
  } finally {
    await rm(home, { recursive: true, force: true })
  }
}

/** Only Windows installs programs where their users can't write. */
async function needsAdmin(): Promise<boolean> {
  const { platform, resources } = runtime()
  if (platform !== 'win32') return false
  const probe = join(installationOf(resources), `.kivo-update-probe-${process.pid}`)
  return !(await attempt(async () => {
    await writeFile(probe, '')
    await rm(probe)
  }))
}

/** The next start finds its window, and the page in it, where they were. */
async function saveWindow(): Promise<void> {
  const { shell, userData, now } = runtime()
  const window = shell.windowOf('main')
  if (!window) return
  const [bounds, state] = await Promise.all([window.bounds(), window.state()])
  saveRelaunchState(relaunchStatePath(userData), {
    bounds,
    maximized: state === 'maximized',
    fullScreen: state === 'fullscreen',
    visible: window.visible,
    route: routeFromUrl(window.url),
    savedAt: now(),
  })
}

export type UpdatesService = ReturnType<typeof startUpdates>
let service: UpdatesService | null = null

/** The one instance, made at the start. */
export function updatesService(): UpdatesService {
  if (!service) throw new Error('UPDATES_NOT_STARTED')
  return service
}

export function startUpdates(restart: () => Promise<void>) {
  const { packaged, platform, version, resources, shell, now } = runtime()
  const installation = installationOf(resources)
  const feed = ownFeed()
  const updates = createUpdates({
    packaged,
    version,
    feed,
    client:
      feed &&
      createUpdateClient({
        installation,
        channel: feed.channel,
        version,
        publicKey: kivoConfig.updateKey,
        isNewer: isNewerVersion,
        checkVersion,
      }),
    guard: updateGuard,
    callStatus: activeCallStatus.run,
    idleSeconds: shell.idleSeconds,
    needsAdmin,
    pendingFile: jsonFile('update-pending.json'),
    planFile: jsonFile('update-plan.json'),
    onWake: (listener) => void shell.on('resume', listener),
    restart,
    push: (status) => push.toAll('UPDATER_STATUS', status),
    log: updaterLog,
    now,
  })
  service = updates
  updates.init()
  updates.startPeriodicChecks()
  updates.onBeforeInstall(saveWindow)
  onQuit(updates.installAtQuit)
  updates.setAutoOvernight(computerPrefs.get().updates.auto_overnight)
  computerPrefs.onChange((prefs) => updates.setAutoOvernight(prefs.updates.auto_overnight))
  updateRequired.onChange(updates.checkNowIfIdle)
  if (!packaged || !feed) return updates

  void attempt(() => removeOldVersions(installation, resources, now()))
  createUpdateNotices({
    updates,
    isFocused: () => shell.windows().some(({ destroyed, visible, focused }) => !destroyed && visible && focused),
    showWindow: showMainWindow,
    prefs: computerPrefs.get,
    isSupported: shell.noticesSupported,
    notify: shell.notify,
    hasButtons: platform === 'darwin',
    record: jsonFile('update-notice.json'),
    info: updaterLog.info,
    now,
  }).start()
  return updates
}
