/*
 * Builds the short authorization to release or request records. Two sets of choices are made
 * first, because the buildDocument call below reads them while the module loads. The element list
 * then runs from the questions through the fixed legal text to the signature block, which
 * guardianSignatures supplies.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { bulletList, heading, paragraph, richText } from '#main/formTemplates/kit/content.ts'
import { checkboxGroupField, choices, REQUIRED, textField } from '#main/formTemplates/kit/fields.ts'
import { guardianSignatures } from '#main/formTemplates/kit/guardianSignatures.ts'

/**
 * The first label leaves out psychotherapy notes because HIPAA wants a separate authorization for
 * them. Dropping those words would make this form claim more than it can cover.
 */
const records = choices({
  entire_record: 'My entire treatment record, without psychotherapy notes',
  current_status: 'My current status and location',
  billing: 'Billing statements',
  other: 'Other',
})

/**
 * Not shared with the purposes of the comprehensive form. Only the keys continuity and other occur
 * in both, and continuity has another label there.
 */
const purposes = choices({
  continuity: 'Continuity of care',
  emergency: 'Managing an emergency',
  account: 'Managing my account',
  other: 'Other',
})

/**
 * Recipient, records and purpose are REQUIRED because an authorization that doesn’t state them
 * isn’t valid under HIPAA. The term of one year exists only as a sentence in the first bullet
 * list: no field holds an end date, so changing the term means changing that text. The
 * {{practice_name}} marks stand in ordinary strings, not template literals, so they reach the
 * builder unchanged. guardianSignatures returns several elements, hence the spread.
 */
export const authorizationReleaseInformation = buildDocument(
  {
    template_id: 'authorization-release-information',
    template_name: 'Authorization to Release Information',
    category: 'Administrative & Billing',
    best_for: 'A short authorization to release or request records, designed with HIPAA in mind.',
    title: 'Authorization to Release Information',
    description: 'With this form you authorize the disclosure of protected health information.',
    submitLabel: 'Agree & submit',
    // oxfmt-ignore
    elements: [
      textField('recipient', 'Person or organization with whom my information may be shared', REQUIRED),
      checkboxGroupField('records', 'Information to share (tick all that apply)', records, REQUIRED),
      checkboxGroupField('purposes', 'Purpose of the disclosure', purposes, REQUIRED),
      heading('Duration and revocation'),
      richText(bulletList(
        'This authorization is valid for one year from the date of signing.',
        'I may revoke it before then by writing to {{practice_name}}.',
        'Information that has already been shared can’t be taken back.',
        '{{practice_name}} doesn’t make treatment, payment or benefits depend on my signature, except where the authorization is needed to decide on eligibility or payment.',
      )),
      heading('Authorization'),
      paragraph('I authorize {{practice_name}} to release the information described above to the recipient named above, or to request it from them.'),
      paragraph('The recipient may not be bound by the privacy rules that {{practice_name}} follows, and may pass the information on.'),
      paragraph('I agree to sign electronically. My electronic signature has the same force as one by hand.'),
      heading('Practice acknowledgment'),
      paragraph('The information may be protected by these rules:'),
      richText(bulletList(
        'the federal HIPAA Privacy Rule (45 CFR Parts 160 and 164)',
        'the federal rule on the confidentiality of substance use disorder patient records (42 CFR Part 2)',
        'the state’s confidentiality laws',
      )),
      paragraph('Information may lose this protection once it reaches a recipient that isn’t a covered health care entity.'),
      paragraph('I have been told what will be disclosed, why and to whom. I may have a copy of this form, and I may refuse to sign it.'),
      paragraph('A legal guardian or court-appointed representative must attach proof of their authority.'),
      ...guardianSignatures({ secondDate: true }),
    ],
  },
  2,
)
