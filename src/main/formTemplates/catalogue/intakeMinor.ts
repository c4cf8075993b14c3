/*
 * Builds the catalogue entry for the intake form that an adult fills in on a child's behalf. The
 * spec is a flat list: headings split it into the child, the adult and the visit, and the kit's
 * helpers make the individual fields. The whole list goes through buildTemplate once, when the
 * module loads, so the export is a finished constant.
 */
import { buildTemplate } from '#main/formTemplates/kit/buildTemplate.ts'
import { heading } from '#main/formTemplates/kit/content.ts'
import {
  choices,
  dateField,
  emailField,
  nameField,
  OPTIONAL,
  phoneField,
  radioField,
  REQUIRED,
  textareaField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * Keys identify the answers and values are the words people read, so a label can be reworded while
 * its key stays the same.
 */
const custody = choices({
  both: 'Both parents together',
  joint: 'Joint custody of separated parents',
  sole: 'One parent alone',
  guardian: 'A legal guardian',
  other: 'Other',
})

/**
 * OPTIONAL is spelled out for the second guardian's name, since a child may have one guardian. In
 * the last element helper_text comes after the spread, so it wins over whatever radioField might
 * set.
 */
export const intakeMinor = buildTemplate({
  template_id: 'intake-minor',
  template_name: 'New Client Intake (Minor)',
  category: 'Intake & Onboarding',
  mode: 'secure_intake',
  best_for: 'For parents and guardians who sign up a child or teenager.',
  title: 'New client intake for a minor',
  description: 'To be filled in by a parent or legal guardian.',
  submitLabel: 'Submit',
  // oxfmt-ignore
  elements: [
    heading('About the child'),
    nameField('child_name', 'Child’s name'),
    dateField('child_birth_date', 'Child’s date of birth', REQUIRED),
    textField('school', 'School and grade'),
    heading('Parent or guardian'),
    nameField('guardian_name', 'Your name'),
    textField('guardian_relationship', 'Relationship to the child', REQUIRED),
    phoneField('guardian_phone', 'Phone', REQUIRED),
    emailField('guardian_email'),
    radioField('custody', 'Who has legal custody?', custody, REQUIRED),
    nameField('guardian2_name', 'Second parent or guardian (if any)', OPTIONAL),
    phoneField('guardian2_phone', 'Second parent or guardian: their phone'),
    heading('The visit'),
    textareaField('reason', 'What are you concerned about?', REQUIRED),
    textareaField('past_treatment', 'Earlier therapy or testing'),
    textareaField('medications', 'Medications, medical conditions and allergies'),
    { ...radioField('suicidal_now', 'Has the child talked about suicide or hurt themselves?', yesNoOptions, REQUIRED), helper_text: `If your child is in danger, stay with them. ${CRISIS_HELP}` },
  ],
})
