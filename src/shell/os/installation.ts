import { basename, dirname } from 'node:path'

/** Beside the versions, only what chooses among them stays in the installation's own folder. */
export const VERSIONS = 'versions'

/** A new version is started with this argument once, before it may replace the one that runs. */
export const CHECK_START = '--check-start'

/** Followed by the address of a release, which that process installs with an administrator's rights. */
export const INSTALL_UPDATE = '--install-update'

/** The installation's folder, for a program that runs from it or from one of the versions in it. */
export function installationOf(resources: string): string {
  const parent = dirname(resources)
  return basename(parent) === VERSIONS ? dirname(parent) : resources
}

/**
 * The feed that copies of this build read; null on platforms without releases. The line-only build has feeds of its own, or
 * its releases would replace the practices' copies.
 */
export function releaseChannel(platform: string, arch: string, appId: string): string | null {
  const system =
    platform === 'darwin' ? 'mac' : platform === 'win32' && ['x64', 'arm64'].includes(arch) ? `win-${arch}` : null
  return system && appId !== 'kivo' ? `${system}-${appId}` : system
}
