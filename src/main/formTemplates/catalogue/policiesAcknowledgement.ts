/*
 * Builds a one-page acknowledgment of the office policies. The document is built first, and
 * withTermsFirst then takes the finished entry and returns the one that is exported.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { consentField, nameField } from '#main/formTemplates/kit/fields.ts'
import { clientOrRepresentativeSigns } from '#main/formTemplates/kit/signs.ts'
import { withTermsFirst } from '#main/formTemplates/kit/withTermsFirst.ts'

/**
 * Each policy has a consent of its own, so agreement to one isn't taken as agreement to the other.
 * clientOrRepresentativeSigns is a ready list and not a function, so it is spread without a call.
 */
export const policiesAcknowledgement = withTermsFirst(
  buildDocument({
    template_id: 'policies-acknowledgement',
    template_name: 'Office Policies Acknowledgment',
    category: 'Administrative & Billing',
    best_for: 'Cancellations and payments on one page. Fill in your own amounts before you publish it.',
    title: 'Office Policies',
    description: 'Please read our policies on cancellations and payments.',
    submitLabel: 'Agree & submit',
    elements: [
      nameField('client_name', 'Client’s name'),
      consentField('accepts_cancellation', 'I accept the policy on cancellations and missed appointments.'),
      consentField('accepts_payment', 'I accept the policy on payments.'),
      ...clientOrRepresentativeSigns,
    ],
  }),
)
