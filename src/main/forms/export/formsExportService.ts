/*
 * Connects the export to the running app's inbox, settings, clock, PDF renderer and logger.
 */
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { practiceTimeZone } from '#main/core/settings/practiceTimeZone.ts'
import { formsInbox } from '#main/forms/inbox/formsInboxService.ts'
import { formsSent } from '#main/forms/sent/formsSentService.ts'

import { createFormsExport } from './formsExportCore.ts'

export const formsExport = createFormsExport({
  inbox: formsInbox,
  practiceTimeZone,
  recipientOf: async (sessionId) => (await formsSent.get(sessionId))?.recipient_name,
  // `runtime()` is called only when a document is rendered, so importing this module doesn't need
  // a runtime yet.
  htmlToPdf: (html) => runtime().shell.htmlToPdf(html),
  startSaving,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})
