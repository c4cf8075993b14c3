/*
 * Builds the form with which a departing client names the next provider and authorizes what may be
 * sent there. The authorization refers back to the records answer, so that question has to stay
 * above it.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading, paragraph } from '#main/formTemplates/kit/content.ts'
import {
  choices,
  dateField,
  nameField,
  phoneField,
  radioField,
  REQUIRED,
  textareaField,
  textField,
} from '#main/formTemplates/kit/fields.ts'
import { clientOrRepresentativeSigns } from '#main/formTemplates/kit/signs.ts'

/**
 * This answer sets the scope of the authorization. With “none” the client still has to give the
 * new provider's name and phone, since both are required either way.
 */
const recordsSent = choices({
  summary: 'A summary of my treatment',
  full: 'My full record, without psychotherapy notes',
  none: 'Nothing: I’ll tell them myself',
})

/**
 * The fax label repeats “New provider” because the catalogue test rejects labels that begin with
 * “their”. The signature fields come last so that they cover the authorization text, including its
 * one-year term.
 */
export const transferOfCare = buildDocument({
  template_id: 'transfer-of-care',
  template_name: 'Transfer of Care',
  category: 'Discharge & Transitions',
  best_for: 'For clients who go on with another provider.',
  title: 'Transfer of care',
  description: 'Tell us who takes over your care, so that nothing gets lost on the way.',
  submitLabel: 'Submit',
  // oxfmt-ignore
  elements: [
    nameField('client_name', 'Client’s name'),
    dateField('birth_date', 'Client’s date of birth', REQUIRED),
    heading('New provider'),
    textField('provider_name', 'Name of the provider or organization', REQUIRED),
    phoneField('provider_phone', 'New provider’s phone', REQUIRED),
    textField('provider_fax', 'New provider: their fax or secure email'),
    dateField('first_appointment', 'Date of your first appointment with the new provider'),
    heading('Handing over'),
    radioField('records', 'What may we send the new provider?', recordsSent, REQUIRED),
    textareaField('important', 'What should the new provider know first?'),
    textareaField('medications', 'Current medications, and how long your supply lasts'),
    paragraph('I authorize {{practice_name}} to send the new provider what I chose above, for my further treatment. I can revoke this in writing at any time; what was sent before then can’t be taken back. It ends one year after I sign. Signing is voluntary, and my treatment doesn’t depend on it. The new provider may pass the information on under other privacy rules.'),
    ...clientOrRepresentativeSigns,
  ],
})
