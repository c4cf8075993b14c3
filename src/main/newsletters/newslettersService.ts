/*
 * Connects the newsletter and design-import cores to the signed-in request, the logger, the file
 * system and the desktop shell, all passed in as arguments.
 */
import { readFile, stat } from 'node:fs/promises'

import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { practiceTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createDesignImportsService } from './designImportsCore.ts'
import { createNewslettersService } from './newslettersCore.ts'

const ownZone = () => new Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'

export const newslettersService = createNewslettersService({
  request: signedInRequest,
  practiceScope: kivoConfig.practiceScope,
  // The practice's own zone wins. This computer's zone stands in when there is none, and UTC when
  // the computer names none either.
  timeZone: async () => (await practiceTimeZone()) ?? ownZone(),
  warn: logger.warn,
})

export const designImportsService = createDesignImportsService({
  request: signedInRequest,
  choose: async () => {
    const filters = [{ name: 'HTML', extensions: ['html', 'htm'] }]
    const [path] = await runtime().shell.chooseFiles({ title: 'Choose the design', filters })
    // An empty choice leaves path undefined, which becomes null.
    return path ?? null
  },
  size: async (path) => {
    const file = await stat(path)
    // NaN compares as false with every number, so a folder passes a check like size > max but
    // fails one like size <= max.
    return file.isFile() ? file.size : NaN
  },
  readText: (path) => readFile(path, 'utf8'),
  warn: logger.warn,
})
