/*
 * Builds the long authorization for releasing or exchanging health records. The choice sets come
 * first and feed the radio and checkbox fields of one long element list, which buildDocument
 * receives when the module loads. The list follows the paper order: who the client is, which way
 * the records go, what is shared and why, how long it holds, then signatures and staff notes. No
 * element depends on another’s answer, so follow-up questions are shown to everyone and stay
 * optional.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { bulletList, divider, heading, paragraph, richText, subheading } from '#main/formTemplates/kit/content.ts'
import {
  addressField,
  checkboxGroupField,
  choices,
  consentField,
  dateField,
  emailField,
  nameField,
  OPTIONAL,
  phoneField,
  radioField,
  REQUIRED,
  signatureField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'

/**
 * Asked as a radio field, so one direction holds for the whole form. The practice is the fixed
 * side of each choice, and the party_ fields describe the opposite side. With exchange, one form
 * covers both ways.
 */
const directions = choices({
  release_from: 'Release information from this practice to the other party',
  request_to: 'Request information from the other party for this practice',
  exchange: 'Exchange information in both directions',
})

/**
 * Asked as a checkbox group, so one party can be, say, both employer and family member. The choice
 * other is explained in party_relationship_other, which isn’t REQUIRED because it would otherwise
 * stop everyone who didn’t tick other.
 */
const relationships = choices({
  treating_provider: 'Treating provider',
  insurer: 'Insurer',
  attorney: 'Attorney',
  school: 'School',
  employer: 'Employer',
  family: 'Family member',
  other: 'Other',
})

/**
 * Psychotherapy notes and substance use disorder records are missing here on purpose: each has its
 * own consent box further down. Adding them to this set would merge authorizations that the form’s
 * own text says must stay apart. The group isn’t REQUIRED either, because someone who authorizes
 * psychotherapy notes must leave all of these unticked.
 */
const mentalHealthRecords = choices({
  full_record: 'Full clinical record',
  intake: 'Intake or biopsychosocial assessment',
  treatment_plans: 'Treatment plans',
  progress_notes: 'Progress notes',
  discharge_summary: 'Discharge summary',
  psych_eval: 'Psychiatric or psychological evaluations',
  diagnosis_summary: 'Only a summary of diagnosis and treatment history',
  medication: 'Medication records',
  correspondence: 'Correspondence about treatment',
})

/**
 * Kept apart from the general records so that HIV and genetic information is released only when it
 * is named. The group stays optional for the same reason as the general one. For other, the client
 * writes which records in other_records_details. The period goes into the from and to fields, or
 * the box for all dates is ticked instead.
 */
const otherRecords = choices({ hiv_aids: 'HIV/AIDS information', genetic: 'Genetic information', other: 'Other' })

/**
 * Unlike the groups of records, this one is REQUIRED: whichever records are ticked, the
 * authorization has to say what they are for. The choice personal is enough when clients want
 * their records for themselves. The choice other is explained in purpose_other.
 */
const purposes = choices({
  continuity: 'Coordination with a treating provider',
  referral: 'Referral to a new provider',
  personal: 'My own use',
  legal: 'Legal proceedings, or an attorney’s request',
  insurance: 'Insurance or disability claim',
  school: 'School or other education',
  employment: 'Employment',
  workers_comp: 'Workers’ compensation claim',
  court_order: 'Court order (attach a copy)',
  other: 'Other',
})

/**
 * A radio field uses these, so one format is chosen. The remarks in brackets are part of the
 * labels because clients should see the risk of fax or plain mail while they choose. Both
 * in_person and other are spelled out in the single field format_details; the remaining formats
 * leave it empty.
 */
const formats = choices({
  secure_electronic: 'Encrypted email or secure portal',
  fax: 'Fax (not fully secure)',
  mail: 'Paper by mail (certified mail recommended)',
  in_person: 'Pick-up in person',
  other: 'Other',
})

/**
 * Two of these need a second answer: specific_date goes with expiration_date, and event with
 * expiration_event. Neither field is REQUIRED, since at most one of them applies. The paragraph
 * after them covers a gap: if event is chosen and expiration_event stays empty, the authorization
 * ends one year after signing, just as with one_year. Change that sentence together with these
 * choices.
 */
const expirations = choices({
  specific_date: 'On a certain date',
  event: 'When a certain event happens',
  one_year: 'One year after I sign',
  upon_completion: 'When the purpose stated above is fulfilled',
})

/**
 * Offered only under the heading for legal representatives and not REQUIRED, because clients who
 * sign for themselves skip that whole block.
 */
const capacities = choices({
  parent: 'Parent',
  legal_guardian: 'Legal guardian',
  healthcare_poa: 'Healthcare power of attorney',
  personal_rep: 'Personal representative',
})

/**
 * There is no choice for missing proof, only for proof that is on file or still to come. With
 * pending, representative_document says which document is awaited; with yes it can stay empty.
 */
const proofs = choices({ yes: 'Yes', pending: 'Pending' })

/**
 * The same questions come up for several people, so prefixes such as party_, receiver_ and
 * representative_ keep the ids distinct, and the labels name the person again so that an answer
 * makes sense without its heading. The representative’s name and signature get OPTIONAL
 * explicitly, while the client’s own don’t. The staff fields at the end aren’t REQUIRED, because
 * the client submits the form before staff can fill them in. Text with HTML tags goes through
 * richText or bulletList; paragraph gets plain sentences.
 */
export const authorizationReleasePhiComprehensive = buildDocument({
  template_id: 'authorization-release-phi-comprehensive',
  template_name: 'Authorization to Release / Exchange PHI (Comprehensive)',
  category: 'Administrative & Billing',
  best_for:
    'A comprehensive authorization to release or exchange protected health information under HIPAA and 42 CFR Part 2, with full legal notes.',
  title: 'Authorization to Release / Exchange Protected Health Information',
  description:
    'This form authorizes the release or exchange of your health information, which HIPAA, state mental health confidentiality law and 42 CFR Part 2 may protect. Completing it is voluntary, and refusing to sign doesn’t affect your right to treatment.',
  submitLabel: 'Submit Authorization',
  // oxfmt-ignore
  elements: [
    heading('Client'),
    nameField('client_name', 'Full legal name'),
    dateField('birth_date', 'Date of birth', REQUIRED),
    textField('ssn_last_four', 'Last four digits of the Social Security number (optional)'),
    addressField('client_address', 'Current address', REQUIRED),
    phoneField('client_phone', 'Phone number', REQUIRED),
    textField('client_id', 'Client ID or chart number (if known)'),
    heading('What this authorization is for'),
    radioField('direction', 'I authorize this practice to:', directions, REQUIRED),
    heading('The other party'),
    textField('party_name', 'Other party: name or organization', REQUIRED),
    textField('party_contact', 'Other party: contact person'),
    addressField('party_address', 'Other party: address', REQUIRED),
    phoneField('party_phone', 'Other party: phone'),
    textField('party_fax', 'Other party: fax'),
    emailField('party_email', 'Other party: email or secure portal', OPTIONAL),
    checkboxGroupField('party_relationship', 'Other party: relationship to the client', relationships, REQUIRED),
    textField('party_relationship_other', 'Other party: other relationship to the client'),
    heading('The receiving party (if different from the other party)'),
    paragraph('Complete this section only when a third party sends records to this practice.'),
    textField('receiver_name', 'Receiving party: name or organization'),
    textField('receiver_contact', 'Receiving party: contact person'),
    addressField('receiver_address', 'Receiving party: address'),
    phoneField('receiver_phone', 'Receiving party: phone'),
    heading('Information to be disclosed'),
    subheading('General mental health records'),
    checkboxGroupField('records', 'General mental health records to disclose (tick all that apply)', mentalHealthRecords),
    textField('records_dates', 'Date range of these records (for example, January 2024 to June 2025)'),
    subheading('Psychotherapy notes'),
    consentField('psychotherapy_notes', 'I specifically authorize the disclosure of psychotherapy notes. (Tick this only if nothing else is ticked under “Information to be disclosed”; for other records, use a second copy of this form.)', OPTIONAL),
    richText('<p><strong>About psychotherapy notes:</strong> These are notes in which a mental health professional documents or analyzes what is said in a counseling session, kept apart from the rest of the record. They have the <strong>highest protection under HIPAA</strong>. Their disclosure needs an authorization of its own, which can’t be combined with one for other records.</p>'),
    subheading('Substance use disorder records'),
    consentField('sud_records', 'I specifically authorize the disclosure of substance use disorder treatment records. (This doesn’t include substance use counseling notes: for those, use a second copy of this form that covers nothing else.)', OPTIONAL),
    richText('<p><strong>About 42 CFR Part 2:</strong> This federal rule is stricter than HIPAA. Recipients <strong>may not re-disclose these records</strong> without the client’s separate written consent, except as 42 CFR Part 2 allows. Counseling notes on substance use that are kept apart from the record need a consent of their own.</p>'),
    subheading('Other records'),
    checkboxGroupField('other_records', 'Other records to disclose (tick all that apply)', otherRecords),
    textField('other_records_details', 'Records not listed: which?'),
    textField('other_records_from', 'Other records from'),
    textField('other_records_to', 'Other records to'),
    consentField('other_records_all_dates', 'Other records: all dates on file', OPTIONAL),
    heading('Purpose of the disclosure'),
    checkboxGroupField('purposes', 'Purpose (tick all that apply)', purposes, REQUIRED),
    textField('purpose_other', 'Other purpose of the disclosure: which?'),
    paragraph('The disclosure is limited to the minimum that the purpose needs, as the HIPAA minimum necessary standard asks.'),
    heading('Format of the disclosure'),
    radioField('format', 'Requested format', formats, REQUIRED),
    textField('format_details', 'Requested format: details for “Other” or pick-up in person'),
    heading('Expiration'),
    radioField('expiration', 'This authorization expires:', expirations, REQUIRED),
    dateField('expiration_date', 'Expiration date'),
    textField('expiration_event', 'Expiration event'),
    paragraph('If no option is chosen, or the date or event is left empty, this authorization expires one year after it is signed.'),
    heading('Right to revoke'),
    paragraph('I may revoke this authorization in writing at any time before it expires. The revocation takes effect when the practice receives it, and doesn’t reach disclosures already made in good faith.'),
    heading('Re-disclosure'),
    richText(bulletList(
      '<strong>General records:</strong> Once they have been lawfully disclosed, the practice can’t guarantee that they stay confidential, unless the law restricts their re-disclosure.',
      '<strong>Substance use disorder records:</strong> Recipients are <strong>expressly barred from re-disclosing them</strong> without the client’s separate written authorization, except as 42 CFR Part 2 allows.',
    )),
    heading('Voluntary authorization'),
    paragraph('Signing is voluntary. Treatment, payment, enrollment and eligibility for benefits don’t depend on it, except in the limited cases that the HIPAA Privacy Rule allows. Refusing to sign doesn’t affect access to treatment.'),
    heading('Minor clients'),
    radioField('is_minor', 'Is the client a minor?', yesNoOptions, REQUIRED),
    radioField('minor_consents', 'Does the minor consent to treatment independently under state law?', yesNoOptions),
    textField('minor_law', 'The minor’s own consent: under which provision of state law?'),
    heading('Signatures'),
    paragraph('I authorize the use or disclosure of information described in this form. I have read and understood it and sign it voluntarily. I know that I can revoke it in writing.'),
    divider(),
    nameField('signer_name', 'Client’s printed name'),
    dateField('signed_on', 'Date of the client’s signature', REQUIRED),
    signatureField('signature', 'Client’s signature'),
    divider(),
    subheading('If a legal representative signs'),
    radioField('representative_capacity', 'Representative’s capacity', capacities),
    nameField('representative_name', 'Representative’s printed name', OPTIONAL),
    textField('representative_relationship', 'Representative’s relationship to the client'),
    radioField('representative_proof', 'Proof of the representative’s authority on file?', proofs),
    textField('representative_document', 'Pending proof of authority: type of document'),
    signatureField('representative_signature', 'Representative’s signature', OPTIONAL),
    dateField('representative_signed_on', 'Date of the representative’s signature'),
    divider(),
    subheading('For practice use only'),
    textField('processed_by', 'Received and processed by (staff)'),
    dateField('processed_on', 'Date processed'),
    dateField('transmitted_on', 'Records transmitted on'),
    textField('transmission_method', 'Method of transmission'),
    textField('transmitted_to', 'Transmitted to'),
    textField('transmitted_pages', 'Number of pages or files'),
    textField('transmitted_by', 'Transmitted by'),
  ],
})
