/*
 * Connects the fax core to the session, the keys, the API client and the desktop, and exports the
 * result as faxService. The file functions are built on the core's own open and openConfirmation,
 * so saving and printing read faxes the same way as the screens do. Loading this module also
 * registers the core's clear for when decrypted views are reset.
 */
import { peopleApi } from '#main/contacts/contactsService.ts'
import { serviceClock } from '#main/core/api/serviceClock.ts'
import { startSaving } from '#main/core/desktop/startSaving.ts'
import { untilUnlocked } from '#main/core/lateBound.ts'
import { shortError } from '#main/core/logEvent.ts'
import { logger } from '#main/core/logger.ts'
import { push } from '#main/core/push.ts'
import { runtime } from '#main/core/runtime.ts'
import { currentSub } from '#main/core/session/currentSession.ts'
import { sessionEpoch } from '#main/core/session/sessionEpoch.ts'
import { practiceDay } from '#main/core/settings/practiceTimeZone.ts'
import { signedInRequest } from '#main/core/signedInRequest.ts'
import { unsettled } from '#main/core/unsettled.ts'
import { onDecryptedViewsReset } from '#main/keys/decryptedViews.ts'
import { practiceKeys } from '#main/keys/keysService.ts'
import { displayName } from '#shared/clients/contacts.ts'

import { refused, type FaxCoreDeps } from './faxApi.ts'
import { createFaxCore } from './faxCore.ts'
import { createFaxFiles } from './faxFiles.ts'
import { faxNotice } from './faxNotice.ts'

const createPerson: FaxCoreDeps['createPerson'] = async (input, faxId) => {
  const fields = {
    first_name: input.firstName,
    last_name: input.lastName,
    phones: input.phone ? [input.phone] : [],
    status: input.status,
    referred_by_fax_contact_id: input.referredByFaxContactId,
  }
  try {
    const made = await peopleApi.createFromFax(fields, faxId, input.sharesPhone)
    // An existing contact isn't an error here: the refusal names that contact, so the user can see
    // who has the number.
    if (!made.ok) return refused('CONTACT_EXISTS', `${displayName(made.existing)} already has that number.`)
    return { ok: true, personId: made.contact.person_id, name: displayName(made.contact) }
  } catch (error) {
    // Anything thrown becomes a refusal, so callers get an answer in either case. The log gets the
    // shortened error and not the person's details.
    logger.warn('fax_create_contact_failed', { error: shortError(error) })
    return refused('CONTACT_CREATE_FAILED')
  }
}

const faxCore = createFaxCore({
  request: signedInRequest,
  open: (ciphertext, keyVersion) => practiceKeys.open(ciphertext, keyVersion),
  seal: (value) => practiceKeys.seal(value),
  matchHash: practiceKeys.matchHashOf,
  me: currentSub,
  createPerson,
  sendOnce: unsettled.send,
  // Uses the same message as a fax signal, with a null status because no signal frame lies behind
  // it.
  repeated: (faxId) => push.toAll('FAX_CHANGED', { kind: 'fax', faxId, status: null }),
  earliestAt: serviceClock.earliestAt,
  guard: () => sessionEpoch.guard(),
  log: logger.info,
})

export const faxService = {
  ...faxCore,
  ...createFaxFiles({
    open: faxCore.open,
    openConfirmation: faxCore.openConfirmation,
    startSaving,
    htmlToPdf: (html) => runtime().shell.htmlToPdf(html),
    showPrintDialog: async (html) => {
      // The guard is taken before the wait, so it belongs to the session that asked to print.
      // Taken afterwards, it would accept whoever unlocked the screen, and the pages could print
      // in another session.
      const isCurrent = sessionEpoch.guard()
      await untilUnlocked.run()
      if (isCurrent()) await runtime().shell.printHtml(html)
    },
    today: practiceDay,
    log: logger.info,
    warn: logger.warn,
  }),
  noticeOf: (frame: Record<string, unknown>) => faxNotice(frame, { get: faxCore.get, me: currentSub }),
}

// Opened numbers and label names mustn't outlive the decrypted views, so the core's caches are
// emptied with them.
onDecryptedViewsReset(faxCore.clear)
