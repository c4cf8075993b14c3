import { saveAs } from '#main/core/desktop/saveAs.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { formsInbox } from '#main/forms/inbox/formsInboxService.ts'
import { practiceTimeZone } from '#main/forms/practiceTimeZone.ts'

import { createFormsExport } from './formsExportCore.ts'

export const formsExport = createFormsExport({
  inbox: formsInbox,
  practiceTimeZone,
  htmlToPdf: (html) => runtime().shell.htmlToPdf(html),
  saveAs,
  epochGuard: sessionEpoch.guard,
  now: () => runtime().now(),
  info: logger.info,
  warn: logger.warn,
})
