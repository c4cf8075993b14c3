import type { HandlersOf } from '#main/ipc/handlers.ts'
import type { lines } from '#shared/ipcChannels/textingRegistration.ts'

const service = async () => (await import('./textingRegistrationService.ts')).textingRegistration

export const textingRegistrationHandlers: HandlersOf<typeof lines> = {
  LINES_TEXTING_FEE: async ({ lineId }) => (await service()).getTextingFee(lineId),
  LINES_10DLC_OPTIN_PREVIEW: async ({ lineId }) => (await service()).get10dlcOptInPreview(lineId),
  LINES_SUBMIT_10DLC: async ({ lineId, campaignContent, acceptFeeCents }) =>
    (await service()).submit10dlc(lineId, campaignContent, acceptFeeCents),
  LINES_REFRESH_10DLC: async ({ lineId, force }) => (await service()).refresh10dlc(lineId, force),
  LINES_GET_TOLL_FREE_VERIFICATION: async ({ lineId, refresh }) =>
    (await service()).getTollFreeVerification(lineId, refresh === true),
  LINES_SUBMIT_TOLL_FREE_VERIFICATION: async ({ lineId, content, acceptFeeCents }) =>
    (await service()).submitTollFreeVerification(lineId, content, acceptFeeCents),
  LINES_CHECK_TOLL_FREE_VERIFICATION: async ({ lineId, content }) =>
    (await service()).checkTollFreeVerification(lineId, content),
  LINES_PUBLISH_OPT_IN_PAGE: async ({ lineId, optInMethods, privacyPolicyUrl }) =>
    (await service()).publishOptInPage(lineId, optInMethods, privacyPolicyUrl),
  LINES_UPLOAD_CONSENT_FORM: async ({ lineId, file }) => (await service()).uploadConsentForm(lineId, file),
  LINES_DELETE_CONSENT_FORM: async ({ lineId }) => (await service()).deleteConsentForm(lineId),
}
