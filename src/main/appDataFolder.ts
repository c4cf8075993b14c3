/*
 * Picks the per-user data folder for each platform, and has Node keep its compiled code inside it.
 */
import module from 'node:module'
import { homedir } from 'node:os'
import { join } from 'node:path'

import { kivoConfig } from './core/kivoConfig.ts'

const { platform, env } = process

export function appDataFolder(): string {
  // A packaged build ignores KIVO_DATA. Elsewhere a non-empty value is used as it stands, without
  // the app name added.
  if (import.meta.env.BUILD_KIVO_PACKAGED !== '1' && env.KIVO_DATA) return env.KIVO_DATA
  if (platform === 'darwin') return join(homedir(), 'Library/Application Support', kivoConfig.appName)
  if (platform === 'win32') return join(env.APPDATA ?? homedir(), kivoConfig.appName)
  return join(env.XDG_CONFIG_HOME ?? join(homedir(), '.config'), kivoConfig.appName)
}

/** From version 22 on, Node can keep what it compiles of the program for the next start. */
export function keepCompiledCode(): void {
  const { enableCompileCache }: typeof module & { enableCompileCache?: (folder: string) => unknown } = module
  // Where Node lacks the function, the optional call does nothing.
  enableCompileCache?.(join(appDataFolder(), 'compiled'))
}
