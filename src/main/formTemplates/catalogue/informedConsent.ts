/*
 * Defines a short consent to psychotherapy. buildDocument makes the template from two identifying
 * fields, two consents and the shared signature elements, and withTermsFirst wraps the result
 * before it is exported.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { consentField, dateField, nameField, REQUIRED } from '#main/formTemplates/kit/fields.ts'
import { clientOrRepresentativeSigns } from '#main/formTemplates/kit/signs.ts'
import { withTermsFirst } from '#main/formTemplates/kit/withTermsFirst.ts'

/**
 * The first consent speaks of “the information above”, which isn’t among these elements, so the
 * wrapper has to stay. Reading and consenting are confirmed separately, so that each has its own
 * answer.
 */
export const informedConsent = withTermsFirst(
  buildDocument({
    template_id: 'informed-consent',
    template_name: 'Informed Consent (Short)',
    category: 'Intake & Onboarding',
    best_for: 'A one-page informed consent to psychotherapy.',
    title: 'Informed Consent to Psychotherapy',
    description: 'Please read this before you begin therapy with us.',
    submitLabel: 'Agree & submit',
    // oxfmt-ignore
    elements: [
      nameField('client_name', 'Client’s name'),
      dateField('birth_date', 'Client’s date of birth', REQUIRED),
      consentField('confirms_read', 'I have read the information above, and my questions were answered.'),
      consentField('consents', 'I consent to psychotherapy. I can stop at any time.'),
      ...clientOrRepresentativeSigns,
    ],
  }),
)
