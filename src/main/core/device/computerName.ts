/*
 * Finds a readable name and the system of this computer for the service. The name that the system
 * itself gives comes first, and the host name stands in when that is missing or nothing remains of
 * it after cleaning.
 */
import { execFile } from 'node:child_process'
import { hostname } from 'node:os'
import { promisify } from 'node:util'

const LONGEST_NAME = 100

/** How the computer describes itself to the service; unknown fields are left out. */
export interface DeviceIdentity {
  device_name?: string
  os?: 'macos' | 'windows' | 'linux'
}

function deviceOs(platform: NodeJS.Platform): DeviceIdentity['os'] {
  const names: Partial<Record<NodeJS.Platform, DeviceIdentity['os']>> = {
    darwin: 'macos',
    win32: 'windows',
    linux: 'linux',
  }
  return names[platform]
}

/**
 * Only a host name is cut at its first dot, and only on a Mac do its hyphens become spaces:
 * `My-Mac.local` gives `My Mac`. A given name keeps both.
 */
export function cleanComputerName(raw: string, platform: NodeJS.Platform, fromHostname = false): string | undefined {
  // oxlint-disable-next-line no-control-regex -- Control characters are what is taken out.
  let name = raw.replace(/[\u0000-\u001f\u007f]/g, ' ').trim()
  if (fromHostname) {
    name = name.split('.')[0] ?? ''
    if (platform === 'darwin') name = name.replaceAll('-', ' ')
  }
  // Trimmed again after the cut, which can fall right behind a space.
  name = name.replace(/\s+/g, ' ').trim().slice(0, LONGEST_NAME).trim()
  return name === '' || name.toLowerCase() === 'localhost' ? undefined : name
}

async function computerName(platform: NodeJS.Platform): Promise<string | undefined> {
  const given = platform === 'darwin' ? await macName() : platform === 'win32' ? process.env.COMPUTERNAME : undefined
  return cleanComputerName(given ?? '', platform) ?? cleanComputerName(hostname(), platform, true)
}

/**
 * Without the time limit of two seconds, a hanging `scutil` would hold up the whole description.
 * Any failure leads on to the host name.
 */
async function macName(): Promise<string | undefined> {
  try {
    const options = { encoding: 'utf8', timeout: 2000 } as const
    return (await promisify(execFile)('/usr/sbin/scutil', ['--get', 'ComputerName'], options)).stdout
  } catch {
    return undefined
  }
}

/** Never rejects: a name that can't be found out is left out. */
export async function describeComputer(platform: NodeJS.Platform): Promise<DeviceIdentity> {
  const name = await computerName(platform).catch(() => undefined)
  const os = deviceOs(platform)
  return { ...(name ? { device_name: name } : {}), ...(os ? { os } : {}) }
}
