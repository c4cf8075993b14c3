import type { KivoConfig } from '#shared/account/kivoConfig.ts'

import { mainCspHeaders } from './contentSecurityPolicy.ts'
import { SCREENS_PERMISSIONS } from './pagePermissions.ts'

/** Sent with every file of the screens: by the main process, or in development by the development server. */
export function screenHeaders(config: KivoConfig, { dev }: { dev: boolean }): Record<string, string> {
  const policies = Object.entries(mainCspHeaders(config, { dev, mode: config.cspMode }))
  return {
    ...Object.fromEntries(policies.map(([name, [policy]]) => [name, policy])),
    'Permissions-Policy': SCREENS_PERMISSIONS,
  }
}
