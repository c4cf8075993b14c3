/*
 * Defines an intake form that each partner fills in alone before couples therapy. Local choice
 * lists supply the topics and the answers to the safety questions, and buildDocument assembles the
 * template. Because answers may concern the other partner, the form asks for a private phone
 * number and explains the limits of secrecy at the end.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading, paragraph } from '#main/formTemplates/kit/content.ts'
import {
  checkboxGroupField,
  choices,
  consentField,
  nameField,
  phoneField,
  radioField,
  REQUIRED,
  textareaField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'

/**
 * Used in a required checkbox group, so several topics can be ticked and “other” covers whatever
 * the list leaves out.
 */
const concerns = choices({
  communication: 'Communication',
  conflict: 'Frequent arguments',
  trust: 'Trust or infidelity',
  intimacy: 'Intimacy or sex',
  money: 'Money',
  parenting: 'Parenting',
  family: 'Extended family',
  separation: 'Thinking about separation',
  other: 'Other',
})

/**
 * Both safety questions are REQUIRED, so a plain yes or no would force a frightened partner to put
 * the answer in writing. The third choice lets them complete the form and still signal that they
 * want to talk.
 */
const noYesDiscuss = choices({ no: 'No', yes: 'Yes', discuss: 'I’d rather talk about it alone' })

/**
 * The paragraph with the emergency numbers stands before the two safety questions, so that a
 * partner in danger sees it before having to answer.
 */
export const couplesIntake = buildDocument({
  template_id: 'couples-intake',
  template_name: 'Couples Therapy Intake',
  category: 'Specialty Workflows',
  best_for: 'Filled in by each partner alone before couples therapy.',
  title: 'Couples therapy intake',
  description: 'Please fill this in alone. Your partner gets a form of their own.',
  submitLabel: 'Submit',
  // oxfmt-ignore
  elements: [
    nameField('client_name', 'Your name'),
    nameField('partner_name', 'Your partner’s name'),
    phoneField('safe_phone', 'Phone number at which we can reach you privately', REQUIRED),
    heading('Your relationship'),
    textField('together_since', 'How long have you been together?'),
    textField('children', 'Children, and their ages'),
    checkboxGroupField('concerns', 'What would you like to work on?', concerns, REQUIRED),
    textareaField('strengths', 'What works well between you?'),
    textareaField('goals', 'What should be different after therapy?', REQUIRED),
    radioField('earlier_therapy', 'Have you had couples therapy before?', yesNoOptions),
    heading('Your safety'),
    paragraph('Couples therapy isn’t right for every situation. If you are in danger now, call 911. The National Domestic Violence Hotline answers at any hour: 1-800-799-7233.'),
    radioField('afraid', 'Are you ever afraid of your partner?', noYesDiscuss, REQUIRED),
    radioField('violence', 'Has either of you hurt, threatened or forced the other?', noYesDiscuss, REQUIRED),
    heading('What we share'),
    consentField('confidentiality', 'I understand that the clinician may not be able to keep secrets between partners, and explains the rules in the first session.'),
  ],
})
