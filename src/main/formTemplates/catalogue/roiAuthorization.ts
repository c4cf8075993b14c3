/*
 * Builds a permission to share a client's records with one named party. The elements settle who,
 * in which direction, what, why and until when, then explain the client's rights, and close with
 * the signature. The document is built first and then passed through withTermsFirst, whose result
 * is exported.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { paragraph } from '#main/formTemplates/kit/content.ts'
import {
  checkboxGroupField,
  choices,
  dateField,
  nameField,
  phoneField,
  radioField,
  REQUIRED,
  textField,
} from '#main/formTemplates/kit/fields.ts'
import { clientOrRepresentativeSigns } from '#main/formTemplates/kit/signs.ts'
import { withTermsFirst } from '#main/formTemplates/kit/withTermsFirst.ts'

/**
 * The directions are seen from the practice: release sends information out, request brings it in,
 * and exchange covers both, so a single radio answer is enough.
 */
const directions = choices({
  release: 'Share my information with them',
  request: 'Get my information from them',
  exchange: 'Both',
})

/**
 * Several kinds can be ticked. "other" has its explanation in the records_other text field further
 * down.
 */
const records = choices({
  attendance: 'Attendance and appointments',
  summary: 'Diagnosis and summary of treatment',
  treatment_plan: 'Treatment plan',
  medication: 'Medication records',
  billing: 'Billing records',
  other: 'Other',
})

/**
 * Party, direction, records and purpose are REQUIRED, since a permission that lacks one of them
 * would leave its scope open. The end date is not marked REQUIRED. The paragraph on rights stands
 * before the signature elements, so that it is read before signing.
 */
export const roiAuthorization = withTermsFirst(
  buildDocument({
    template_id: 'roi-authorization',
    template_name: 'Release of Information (Short)',
    category: 'Administrative & Billing',
    best_for: 'A one-page authorization to share information with one person or organization.',
    title: 'Release of Information',
    description: 'With this form you decide who may learn what about your care.',
    submitLabel: 'Agree & submit',
    // oxfmt-ignore
    elements: [
      nameField('client_name', 'Client’s name'),
      dateField('birth_date', 'Client’s date of birth', REQUIRED),
      textField('party_name', 'Person or organization', REQUIRED),
      phoneField('party_phone', 'That person or organization: their phone'),
      radioField('direction', 'What may {{practice_name}} do?', directions, REQUIRED),
      checkboxGroupField('records', 'Which information? (psychotherapy notes need a form of their own)', records, REQUIRED),
      textField('records_other', 'Other information: which?'),
      textField('purpose', 'For which purpose?', REQUIRED),
      dateField('expires_on', 'This authorization ends on'),
      paragraph('Signing is voluntary: your treatment, payment and benefits don’t depend on it. Whoever receives the information may not be bound by the same privacy rules and may pass it on. You may have a copy of this form.'),
      ...clientOrRepresentativeSigns,
    ],
  }),
)
