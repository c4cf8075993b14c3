import type { CatalogueEntry } from '#main/formTemplates/kit/buildTemplate.ts'

import { authorizationReleaseInformation } from './authorizationReleaseInformation.ts'
import { authorizationReleasePhiComprehensive } from './authorizationReleasePhiComprehensive.ts'
import { cageAidSubstanceUseScreening } from './cageAidSubstanceUseScreening.ts'
import { consentForTreatment } from './consentForTreatment.ts'
import { financialResponsibilityAgreement } from './financialResponsibilityAgreement.ts'
import { gad7AnxietyScreening } from './gad7AnxietyScreening.ts'
import { identityVerification } from './identityVerification.ts'
import { lpcAssociateAgreement } from './lpcAssociateAgreement.ts'
import { mentalHealthHistoryQuestionnaire } from './mentalHealthHistoryQuestionnaire.ts'
import { mentalHealthIntake } from './mentalHealthIntake.ts'
import { minorClientGuardianConsent } from './minorClientGuardianConsent.ts'
import { newsletterSignup } from './newsletterSignup.ts'
import { paymentAuthorization } from './paymentAuthorization.ts'
import { phq9DepressionScreening } from './phq9DepressionScreening.ts'
import { safetyPlan } from './safetyPlan.ts'
import { safetyRiskAssessment } from './safetyRiskAssessment.ts'
import { supervisoryBillingNotification } from './supervisoryBillingNotification.ts'
import { telehealthConsentDetailed } from './telehealthConsentDetailed.ts'
import { traumaScreeningPcl5 } from './traumaScreeningPcl5.ts'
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
  mentalHealthIntake,
  consentForTreatment,
  authorizationReleasePhiComprehensive,
  mentalHealthHistoryQuestionnaire,
  phq9DepressionScreening,
  gad7AnxietyScreening,
  safetyRiskAssessment,
  cageAidSubstanceUseScreening,
  traumaScreeningPcl5,
  minorClientGuardianConsent,
  safetyPlan,
  identityVerification,
]
