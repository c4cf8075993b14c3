/*
 * Builds the one payments service of the main process by handing the app's session, contacts,
 * keys, cache, clipboard and browser code to the payments core. Most dependencies are passed
 * straight through; the small functions here adapt those whose shape differs. The clipboard copier
 * is created first, because the service uses its copy function and the quit hook uses its clear
 * function. Contact lookups and link storage depend on whether contacts are ready and whether the
 * app is locked.
 */
import { peopleApi } from '#main/contacts/contactsService.ts'
import { people } from '#main/contacts/peopleService.ts'
import { within } from '#main/core/async/within.ts'
import { getDb } from '#main/core/database/db.ts'
import { openExternalLink } from '#main/core/desktop/openExternalLink.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { kivoConfig } from '#main/core/kivoConfig.ts'
import { logger } from '#main/core/logger.ts'
import { onQuit } from '#main/core/quitting.ts'
import { runtime } from '#main/core/runtime.ts'
import { decryptFieldFor, encryptFieldFor } from '#main/core/secrets/fieldEncryption.ts'
import { currentToken, currentMember } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { sessionStore } from '#main/core/session/sessionService.ts'
import { practiceDay } from '#main/core/settings/practiceTimeZone.ts'
import { signedInDownload } from '#main/core/signedInDownload.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { practiceKeys } from '#main/keys/keysService.ts'
import { idleLockService } from '#main/signIn/lockService.ts'
import { stepUpProof } from '#main/signIn/stepUp/stepUpProofService.ts'
import { displayName } from '#shared/clients/contacts.ts'
import { matchPeopleByName } from '#shared/clients/nameSearch.ts'
import { consentBasisFor } from '#shared/lines/textingConsent.ts'

import { createCopySensitive } from './copySensitive.ts'
import { paymentLinks } from './paymentLinks.ts'
import { createPaymentsCache } from './paymentsCacheCore.ts'
import { createPaymentsCore } from './paymentsCore.ts'
import { createProcessorLinks } from './processorLinks.ts'

/**
 * Asks the runtime for the time at each call, so nothing holds on to a clock from when the module
 * loaded.
 */
const now = () => runtime().now()

const CLEAR_AT_QUIT_MS = 1000

const copySensitive = createCopySensitive({
  clipboard: {
    // Wrapped in functions so that the runtime's shell is looked up when the clipboard is used,
    // not while this module loads.
    read: () => runtime().shell.readClipboard(),
    write: (text) => runtime().shell.writeClipboard(text),
  },
  later: (ms, run) => {
    // Without unref, a pending timer would keep the process alive until it fired. The returned
    // function cancels the timer.
    const timer = setTimeout(run, ms).unref()
    return () => clearTimeout(timer)
  },
})
// Its timer ends with the process, and a clipboard may outlive both.
onQuit(() => within(CLEAR_AT_QUIT_MS, copySensitive.clear()))

/**
 * Null means contacts are not ready, which differs from an empty record, where they are ready but
 * nobody was found. A person who is missing or whose lookup fails is left out: for ids a and b
 * with b failing, the result has only a. Callers must expect missing keys.
 */
async function names(personIds: string[]): Promise<Record<string, string> | null> {
  if ((await peopleApi.state()) !== 'ready') return null
  const found: [string, string][] = []
  for (const id of personIds) {
    const contact = await people.find(id).catch(() => null)
    if (contact) found.push([id, displayName(contact)])
  }
  return Object.fromEntries(found)
}

export const paymentsService = createPaymentsCore({
  request: signedInRequest,
  // A token alone is not enough: the session store must also find a device id for it.
  signedIn: async () => sessionStore.deviceIdForToken(await currentToken()) !== null,
  epochGuard: sessionEpoch.guard,
  unsettled,
  names,
  // The list is fetched for each search, so matching works on the contacts as they are then.
  matchPeople: async (text, max) => matchPeopleByName(await people.list(), text, max),
  // Unlike the name lookup above, a failing lookup is not swallowed here, so an error is not
  // mistaken for a missing contact. Consent is judged for this phone at the current time.
  consentFor: async (personId, phone) => {
    const contact = await people.find(personId)
    return contact && consentBasisFor(contact, phone, now())
  },
  // The arrow calls seal on practiceKeys itself, so the method keeps its receiver.
  seal: async (text) => practiceKeys.seal(text),
  stepUp: stepUpProof,
  links: {
    ...paymentLinks,
    // An answer may come after the lock has cleared the links.
    remember: (requestId, link) => !idleLockService.isLocked() && paymentLinks.remember(requestId, link),
  },
  cache: createPaymentsCache({
    getDb,
    member: currentMember,
    fields: { encryptFieldFor, decryptFieldFor },
    now,
    info: logger.info,
  }),
  processor: createProcessorLinks({
    domain: kivoConfig.processorDomain,
    dashboard: kivoConfig.processorDashboardUrl,
  }),
  copy: copySensitive.copy,
  openBrowser: (url) => openExternalLink(url, { source: 'app' }),
  download: signedInDownload,
  startSaving,
  today: practiceDay,
  info: logger.info,
})
