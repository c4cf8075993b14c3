/*
 * Defines a form for proving a client’s identity with a photo ID, plus insurance cards and other
 * papers where they apply. A local helper builds the file fields, so they share the same formats
 * and size limit and differ in label, requirement and number of files. The definition then goes
 * through buildDocument together with a second argument. Confirmations and the signature follow
 * the uploads they refer to, and details of a representative come last.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { bulletList, divider, heading, paragraph, richText, subheading } from '#main/formTemplates/kit/content.ts'
import {
  choices,
  consentField,
  dateField,
  nameField,
  OPTIONAL,
  radioField,
  REQUIRED,
  signatureField,
  textField,
} from '#main/formTemplates/kit/fields.ts'
import type { ElementOf } from '#shared/formspec/formSpec.ts'

/**
 * “other” works together with the text field id_type_other, which asks which ID it is. That field
 * isn’t marked REQUIRED, because it has no answer when a listed type is chosen.
 */
const idTypes = choices({
  drivers_license: 'Driver’s license',
  state_id: 'State ID',
  passport: 'Passport',
  passport_card: 'Passport card',
  military_id: 'Military ID',
  tribal_id: 'Tribal ID',
  permanent_resident: 'Permanent resident card',
  other: 'Other',
})

/**
 * Who is acting for the client. There is no “self” choice: clients who submit for themselves skip
 * the question, which isn’t marked REQUIRED.
 */
const capacities = choices({
  parent: 'Parent',
  legal_guardian: 'Legal guardian',
  authorized_rep: 'Authorized representative',
})

/**
 * The trailing “= {}” lets callers leave out the settings object, and each setting has its own
 * default. upload('id_back', …) therefore gives an optional field for one file, and { files: 5 }
 * raises max_files to 5 but leaves the field optional. The size limit, the accepted types and the
 * feature flag are the same for each upload, so a change here reaches the ID, the insurance cards
 * and the additional documents alike.
 */
const upload = (id: string, label: string, { required = OPTIONAL, files = 1 } = {}): ElementOf<'file'> => ({
  id,
  type: 'file',
  label,
  required,
  feature_flag: 'attachments',
  accept: ['image/jpeg', 'image/png', 'image/heic', 'image/webp', 'application/pdf'],
  max_size_mb: 10,
  max_files: files,
})

/**
 * The front of the ID is the one upload marked REQUIRED. The back stays optional because a
 * passport, for one, may have nothing to show there, and the insurance cards because some clients
 * pay for themselves. The label of the additional documents says “up to 5 files” in plain text, so
 * it must change together with the files setting beside it. The representative’s name is passed
 * OPTIONAL, since that last block is empty when clients sign for themselves.
 */
export const identityVerification = buildDocument(
  {
    template_id: 'identity-verification',
    template_name: 'Identity Verification & Photo ID Upload',
    category: 'Intake & Onboarding',
    best_for:
      'Secure identity verification: encrypted upload of a photo ID and insurance cards, a confirmation of identity and a privacy notice.',
    title: 'Identity Verification',
    description:
      'Please send us a valid photo ID and, if you have one, your insurance card. Your documents are encrypted with our practice’s keys and stored securely.',
    submitLabel: 'Submit Verification',
    // oxfmt-ignore
    elements: [
      heading('Client'),
      nameField('client_name', 'Full legal name, as printed on the ID'),
      dateField('birth_date', 'Date of birth', REQUIRED),
      heading('Photo ID'),
      paragraph('Send a clear photo or scan of a valid, unexpired, government-issued photo ID. All four corners must be visible and the text legible.'),
      radioField('id_type', 'Type of ID', idTypes, REQUIRED),
      textField('id_type_other', 'Other type of ID: which?'),
      textField('id_number', 'ID number (optional, for verification only)'),
      textField('id_issuer', 'Issuing state or country'),
      dateField('id_expires_on', 'Expiration date'),
      upload('id_front', 'Front of the ID', { required: REQUIRED }),
      upload('id_back', 'Back of the ID (if any)'),
      heading('Insurance card (if any)'),
      paragraph('Send the front and back if you use insurance. Skip this if you pay for yourself.'),
      upload('insurance_front', 'Front of the insurance card'),
      upload('insurance_back', 'Back of the insurance card'),
      heading('Secondary insurance (if any)'),
      upload('insurance2_front', 'Front of the second insurance card'),
      upload('insurance2_back', 'Back of the second insurance card'),
      heading('Additional documents (if we asked for any)'),
      paragraph('For example referral letters, prior authorization forms or court orders.'),
      upload('documents', 'Additional documents (up to 5 files)', { files: 5 }),
      heading('Security and privacy'),
      richText(bulletList(
        '<strong>Encrypted before sending:</strong> your device encrypts the documents with our practice’s keys, so that only our practice can open them.',
        '<strong>Encrypted in storage:</strong> they stay encrypted on the servers. Ask us if you want to know how long we keep them.',
        '<strong>Limited access:</strong> nobody but our authorized staff can see them.',
      )),
      heading('Acknowledgment'),
      consentField('confirms_id', 'The ID that I uploaded is valid, unexpired and government-issued, and belongs to me or to the client I represent.'),
      consentField('confirms_accurate', 'The information that I gave is accurate and complete.'),
      consentField('confirms_privacy', 'I understand that my documents are encrypted with the practice’s keys, and that its authorized staff can see them.'),
      divider(),
      nameField('signer_name', 'Printed name of the client or guardian'),
      dateField('signed_on', 'Date of the signature', REQUIRED),
      signatureField('signature', 'Signature of the client or guardian'),
      divider(),
      subheading('If you submit this for the client'),
      radioField('representative_capacity', 'Submitting for the client as', capacities),
      nameField('representative_name', 'Name of whoever submits this for the client', OPTIONAL),
      textField('representative_relationship', 'Relationship to the client'),
    ],
  },
  2,
)
