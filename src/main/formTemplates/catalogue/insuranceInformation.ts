/*
 * Defines a form that gathers what the practice needs to bill a client’s insurance. Primary
 * insurance comes first, then an optional second one, then the permission to bill and the promise
 * to pay the rest. buildDocument makes the template, with the shared signature elements at the
 * end.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading } from '#main/formTemplates/kit/content.ts'
import {
  choices,
  consentField,
  dateField,
  nameField,
  OPTIONAL,
  phoneField,
  radioField,
  REQUIRED,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { clientOrRepresentativeSigns } from '#main/formTemplates/kit/signs.ts'

/**
 * Read these from the client’s side, as the question asks for the client’s relationship to the
 * policyholder. A client insured through a parent picks “child”, and one with their own policy
 * picks “self”.
 */
const relationships = choices({ self: 'Self', spouse: 'Spouse or partner', child: 'Child', other: 'Other' })

/**
 * Whoever picks “self” has already given their name and birth date, so the policyholder’s details
 * aren’t required. In the same way has_secondary must be answered, but the fields for the second
 * insurance aren’t marked REQUIRED, or a client who answers “no” couldn’t finish.
 */
export const insuranceInformation = buildDocument({
  template_id: 'insurance-information',
  template_name: 'Insurance Information',
  category: 'Administrative & Billing',
  best_for: 'Primary and secondary insurance, and permission to bill them.',
  title: 'Insurance Information',
  description: 'Please have your insurance card at hand.',
  submitLabel: 'Submit',
  // oxfmt-ignore
  elements: [
    nameField('client_name', 'Client’s name'),
    dateField('birth_date', 'Client’s date of birth', REQUIRED),
    heading('Primary insurance'),
    textField('insurer', 'Insurance company', REQUIRED),
    textField('member_id', 'Member ID', REQUIRED),
    textField('group_number', 'Group number'),
    phoneField('insurer_phone', 'Insurer’s phone number (on the back of the card)'),
    radioField('policyholder_relationship', 'Client’s relationship to the policyholder', relationships, REQUIRED),
    nameField('policyholder_name', 'Policyholder’s name (if not the client)', OPTIONAL),
    dateField('policyholder_birth_date', 'Policyholder’s date of birth (if not the client)'),
    heading('Secondary insurance'),
    radioField('has_secondary', 'Does the client have a second insurance?', yesNoOptions, REQUIRED),
    textField('secondary_insurer', 'Second insurance: company'),
    textField('secondary_member_id', 'Second insurance: member ID'),
    textField('secondary_group_number', 'Second insurance: group number'),
    heading('Permission to bill'),
    consentField('may_bill', 'I allow {{practice_name}} to bill this insurance, to share the information that the claims need, and to receive the payments directly.'),
    consentField('pays_rest', 'I pay what the insurance doesn’t cover.'),
    ...clientOrRepresentativeSigns,
  ],
})
