/*
 * Builds a disclosure that a client acknowledges statement by statement and then signs. The
 * elements run in reading order: instructions, ticked statements, the sentence that the signature
 * confirms, and the signature block that guardianSignatures supplies.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading, paragraph } from '#main/formTemplates/kit/content.ts'
import { checkboxField, REQUIRED } from '#main/formTemplates/kit/fields.ts'
import { guardianSignatures } from '#main/formTemplates/kit/guardianSignatures.ts'

/**
 * Both statements are REQUIRED, so that neither disclosure can be skipped on the way to the
 * signature. The consent paragraph says "the statements above", so it must stay below the
 * checkboxes. guardianSignatures() returns several elements, hence the spread into the flat list.
 */
export const lpcAssociateAgreement = buildDocument({
  template_id: 'lpc-associate-agreement',
  template_name: 'LPC Associate Counseling Agreement',
  category: 'Intake & Onboarding',
  best_for: 'A disclosure for clients who see a licensed professional counselor associate (Texas).',
  title: 'LPC Associate Counseling Agreement',
  description: 'Disclosure and acknowledgment for clients of a Licensed Professional Counselor (LPC) Associate.',
  submitLabel: 'Agree & submit',
  // oxfmt-ignore
  elements: [
    heading('Acknowledgment'),
    paragraph('Please read each statement and tick it in place of your initials.'),
    checkboxField('sees_associate', 'I understand that my counselor is an LPC Associate. For a full license, the State of Texas asks for 3,000 hours of supervised experience, of which at least 1,500 are direct counseling of clients.', REQUIRED),
    checkboxField('supervised_weekly', 'I understand that my counselor meets every week with a licensed supervisor, under the rules of the Texas State Board of Examiners of Professional Counselors.', REQUIRED),
    heading('Consent'),
    paragraph('By signing, I confirm that I have read and understood the statements above.'),
    ...guardianSignatures(),
  ],
})
