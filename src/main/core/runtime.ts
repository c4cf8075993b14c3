import type { DesktopShell, StringEncryption } from '#shell/api.ts'

/**
 * The platform, clock and build of this process. Nothing else in the main process reads them directly, so tests can
 * replace them.
 */
export interface Runtime {
  packaged: boolean
  platform: NodeJS.Platform
  arch: string
  /** Whose releases to take, where a test plays another platform. */
  updatePlatform?: NodeJS.Platform | undefined
  version: string
  args: string[]
  userData: string
  temp: string
  resources: string
  shell: DesktopShell
  stringEncryption: StringEncryption
  now: () => number
  exit: (code: number) => void
  /** Starts the application anew; this process then ends. */
  relaunch: () => void
}

let current: Runtime | null = null

/** Called once, by whoever starts the process, before any service works. */
export function installRuntime(runtime: Runtime): void {
  current = runtime
}

export function runtime(): Runtime {
  if (!current) throw new Error('RUNTIME_NOT_INSTALLED')
  return current
}
