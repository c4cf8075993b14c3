import { type BuildSettings, buildSettingsIn, resolveKivoConfig } from '#shared/account/kivoConfig.ts'

/**
 * Fixed at build time; the pages are given the same, as `globalThis.kivoBuildSettings`. Only the entry points of the
 * end-to-end tests read them at launch, so that one bundle can play every build.
 */
export const buildSettings: BuildSettings = buildSettingsIn({
  ...import.meta.env,
  ...(import.meta.env.TEST_ENTRY ? process.env : {}),
})

export const kivoConfig = Object.freeze(resolveKivoConfig(buildSettings))

export const isProductionEnvironment = kivoConfig.environment === 'production'

/** The only host whose sign-in pages are opened; nothing when the portal's address can't be read. */
export const authPortalHost = URL.canParse(kivoConfig.authPortalUrl) ? new URL(kivoConfig.authPortalUrl).host : null

export const PASSWORD_CHECK_UNAVAILABLE = 'PASSWORD_CHECK_UNAVAILABLE'

export function passwordCheckApiKey(environment: NodeJS.ProcessEnv, buildKey: string): string {
  return environment.KIVO_FIREBASE_API_KEY?.trim() || environment.GCIP_API_KEY?.trim() || buildKey.trim()
}
