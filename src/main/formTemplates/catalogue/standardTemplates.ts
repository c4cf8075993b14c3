import type { CatalogueEntry } from '#main/formTemplates/kit/buildTemplate.ts'

import { appointmentRequest } from './appointmentRequest.ts'
import { authorizationReleaseInformation } from './authorizationReleaseInformation.ts'
import { authorizationReleasePhiComprehensive } from './authorizationReleasePhiComprehensive.ts'
import { cageAidSubstanceUseScreening } from './cageAidSubstanceUseScreening.ts'
import { cardOnFileConsent } from './cardOnFileConsent.ts'
import { childHistory } from './childHistory.ts'
import { clientFeedback } from './clientFeedback.ts'
import { consentForTreatment } from './consentForTreatment.ts'
import { contactUs } from './contactUs.ts'
import { couplesIntake } from './couplesIntake.ts'
import { dischargePlan } from './dischargePlan.ts'
import { financialResponsibilityAgreement } from './financialResponsibilityAgreement.ts'
import { gad7AnxietyScreening } from './gad7AnxietyScreening.ts'
import { groupTherapyAgreement } from './groupTherapyAgreement.ts'
import { identityVerification } from './identityVerification.ts'
import { informedConsent } from './informedConsent.ts'
import { insuranceInformation } from './insuranceInformation.ts'
import { intakeFull } from './intakeFull.ts'
import { intakeMinor } from './intakeMinor.ts'
import { intakeShort } from './intakeShort.ts'
import { lpcAssociateAgreement } from './lpcAssociateAgreement.ts'
import { medicalHistory } from './medicalHistory.ts'
import { mentalHealthHistoryQuestionnaire } from './mentalHealthHistoryQuestionnaire.ts'
import { mentalHealthIntake } from './mentalHealthIntake.ts'
import { minorClientGuardianConsent } from './minorClientGuardianConsent.ts'
import { newsletterSignup } from './newsletterSignup.ts'
import { paymentAuthorization } from './paymentAuthorization.ts'
import { phq9DepressionScreening } from './phq9DepressionScreening.ts'
import { policiesAcknowledgement } from './policiesAcknowledgement.ts'
import { progressCheckIn } from './progressCheckIn.ts'
import { roiAuthorization } from './roiAuthorization.ts'
import { safetyPlan } from './safetyPlan.ts'
import { safetyRiskAssessment } from './safetyRiskAssessment.ts'
import { supervisoryBillingNotification } from './supervisoryBillingNotification.ts'
import { telehealthConsent } from './telehealthConsent.ts'
import { telehealthConsentDetailed } from './telehealthConsentDetailed.ts'
import { transferOfCare } from './transferOfCare.ts'
import { traumaScreeningPcl5 } from './traumaScreeningPcl5.ts'
import { videoRecordingConsent } from './videoRecordingConsent.ts'

/** In the gallery's order. */
export const STANDARD_TEMPLATES: readonly CatalogueEntry[] = [
  contactUs,
  newsletterSignup,
  appointmentRequest,
  videoRecordingConsent,
  lpcAssociateAgreement,
  supervisoryBillingNotification,
  authorizationReleaseInformation,
  telehealthConsentDetailed,
  paymentAuthorization,
  financialResponsibilityAgreement,
  telehealthConsent,
  informedConsent,
  roiAuthorization,
  policiesAcknowledgement,
  cardOnFileConsent,
  insuranceInformation,
  mentalHealthIntake,
  intakeShort,
  intakeFull,
  intakeMinor,
  consentForTreatment,
  medicalHistory,
  authorizationReleasePhiComprehensive,
  progressCheckIn,
  clientFeedback,
  dischargePlan,
  transferOfCare,
  mentalHealthHistoryQuestionnaire,
  phq9DepressionScreening,
  gad7AnxietyScreening,
  safetyRiskAssessment,
  cageAidSubstanceUseScreening,
  traumaScreeningPcl5,
  couplesIntake,
  groupTherapyAgreement,
  childHistory,
  minorClientGuardianConsent,
  safetyPlan,
  identityVerification,
]
