import { type BuildSettings, resolveKivoConfig } from '#shared/account/kivoConfig.ts'

declare global {
  /** Set by the main process before the page's scripts run. */
  var kivoBuildSettings: BuildSettings | undefined
}

export const kivoConfig = Object.freeze(resolveKivoConfig({ ...import.meta.env, ...globalThis.kivoBuildSettings }))
