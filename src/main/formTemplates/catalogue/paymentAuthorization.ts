/*
 * Builds the form by which a client permits card charges. It puts the permission first, then the
 * terms as a nested bullet list, then the privacy statement, and ends with the signature block.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { bulletList, heading, paragraph, richText } from '#main/formTemplates/kit/content.ts'
import { guardianSignatures } from '#main/formTemplates/kit/guardianSignatures.ts'

/**
 * Interpolated into the first bullet of the terms below, which makes it a sublist. It must
 * therefore stay a plain bulletList result, while richText wraps the outer list once.
 */
const charges = bulletList(
  'services that I have received',
  'sessions that I didn’t cancel far enough ahead',
  'fees for late cancellations and missed appointments',
)

/**
 * {{practice_name}} stays a literal placeholder here, because these are ordinary strings and not
 * template expressions; just ${charges} is filled in when the module loads. secondDate is an
 * option that this form passes to guardianSignatures.
 */
export const paymentAuthorization = buildDocument({
  template_id: 'payment-authorization',
  template_name: 'Payment Authorization Form',
  category: 'Administrative & Billing',
  best_for: 'Permission to charge a credit card for counseling services.',
  title: 'Payment Authorization Form',
  description: 'With this form you authorize us to process your payments.',
  submitLabel: 'Agree & submit',
  // oxfmt-ignore
  elements: [
    heading('Authorization for payment'),
    paragraph('I authorize {{practice_name}} to charge my credit card through Stripe for counseling services.'),
    paragraph('The charges appear on my statement under the name of the practice or its abbreviation.'),
    heading('Terms of this authorization'),
    richText(bulletList(
      `My card may be charged for:${charges}`,
      'This authorization lasts until I cancel it in writing. If my account details change, I tell {{practice_name}} in writing.',
      'I am an authorized user of this card, and I won’t dispute charges that keep to these terms.',
    )),
    heading('Acknowledgment of privacy'),
    paragraph('I understand that card transactions may be linked to protected health information. {{practice_name}} may process payments securely through Stripe, and may charge the payment method on file for outstanding balances without asking me again.'),
    ...guardianSignatures({ secondDate: true }),
  ],
})
