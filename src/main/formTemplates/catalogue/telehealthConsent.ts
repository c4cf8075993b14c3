/*
 * Builds a short telehealth consent from a few contact questions, one consent box and the shared
 * signature fields, then passes the finished form through withTermsFirst.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { consentField, dateField, nameField, phoneField, REQUIRED, textField } from '#main/formTemplates/kit/fields.ts'
import { clientOrRepresentativeSigns } from '#main/formTemplates/kit/signs.ts'
import { withTermsFirst } from '#main/formTemplates/kit/withTermsFirst.ts'

/**
 * The elements below hold no terms of their own, yet the consent sentence speaks of “the
 * information above”. It relies on the wrapper for that, so don't export the bare buildDocument
 * result.
 */
export const telehealthConsent = withTermsFirst(
  buildDocument({
    template_id: 'telehealth-consent',
    template_name: 'Telehealth Consent (Short)',
    category: 'Intake & Onboarding',
    best_for: 'A one-page consent to sessions by video or phone.',
    title: 'Telehealth Consent',
    description: 'Please read this before your first session by video or phone.',
    submitLabel: 'Agree & submit',
    // oxfmt-ignore
    elements: [
      nameField('client_name', 'Client’s name'),
      dateField('birth_date', 'Client’s date of birth', REQUIRED),
      phoneField('backup_phone', 'Phone number to call if the connection fails', REQUIRED),
      textField('usual_location', 'Where will you usually be during sessions? (city and state)', REQUIRED),
      consentField('consents', 'I have read the information above, and I consent to telehealth sessions. I can withdraw this consent at any time.'),
      ...clientOrRepresentativeSigns,
    ],
  }),
)
