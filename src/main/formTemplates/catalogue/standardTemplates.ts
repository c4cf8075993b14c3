import type { CatalogueEntry } from '#main/formTemplates/kit/buildTemplate.ts'

import { authorizationReleaseInformation } from './authorizationReleaseInformation.ts'
import { financialResponsibilityAgreement } from './financialResponsibilityAgreement.ts'
import { lpcAssociateAgreement } from './lpcAssociateAgreement.ts'
import { newsletterSignup } from './newsletterSignup.ts'
import { paymentAuthorization } from './paymentAuthorization.ts'
import { supervisoryBillingNotification } from './supervisoryBillingNotification.ts'
import { telehealthConsentDetailed } from './telehealthConsentDetailed.ts'
import { videoRecordingConsent } from './videoRecordingConsent.ts'

/** In the gallery's order. */
export const STANDARD_TEMPLATES: readonly CatalogueEntry[] = [
  newsletterSignup,
  videoRecordingConsent,
  lpcAssociateAgreement,
  supervisoryBillingNotification,
  authorizationReleaseInformation,
  telehealthConsentDetailed,
  paymentAuthorization,
  financialResponsibilityAgreement,
]
