import { rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

import { updateRequired } from '#main/core/api/updateRequired.ts'
import { attempt } from '#main/core/async/attempt.ts'
import { showMainWindow } from '#main/core/desktop/mainWindow.ts'
import { relaunchStatePath, routeFromUrl, saveRelaunchState } from '#main/core/desktop/relaunchState.ts'
import { jsonFile } from '#main/core/jsonFile.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { isOnCall } from '#main/core/lateBound.ts'
import { push } from '#main/core/push.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { computerPrefs } from '#main/core/settings/computerPrefs.ts'
import { INSTALL_UPDATE, installationOf } from '#shell/os/installation.ts'
import { runAsAdministrator } from '#shell/os/runAsAdministrator.ts'
import { createUpdateClient, removeOldVersions } from '#shell/os/updateClient.ts'

import { releaseOptions } from './releaseOptions.ts'
import { updateGuard } from './updateGuard.ts'
import { createUpdateNotices } from './updateNoticesCore.ts'
import { updaterLog } from './updaterLog.ts'
import { createUpdates } from './updatesCore.ts'

const ownRelease = () => {
  const { platform, updatePlatform = platform, ...build } = runtime()
  return releaseOptions({ ...build, platform: updatePlatform })
}

/** Where this copy gets its updates from, as the support report names it. */
export const updateChannel = (): string =>
  runtime().packaged ? (ownRelease()?.channel ?? 'none (platform)') : 'none (not packaged)'

/** Asked once a run: each answer writes a file beside the program. */
function createProbe(folder: string): () => Promise<boolean> {
  const probe = join(folder, `.kivo-update-probe-${process.pid}`)
  const needsAdmin = async () => {
    const writable = await attempt(async () => {
      await writeFile(probe, '')
      await rm(probe)
    })
    if (!writable) updaterLog.warn('install_needs_admin', { dir_writable: false })
    return !writable
  }
  let answer: Promise<boolean> | null = null
  return () => (answer ??= needsAdmin())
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
  const { packaged, platform, updatePlatform = platform, version, resources, shell, userData, now } = runtime()
  const installation = installationOf(resources)
  const release = ownRelease()
  const needsAdmin = createProbe(installation)
  const administrator = {
    isNeeded: needsAdmin,
    folder: join(userData, 'updates'),
    install: (feed: string) => runAsAdministrator(updatePlatform, process.execPath, installation, INSTALL_UPDATE, feed),
  }
  const updates = createUpdates({
    packaged,
    platform,
    version,
    feed: release && {
      address: `${kivoConfig.updatesUrl.replace(/\/+$/, '')}/${release.channel}`,
      channel: release.channel,
    },
    client: release && createUpdateClient({ ...release, administrator }),
    guard: updateGuard,
    isOnCall: isOnCall.run,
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
  if (!packaged || !release) return updates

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
