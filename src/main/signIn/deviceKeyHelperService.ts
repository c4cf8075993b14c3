/*
 * Binds the device key helper to the program that ships in the app's resources, on macOS only.
 */
import { join } from 'node:path'

import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'

import { createDeviceKeyHelper } from './deviceKeyHelper.ts'

export const deviceKeyHelper = createDeviceKeyHelper({
  path: () => {
    const { platform, packaged, resources } = runtime()
    // With null, create and sign answer NOT_SUPPORTED.
    if (platform !== 'darwin') return null
    return packaged ? join(resources, 'kivo-device-key') : join(resources, 'build', 'native', 'kivo-device-key')
  },
  info: logger.warn,
})
