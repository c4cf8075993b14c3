/*
 * Connects each texting registration channel to a method of the service, with a zod schema beside
 * it that states the argument's shape. The schemas all grow from the one that holds the line's id,
 * and those that submit something add the content and the accepted fee. The handlers take the
 * fields out and pass them on by position, so their order has to match the service's parameters.
 */
import { z } from 'zod'

import { checked, recordId, recordOfType, strings, type HandlersOf } from '#main/ipc/handlers.ts'
import type { lines } from '#shared/ipcChannels/textingRegistration.ts'
import { OPT_IN_METHODS, type TollFreeContent } from '#shared/lines/textingRegistration.ts'

/**
 * The import waits for the first call, so registering the handlers doesn't load the service and
 * what it imports. Later calls get the same module from the cache, and with it the same service
 * object.
 */
const service = async () => (await import('./textingRegistrationService.ts')).textingRegistration

/**
 * extend returns a new schema, so the channels can build on this one without changing it for each
 * other.
 */
const ofLine = z.object({ lineId: recordId })
/**
 * May be left out, and the service then gets undefined; null doesn't pass.
 */
const acceptFeeCents = z.number().optional()
/** The service knows the fields of what the carriers are told. */
const tollFree = ofLine.extend({ content: recordOfType<TollFreeContent>() })

export const textingRegistrationHandlers: HandlersOf<typeof lines> = {
  LINES_TEXTING_FEE: checked(ofLine, async ({ lineId }) => (await service()).getTextingFee(lineId)),
  LINES_10DLC_OPTIN_PREVIEW: checked(ofLine, async ({ lineId }) => (await service()).get10dlcOptInPreview(lineId)),
  LINES_SUBMIT_10DLC: checked(ofLine.extend({ campaignContent: recordOfType(), acceptFeeCents }), async (given) =>
    (await service()).submit10dlc(given.lineId, given.campaignContent, given.acceptFeeCents),
  ),
  LINES_REFRESH_10DLC: checked(ofLine.extend({ force: z.boolean().optional() }), async ({ lineId, force }) =>
    (await service()).refresh10dlc(lineId, force),
  ),
  LINES_GET_TOLL_FREE_VERIFICATION: checked(
    ofLine.extend({ refresh: z.boolean().optional() }),
    async ({ lineId, refresh }) => (await service()).getTollFreeVerification(lineId, refresh),
  ),
  LINES_SUBMIT_TOLL_FREE_VERIFICATION: checked(tollFree.extend({ acceptFeeCents }), async (given) =>
    (await service()).submitTollFreeVerification(given.lineId, given.content, given.acceptFeeCents),
  ),
  LINES_CHECK_TOLL_FREE_VERIFICATION: checked(tollFree, async ({ lineId, content }) =>
    (await service()).checkTollFreeVerification(lineId, content),
  ),
  LINES_PUBLISH_OPT_IN_PAGE: checked(
    ofLine.extend({ optInMethods: z.array(z.enum(OPT_IN_METHODS)), privacyPolicyUrl: z.string().nullish() }),
    async ({ lineId, optInMethods, privacyPolicyUrl }) =>
      (await service()).publishOptInPage(lineId, optInMethods, privacyPolicyUrl),
  ),
  LINES_UPLOAD_CONSENT_FORM: checked(
    ofLine.extend({ file: strings('content_type', 'data_b64') }),
    async ({ lineId, file }) => (await service()).uploadConsentForm(lineId, file),
  ),
  LINES_DELETE_CONSENT_FORM: checked(ofLine, async ({ lineId }) => (await service()).deleteConsentForm(lineId)),
}
