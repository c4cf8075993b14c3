/*
 * Creates the shared template service from the standard templates, the configured address, an HTTP
 * reader with a size limit, the logger and the runtime's clock.
 */
import { httpRequest } from '#main/core/api/httpRequest.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'

import { STANDARD_TEMPLATES } from './catalogue/standardTemplates.ts'
import { createFormsTemplatesService } from './formTemplatesCore.ts'

const MAX_BYTES = 2 * 1024 * 1024

/**
 * Trailing slashes are cut because read() puts its own before the file's name.
 */
export const formsTemplatesService = createFormsTemplatesService({
  builtIn: STANDARD_TEMPLATES,
  baseUrl: kivoConfig.templatesUrl.replace(/\/+$/, ''),
  useRemote: true,
  // The catalogue is public, so its host gets neither the session's token nor the client's headers.
  fetch: async (url, signal) => {
    const { status, bytes } = await httpRequest(url, { signal, maxBytes: MAX_BYTES })
    const ok = status >= 200 && status < 300
    // Malformed JSON throws here, which the service handles like a failed request.
    return { ok, body: ok ? JSON.parse(bytes.toString()) : null }
  },
  warn: logger.warn,
  now: () => runtime().now(),
})
