import { people } from '#main/contacts/peopleService.ts'
import { apiDownload } from '#main/core/api/apiDownload.ts'
import { getDb } from '#main/core/database/db.ts'
import { openExternalLink } from '#main/core/desktop/openExternalLink.ts'
import { saveAs } from '#main/core/desktop/saveAs.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { getActiveSession } from '#main/core/lateBound.ts'
import { logger } from '#main/core/logger.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { tokenSub } from '#main/core/session/sessionClaims.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { practiceKeys } from '#main/keys/keysService.ts'
import { idleLockService } from '#main/signIn/lockService.ts'
import { stepUpProof } from '#main/signIn/stepUp/stepUpProofService.ts'
import { displayName } from '#shared/contacts.ts'
import { matchPeopleByName } from '#shared/nameSearch.ts'
import { practiceOrNull } from '#shared/session.ts'
import { consentBasisFor } from '#shared/textingConsent.ts'

import { createCopySensitive } from './copySensitive.ts'
import { paymentLinks } from './paymentLinks.ts'
import { createPaymentsCache } from './paymentsCacheCore.ts'
import { createPaymentsCore, type Pdf } from './paymentsCore.ts'
import { createProcessorLinks } from './processorLinks.ts'

const now = () => runtime().now()

async function member() {
  const session = await getActiveSession.run()
  const [practiceId, sub] = [practiceOrNull(session?.practiceId ?? null), tokenSub(session?.token)]
  return session && practiceId && sub ? { practiceId, sub } : null
}

async function fetchPdf(path: string): Promise<Pdf> {
  const token = (await getActiveSession.run())?.token ?? ''
  const { status, headers, bytes } = await apiDownload(path, { token, accept: 'application/pdf' })
  const contentType = String(headers['content-type'] ?? '')
  let data: unknown = null
  try {
    if (status >= 300) data = JSON.parse(Buffer.from(bytes).toString('utf8'))
  } catch {
    // A refusal in HTML says no more than its status.
  }
  return { status, contentType, bytes, data }
}

async function names(personIds: string[]): Promise<Record<string, string>> {
  const found: [string, string][] = []
  for (const id of personIds) {
    const contact = await people.get(id).catch(() => null)
    if (contact) found.push([id, displayName(contact)])
  }
  return Object.fromEntries(found)
}

export const paymentsService = createPaymentsCore({
  request: signedInRequest,
  signedIn: async () => sessionStore.deviceIdForToken((await getActiveSession.run())?.token) !== null,
  epochGuard: sessionEpoch.guard,
  unsettled,
  names,
  matchPeople: async (text, max) => matchPeopleByName(await people.list(), text, max),
  consentFor: async (personId, phone) => {
    const contact = await people.get(personId)
    return contact && consentBasisFor(contact, phone, now())
  },
  seal: async (text) => practiceKeys.seal(text),
  stepUp: stepUpProof,
  links: {
    ...paymentLinks,
    // An answer may come after the lock has cleared the links.
    remember: (requestId, link) => !idleLockService.isLocked() && paymentLinks.remember(requestId, link),
  },
  cache: createPaymentsCache({
    getDb,
    member,
    fields: { encryptFieldFor, decryptFieldFor },
    now,
    info: logger.info,
  }),
  processor: createProcessorLinks({
    domain: kivoConfig.processorDomain,
    dashboard: kivoConfig.processorDashboardUrl,
  }),
  copy: createCopySensitive({
    clipboard: {
      read: () => runtime().shell.readClipboard(),
      write: (text) => runtime().shell.writeClipboard(text),
    },
    later: (ms, run) => {
      const timer = setTimeout(run, ms).unref()
      return () => clearTimeout(timer)
    },
  }),
  openBrowser: (url) => openExternalLink(url, { source: 'app' }),
  fetchPdf,
  saveAs,
  now,
  info: logger.info,
})
