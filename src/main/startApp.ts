/*
 * Brings the main process up in a fixed order: runtime, IPC guards, shell events, instance claim,
 * keychain check, handlers, leftover work, window, tray. The closures inside startApp share a few
 * variables, such as quitting and pendingLink, which shell events may change while the start is
 * still waiting. Reads by the page are held back by a promise that resolves once the service has
 * been asked about a revoked device. The result tells the caller whether this process runs on,
 * gave way to another instance or stopped for want of a keychain.
 */
import { watchCallPage } from './calls/manager/callListeners.ts'
import { clientIdentity } from './core/api/clientHeaders.ts'
import { initOfflineLimit } from './core/api/offlineLimit.ts'
import { updateRequired } from './core/api/updateRequired.ts'
import { attempt } from './core/async/attempt.ts'
import { checkpointDatabase } from './core/database/db.ts'
import { seedDevelopmentData } from './core/demo/demoDataService.ts'
import { DEEP_LINK_SCHEMES, extractDeepLinkPath, findDeepLink } from './core/desktop/deepLinks.ts'
import { createMainWindow, navigateSoon, showMainWindow } from './core/desktop/mainWindow.ts'
import { removeOpenedFiles } from './core/desktop/openPrivately.ts'
import { removeKivoBusLeftovers } from './core/desktop/removeKivoBusLeftovers.ts'
import { createTray } from './core/desktop/tray.ts'
import { isProductionEnvironment } from './core/kivoConfig.ts'
import { rendererMayRead } from './core/lateBound.ts'
import { warnOf } from './core/logEvent.ts'
import { logger } from './core/logger.ts'
import { push } from './core/push.ts'
import { runQuitSteps } from './core/quitting.ts'
import { installRuntime, type Runtime } from './core/runtime.ts'
import { keychain } from './core/secrets/keychain.ts'
import { pageStorage } from './core/secrets/pageStorage.ts'
import { computerPrefs } from './core/settings/computerPrefs.ts'
import { closeRegistration } from './core/wiring.ts'
import { handlerTables } from './features.ts'
import { createIpcRegistry } from './ipc/ipcRegistry.ts'
import { registerIpcHandlers } from './ipc/registerIpcHandlers.ts'
import { guardIpcHandle } from './ipc/senderGuard.ts'
import { linkRequestWatcher } from './keys/links/linkRequestWatcherService.ts'
import { signalClient } from './lines/signal/signalClient.ts'
import { authService } from './signIn/authService.ts'
import { idleLockService } from './signIn/lockService.ts'
import { wipeService } from './signIn/wipeService.ts'
import { recoverLostDatabase, watchComputerHealth } from './system/computerHealth.ts'
import { trayUpdateItem } from './updates/installPlan.ts'
import { updateGuard } from './updates/updateGuard.ts'
import { startUpdates } from './updates/updatesService.ts'

const TEST_MODE_REFUSED =
  '[Kivo] KIVO_E2E_MODE=1 is not allowed in production builds. Remove this environment variable before packaging.'
const NO_KEYCHAIN_TITLE = 'Kivo can’t start'
const NO_KEYCHAIN_TEXT =
  'Kivo couldn’t open this computer’s keychain, so it can’t keep your practice’s data locked. Quit and reinstall Kivo, or contact Kivo support.'

/**
 * Makes the failure handler that attempt takes: the event name is fixed here, and the error comes
 * when the step fails.
 */
const logAs = (event: string) => warnOf(logger.warn, event)

/**
 * Replaces the methods of the global console object, so the output of libraries goes quiet too,
 * for the rest of the process.
 */
function silenceConsole(): void {
  for (const level of ['log', 'info', 'warn', 'error', 'debug'] as const) console[level] = () => {}
}

/**
 * Starts the main process. The order matters: handlers exist before the page that calls them, and a switch or a wipe
 * that the last run left is finished before anyone can look.
 */
export async function startApp(given: Runtime): Promise<'running' | 'handed-over' | 'stopped'> {
  // Must come first: other modules call runtime() for folders, shell and clock as soon as their
  // functions run.
  installRuntime(given)
  closeRegistration()
  const { shell, packaged, platform, version, args } = given
  let quitting = false
  // Holds a link that arrives before the main window exists. A later one replaces it, and the end
  // of the start reads it once.
  let pendingLink: string | null = null
  // Starts empty, so that the first drawTray finds a different label and builds the tray.
  let trayLabel = ''
  let nowChecked = () => {}
  // A promise runs its executor at once, so nowChecked is the real resolver before the next line
  // runs.
  const isChecked = new Promise<void>((resolve) => (nowChecked = resolve))

  const registry = createIpcRegistry(shell)
  // Both guards get the registry while it is still empty; registerIpcHandlers fills it further
  // down.
  guardIpcHandle(registry, logger.warn)
  updateGuard.install(registry)
  if (packaged) {
    silenceConsole()
    // The throw rejects startApp before an instance is claimed or a window opened.
    if (process.env['KIVO_E2E_MODE'] === '1') throw new Error(TEST_MODE_REFUSED)
  }

  // A URL that yields no path is dropped. With a window the path is shown at once; without one the
  // whole URL is kept, and its path is taken from it again later.
  function openDeepLink(url: string): void {
    const path = extractDeepLinkPath(url)
    if (path && shell.windowOf('main')) showMainWindow(path)
    else if (path) pendingLink = url
  }
  shell.on('open-url', openDeepLink)
  shell.on('second-launch', (launch) => {
    if (!shell.windowOf('main')) return
    // The window comes forward even when the launch carries no link. With one, openDeepLink shows
    // it again at that path.
    showMainWindow()
    const link = findDeepLink(launch)
    if (link) openDeepLink(link)
  })
  shell.on('activate', () => showMainWindow())
  shell.on('resume', signalClient.reconnectNow)
  shell.on('before-quit', (waitFor) => {
    // Set before the quit steps begin, so the callback given to createMainWindow answers true
    // while the app is closing.
    quitting = true
    waitFor(runQuitSteps(logger.warn))
    checkpointDatabase()
  })
  // The listeners above are in place before this wait, so a link that arrives during it is kept. A
  // start that hands over ends here, before it touches the keychain or any leftover wipe.
  if ((await shell.claimInstance()) === 'handed-over') return 'handed-over'
  if (packaged && isProductionEnvironment) {
    void attempt(() => shell.registerSchemes(DEEP_LINK_SCHEMES), logAs('schemes_not_registered'))
    // The entry names a folder and a Node, and either may have moved since. One that is off stays off.
    void attempt(
      async () => (await shell.openAtLogin()) && (await shell.openAtLogin(true)),
      logAs('open_at_login_not_renewed'),
    )
  }

  // The browser starts during the start-up checks; nothing shows before they are done.
  const browser = shell.start()
  // Marks a failed browser start as handled, because Node ends the process on an unhandled
  // rejection. The awaits of browser further down still receive the error.
  browser.catch(() => {})
  watchComputerHealth()
  clientIdentity.set(version, platform)
  const keychainState = await keychain.keychainStartupDecision(packaged)
  // Any state but 'ok' is logged, yet only 'stop' ends the start; with another state the app goes
  // on.
  if (keychainState !== 'ok') logger.error('keychain_unavailable_at_start', { packaged })
  if (keychainState === 'stop') {
    await browser
    await shell.showError(NO_KEYCHAIN_TITLE, NO_KEYCHAIN_TEXT)
    await shell.quit()
    given.exit(1)
    return 'stopped'
  }

  registerIpcHandlers(
    registry,
    {
      // The answer stays pending until the revocation check has settled, and only then is
      // rendererMayRead asked. A read that comes early waits instead of being refused.
      mayRead: () => isChecked.then(rendererMayRead.run),
      idleLocked: () => Promise.resolve(idleLockService.isLocked()),
    },
    logger,
    handlerTables,
  )
  // Applies the stored limit now, as the listener on the next line hears only of later changes.
  idleLockService.setTimeoutMinutes(computerPrefs.get().lock_minutes)
  computerPrefs.onChange((prefs) => idleLockService.setTimeoutMinutes(prefs.lock_minutes))
  updateRequired.onChange((state) => {
    logger.warn('update_required', { min_version: state.minVersion, version })
    push.toAll('UPDATE_REQUIRED_CHANGED', state)
  })

  const updates = startUpdates(() => quitApp({ restart: true }))

  // A failing step is logged and skipped: a start with less is better than none.
  await attempt(authService.resumePendingSwitch, logAs('practice_switch_resume_failed'))
  // Comes before recoverLostDatabase, which can restore the device identity from the keychain:
  // keys that an unfinished wipe still has to delete should be gone by then.
  await attempt(wipeService.atStartup, logAs('wipe_startup_failed'))
  await attempt(recoverLostDatabase, logAs('database_recovery_failed'))
  await attempt(removeOpenedFiles, logAs('opened_files_not_removed'))
  await attempt(() => initOfflineLimit(), logAs('offline_limit_init_failed'))
  await attempt(pageStorage.load, logAs('page_storage_not_read'))
  if (!packaged) await attempt(seedDevelopmentData, logAs('demo_data_failed'))
  // A browser that failed to start makes startApp reject here, unlike the steps above, whose
  // failures are only logged.
  await browser
  // Passes a function because the value changes later; a plain boolean would stay false for the
  // life of the window.
  watchCallPage(await createMainWindow(() => quitting))
  // The service may take seconds to answer. Until then the screens can show their lock, but learn of no client.
  void attempt(wipeService.checkRevoked, logAs('wipe_startup_failed')).then(nowChecked)
  drawTray()
  updates.onChange(drawTray)
  void updates.checkForUpdates()

  // A link that arrived during the start wins over one in the launch arguments.
  const link = pendingLink ?? findDeepLink(args)
  const path = link && extractDeepLinkPath(link)
  if (path) navigateSoon(path)
  linkRequestWatcher.start()
  void removeKivoBusLeftovers()
  logger.info('app_ready', { isDev: !packaged })
  return 'running'

  /** The menu is drawn anew only when its update item changes. */
  function drawTray(): void {
    // Only the label is compared, so two update states that need a different click must also
    // differ in their label. The click handler keeps the action of the status it was drawn for.
    const { label, action } = trayUpdateItem(updates.getStatus())
    if (label === trayLabel) return
    trayLabel = label
    const click = () => {
      showMainWindow()
      if (action === 'restart') updates.installUpdate()
      else void updates.checkForUpdates({ user: true })
    }
    createTray(() => void quitApp(), { label, enabled: action !== 'none', click })
  }

  async function quitApp({ restart = false } = {}): Promise<void> {
    // The order counts: the shell closes first, the relaunch is requested next, and the exit comes
    // last because nothing after it would run.
    await shell.quit()
    if (restart) given.relaunch()
    given.exit(0)
  }
}
