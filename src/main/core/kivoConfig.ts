import { type BuildSettings, buildSettingsIn, resolveKivoConfig } from '#shared/kivoConfig.ts'

/** The settings this process runs with; its pages are given the same, as `globalThis.kivoBuildSettings`. */
export const buildSettings: BuildSettings = buildSettingsIn({ ...import.meta.env, ...process.env })

export const kivoConfig = Object.freeze(resolveKivoConfig(buildSettings))

export const isProductionEnvironment = kivoConfig.environment === 'production'

/** The only host whose sign-in pages are opened; nothing when the portal's address can't be read. */
export const authPortalHost = URL.canParse(kivoConfig.authPortalUrl) ? new URL(kivoConfig.authPortalUrl).host : null

export const PASSWORD_CHECK_UNAVAILABLE = 'PASSWORD_CHECK_UNAVAILABLE'

export function passwordCheckApiKey(environment: NodeJS.ProcessEnv, buildKey: string): string {
  return environment.KIVO_FIREBASE_API_KEY?.trim() || environment.GCIP_API_KEY?.trim() || buildKey.trim()
}
