import { apiDownload } from '#main/core/api/apiDownload.ts'
import { saveAs } from '#main/core/desktop/saveAs.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'

import { createMailingListsService, type CsvAnswer } from './mailingListsCore.ts'

async function fetchCsv(path: string): Promise<CsvAnswer> {
  const token = (await getActiveSession.run())?.token
  if (!token) return { status: 401, body: '', disposition: null }
  const { status, headers, bytes } = await apiDownload(path, { token, accept: 'text/csv' })
  return { status, body: bytes.toString('utf8'), disposition: headers['content-disposition'] ?? null }
}

export const mailingListsService = createMailingListsService({
  request: signedInRequest,
  epochGuard: sessionEpoch.guard,
  practiceScope: kivoConfig.practiceScope,
  fetchCsv,
  saveAs,
  now: () => runtime().now(),
  warn: logger.warn,
})
