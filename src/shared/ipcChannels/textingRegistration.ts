import type {
  CampaignState,
  ConsentFormFile,
  OptInMethod,
  OptInPreview,
  TextingFee,
  TollFreeCheck,
  TollFreeContent,
  TollFreeVerificationRecord,
} from '#shared/lines/textingRegistration.ts'

import { call } from './define.ts'

/** Methods of the area `lines`. */
export const lines = {
  submit10dlc: call('LINES_SUBMIT_10DLC', (lineId: string, campaignContent: object, acceptFeeCents?: number) => ({
    lineId,
    campaignContent,
    acceptFeeCents,
  })).gives<{ ok: boolean; message: string; already_submitted?: true }>(),
  getTextingFee: call('LINES_TEXTING_FEE', (lineId: string) => ({ lineId })).gives<TextingFee>(),
  get10dlcOptInPreview: call('LINES_10DLC_OPTIN_PREVIEW', (lineId: string) => ({ lineId })).gives<OptInPreview>(),
  refresh10dlc: call('LINES_REFRESH_10DLC', (lineId: string, force?: boolean) => ({
    lineId,
    force,
  })).gives<CampaignState>(),
  getTollFreeVerification: call('LINES_GET_TOLL_FREE_VERIFICATION', (lineId: string, refresh?: boolean) => ({
    lineId,
    refresh,
  })).gives<TollFreeVerificationRecord>(),
  submitTollFreeVerification: call(
    'LINES_SUBMIT_TOLL_FREE_VERIFICATION',
    (lineId: string, content: TollFreeContent, acceptFeeCents?: number) => ({ lineId, content, acceptFeeCents }),
  ).gives<{ already_submitted: boolean; message: string }>(),
  checkTollFreeVerification: call('LINES_CHECK_TOLL_FREE_VERIFICATION', (lineId: string, content: TollFreeContent) => ({
    lineId,
    content,
  })).gives<{ checks: TollFreeCheck[] }>(),
  publishOptInPage: call(
    'LINES_PUBLISH_OPT_IN_PAGE',
    (lineId: string, optInMethods: OptInMethod[], privacyPolicyUrl?: string | null) => ({
      lineId,
      optInMethods,
      privacyPolicyUrl,
    }),
  ).gives<{ url: string }>(),
  uploadConsentForm: call('LINES_UPLOAD_CONSENT_FORM', (lineId: string, file: ConsentFormFile) => ({
    lineId,
    file,
  })).gives<void>(),
  deleteConsentForm: call('LINES_DELETE_CONSENT_FORM', (lineId: string) => ({ lineId })).gives<void>(),
}
