/*
 * Builds the consent by which a client lets the practice charge a stored card. The definition goes
 * through buildDocument, and that result through withTermsFirst before it is exported. The form
 * asks for the last four digits alone, and its opening paragraph tells clients to keep the full
 * number out of it.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { paragraph } from '#main/formTemplates/kit/content.ts'
import { consentField, nameField, REQUIRED, textField } from '#main/formTemplates/kit/fields.ts'
import { clientOrRepresentativeSigns } from '#main/formTemplates/kit/signs.ts'
import { withTermsFirst } from '#main/formTemplates/kit/withTermsFirst.ts'

/**
 * The consent says “as described above”, so it depends on charging terms that stand before it. The
 * elements listed here hold none, so the sentence loses its meaning if the withTermsFirst wrapper
 * is dropped.
 */
export const cardOnFileConsent = withTermsFirst(
  buildDocument({
    template_id: 'card-on-file-consent',
    template_name: 'Card on File Consent',
    category: 'Administrative & Billing',
    best_for: 'Permission to keep a card on file and charge it under your payment policies.',
    title: 'Card on File Consent',
    description: 'With this form you allow us to charge the card that we keep on file.',
    submitLabel: 'Agree & submit',
    // oxfmt-ignore
    elements: [
      paragraph('Please don’t write your card number in this form. We store the card separately and securely.'),
      nameField('client_name', 'Client’s name'),
      nameField('cardholder_name', 'Name on the card'),
      textField('card_last_four', 'Last four digits of the card', REQUIRED),
      consentField('consents', 'I am authorized to use this card, and I allow {{practice_name}} to charge it as described above.'),
      ...clientOrRepresentativeSigns,
    ],
  }),
)
