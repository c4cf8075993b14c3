import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'

import type { DesktopShell } from '#shell/api.ts'
import { createDesktopShell, type ShellOptions } from '#shell/desktopShell.ts'
import { CHECK_START, INSTALL_UPDATE, installationOf } from '#shell/os/installation.ts'

import { appDataFolder } from './appDataFolder.ts'
import { APP_HOST, DEVELOPMENT_SERVER } from './core/desktop/appPage.ts'
import { privateTempFolder } from './core/desktop/privateTempFolder.ts'
import { formatTerminalLog } from './core/desktop/terminalLog.ts'
import { endWithoutBrowser, endWithoutStart } from './core/desktop/withoutBrowser.ts'
import { kivoConfig } from './core/kivoConfig.ts'
import { shortError } from './core/logEvent.ts'
import { logger } from './core/logger.ts'
import { keepHeapSmall } from './keepHeapSmall.ts'

const { platform, arch, env, argv, execPath } = process
const hostOf = (address: string) => new URL(address).hostname

/** Fixed at build time, so nothing at launch can change it. */
const packaged = import.meta.env.BUILD_KIVO_PACKAGED === '1'
const version = import.meta.env.BUILD_KIVO_VERSION ?? '0.0.0'

/** The logger redacts it like any other string. */
const stackOf = (reason: unknown) => (reason instanceof Error ? { stack: reason.stack?.split('\n').slice(1) } : {})

/** Starts the application. End-to-end tests pass a fake desktop and attach to its browser. */
export async function runApp({
  program,
  updatePlatform,
  ...around
}: Pick<ShellOptions, 'desk' | 'browserFlags' | 'standIns'> & {
  /** The file that Node was started with. */
  program: string
  updatePlatform?: NodeJS.Platform | undefined
}): Promise<{ shell: DesktopShell; userData: string }> {
  keepHeapSmall()
  const resources = join(dirname(program), '..')
  const installation = installationOf(resources)
  // An update replaces the program, but not the folder that it is started with.
  const command = [execPath, existsSync(join(installation, 'package.json')) ? installation : program]
  const userData = appDataFolder()
  const args = argv.slice(2)
  if (args.includes(CHECK_START)) {
    const { checkStart } = await import('./checkStart.ts')
    await checkStart()
    process.exit(0)
  }
  if (args.includes(INSTALL_UPDATE)) {
    const { installAsAdministrator } = await import('./updates/releaseOptions.ts')
    const build = { platform: updatePlatform ?? platform, arch, version, resources, temp: tmpdir() }
    await installAsAdministrator(build, args[args.indexOf(INSTALL_UPDATE) + 1] ?? '').catch(() => process.exit(1))
    process.exit(0)
  }

  // Without a listener, this signal opens Node's debugger, and with it the keys, to every program on the computer.
  if (packaged) process.on('SIGUSR1', () => {})
  else formatTerminalLog(args.includes('--verbose'))

  // Otherwise one unhandled error anywhere would end the process, and with it a practice's calls and texts.
  for (const failure of ['unhandledRejection', 'uncaughtException'] as const)
    process.on(failure, (reason: unknown) =>
      logger.error('failure_nobody_caught', { error: shortError(reason), ...(packaged ? {} : stackOf(reason)) }),
    )

  const shell = await createDesktopShell({
    app: { name: kivoConfig.appName, id: 'kivo', icon: join(resources, 'icon.png'), command },
    platform,
    userData,
    args,
    origin: `https://${APP_HOST}`,
    reachableHosts: [
      ...[kivoConfig.storageUrl, kivoConfig.picturesUrl, kivoConfig.rtcSocketUrl].map(hostOf),
      // The telephony provider's STUN and TURN servers, without which a call behind a router has no audio.
      '*.telnyx.com',
      ...(packaged ? [] : [hostOf(DEVELOPMENT_SERVER)]),
    ],
    // The stand-in has no certificate, so the pages can't ask it for the pictures of e-mails themselves.
    standIns: packaged ? undefined : { [hostOf(kivoConfig.picturesUrl)]: env.KIVO_API_URL },
    development: !packaged,
    log: logger.info,
    ...around,
  })

  const claimed = await shell.claimInstance().catch((error: unknown) => endWithoutStart(shell, error))
  if (claimed === 'handed-over') process.exit(0)
  const browser = shell.start().catch((error: unknown) => endWithoutBrowser(shell, error))
  // The browser starts while the rest of the application loads.
  const [{ startApp }, { stringEncryption }] = await Promise.all([
    import('./startApp.ts'),
    import('./core/secrets/stringEncryption.ts'),
  ])
  await startApp({
    packaged,
    platform,
    arch,
    version,
    args,
    userData,
    // Checked at every use: the system may clean the folder away while Kivo runs.
    get temp() {
      return privateTempFolder(tmpdir(), userData)
    },
    resources,
    shell,
    stringEncryption,
    now: Date.now,
    exit: (code) => process.exit(code),
    relaunch: () => spawn(execPath, command.slice(1), { detached: true, stdio: 'ignore' }).unref(),
    updatePlatform,
  }).catch(async (error: unknown) => {
    await browser
    return endWithoutStart(shell, error)
  })

  for (const signal of ['SIGINT', 'SIGTERM'] as const)
    process.on(signal, () => void shell.quit().then(() => process.exit(0)))
  return { shell, userData }
}
