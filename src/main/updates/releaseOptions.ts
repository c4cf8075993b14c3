import { execFile } from 'node:child_process'
import { mkdtemp, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { promisify } from 'node:util'

import { kivoConfig } from '#main/core/kivoConfig.ts'
import { MINUTE_MS } from '#shared/time/day.ts'
import { CHECK_START, installationOf, releaseChannel } from '#shell/os/installation.ts'
import { installRelease, removeOldVersions, type UpdateClientOptions } from '#shell/os/updateClient.ts'

import { isNewerVersion } from './installPlan.ts'

const CHECK_MS = 2 * MINUTE_MS

interface Build {
  platform: NodeJS.Platform
  arch: string
  version: string
  /** The folder of the version that runs. */
  resources: string
  temp: string
}

/** What this build takes its updates with; null on platforms without releases. */
export function releaseOptions({ platform, arch, version, resources, temp }: Build): UpdateClientOptions | null {
  const channel = kivoConfig.updateKey && releaseChannel(platform, arch, kivoConfig.appId)
  if (!channel) return null

  /** Starts the version once, with an empty folder for its home, so that it can't reach or change the practice's data. */
  async function checkVersion(folder: string): Promise<void> {
    const home = await mkdtemp(join(temp, 'check-'))
    const env = { ...process.env, HOME: home, APPDATA: home, XDG_CONFIG_HOME: home }
    try {
      await promisify(execFile)(process.execPath, [folder, CHECK_START], { env, timeout: CHECK_MS, windowsHide: true })
    } finally {
      await rm(home, { recursive: true, force: true })
    }
  }
  return {
    installation: installationOf(resources),
    channel,
    version,
    publicKey: kivoConfig.updateKey,
    isNewer: isNewerVersion,
    checkVersion,
  }
}

/** Runs with an administrator's rights, for a Kivo that may not write its own folder. */
export async function installAsAdministrator(build: Build, feed: string): Promise<void> {
  const options = releaseOptions(build)
  if (!options) throw new Error('This copy takes no updates')
  await installRelease(options, feed)
  // Nobody else may.
  await removeOldVersions(options.installation, build.resources, Date.now())
}
