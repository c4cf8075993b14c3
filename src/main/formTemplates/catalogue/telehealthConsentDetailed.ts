/*
 * Builds a longer telehealth consent in which the explanations come first, then the patient's
 * details, then one required signer and an optional second one. The crisis text is shared with
 * other code and is inserted into the communication plan when the module loads.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { divider, heading, paragraph } from '#main/formTemplates/kit/content.ts'
import {
  dateField,
  nameField,
  OPTIONAL,
  radioField,
  REQUIRED,
  signatureField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * The signer's fields are required whatever patient_signs says: a patient who signs personally
 * enters their name again and “self” as the relationship. nameField and signatureField are
 * required unless given OPTIONAL, while dateField is optional unless given REQUIRED, so
 * second_signed_on needs no mark. That gives the 7 required questions in the test's row: three for
 * the patient and four for the signer. The second date's label names its signer because the
 * catalogue test rejects two questions with the same label.
 */
export const telehealthConsentDetailed = buildDocument({
  template_id: 'telehealth-consent-detailed',
  template_name: 'TeleHealth Consent Form',
  category: 'Intake & Onboarding',
  best_for: 'A detailed telehealth consent with a plan for failed connections and emergencies.',
  title: 'TeleHealth Consent Form',
  description: 'Consent for telemental health services.',
  submitLabel: 'Agree & submit',
  // oxfmt-ignore
  elements: [
    heading('Overview'),
    paragraph('Telemental health needs certain tools and the patient’s signed consent. Please read about its security, benefits and risks below.'),
    heading('What telemental health is'),
    paragraph('Telemental health is counseling at a distance: over the internet, by video conference, by phone or by chat.'),
    heading('Benefits and risks'),
    paragraph('Sessions can be interrupted or hard to follow when a connection is slow or drops.'),
    paragraph('Patients can get care even when transportation, illness or something else keeps them from coming in.'),
    heading('Communication plan'),
    paragraph('We meet by video. If the video fails, the therapist calls the patient’s phone number.'),
    paragraph(`Please connect a few minutes early to test your connection, camera and microphone. Telehealth is not for emergencies. ${CRISIS_HELP}`),
    heading('Security and privacy'),
    paragraph('The software that we use is protected. If you have concerns about your records, please raise them with your therapist.'),
    paragraph('Sessions are not recorded, unless we have discussed a recording for further therapeutic study or training.'),
    nameField('patient_name', 'Name of the patient'),
    dateField('patient_birth_date', 'Patient’s date of birth', REQUIRED),
    radioField('patient_signs', 'Does the patient sign this consent?', yesNoOptions, REQUIRED),
    nameField('signer_name', 'Person signing (the patient, or a parent or guardian)'),
    textField('signer_relationship', 'Relationship to the patient (“self” if that is you)', REQUIRED),
    signatureField('signer_signature', 'Signature of the person signing'),
    dateField('signed_on', 'Date signed', REQUIRED),
    divider(),
    nameField('second_signer_name', 'Name of the second parent or guardian (if any)', OPTIONAL),
    signatureField('second_signer_signature', 'Signature of the second parent or guardian', OPTIONAL),
    dateField('second_signed_on', 'Date of the second parent’s or guardian’s signature'),
  ],
})
