import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { emailTemplates } from '#main/email/content/contentService.ts'

import { createEmailDomains } from './emailDomainsCore.ts'
import { createSendTest } from './sendTest.ts'

export const emailDomains = {
  ...createEmailDomains({
    request: signedInRequest,
    practiceId: async () => (await getActiveSession.run())?.practiceId || null,
    // The link's host was checked against the one that the service named, so the browser opens it without asking.
    openInBrowser: (url) => runtime().shell.openExternal(url),
    now: () => runtime().now(),
    info: logger.info,
    warn: logger.warn,
  }),
  sendTest: createSendTest({ templates: emailTemplates, info: logger.info }),
}
