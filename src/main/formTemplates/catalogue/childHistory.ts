/*
 * Defines a questionnaire in which a parent or guardian describes a child’s development. Two local
 * choice lists feed the radio and checkbox questions, and buildDocument turns the whole definition
 * into the exported template. Few answers are marked REQUIRED, because the form invites parents to
 * leave out what they don’t know.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading } from '#main/formTemplates/kit/content.ts'
import {
  checkboxGroupField,
  choices,
  dateField,
  nameField,
  numberField,
  radioField,
  REQUIRED,
  textareaField,
  textField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * Shared by the walking and talking questions, so a changed key or label alters both. The
 * “unknown” choice lets a parent give an answer without guessing.
 */
const milestones = choices({ early: 'Early', on_time: 'About on time', late: 'Late', unknown: 'I don’t know' })

/**
 * These feed a checkbox group, so a parent can tick several. The group is REQUIRED, which makes
 * “other” necessary: without it, a parent whose concern isn’t listed would have to tick something
 * untrue. The free text question after it takes the details.
 */
const concerns = choices({
  sadness: 'Sadness or crying',
  worry: 'Worries or fears',
  anger: 'Anger or outbursts',
  attention: 'Trouble paying attention',
  restless: 'Restlessness',
  school: 'Trouble at school',
  friends: 'Trouble with friends, or bullying',
  sleep: 'Sleep',
  eating: 'Eating',
  toileting: 'Bedwetting or accidents',
  screens: 'Screen time',
  other: 'Other',
})

/**
 * The self-harm question spreads the radio field first and sets helper_text afterwards, so this
 * text wins over one the helper might have set. It is REQUIRED although the form otherwise
 * tolerates gaps, and it shows the crisis text right at the question, whatever the answer is.
 */
export const childHistory = buildDocument({
  template_id: 'child-history',
  template_name: 'Child Developmental History',
  category: 'Specialty Workflows',
  best_for: 'A parent’s account of a child’s development, health, school and family.',
  title: 'Child developmental history',
  description: 'To be filled in by a parent or guardian. Leave out what you don’t know.',
  submitLabel: 'Submit',
  // oxfmt-ignore
  elements: [
    nameField('child_name', 'Child’s name'),
    dateField('child_birth_date', 'Child’s date of birth', REQUIRED),
    nameField('guardian_name', 'Your name'),
    textField('guardian_relationship', 'Relationship to the child', REQUIRED),
    heading('Concerns'),
    checkboxGroupField('concerns', 'What are you concerned about?', concerns, REQUIRED),
    textareaField('concerns_details', 'Your concerns: since when, and what have you tried?'),
    { ...radioField('self_harm', 'Has the child talked about suicide or hurt themselves?', yesNoOptions, REQUIRED), helper_text: `If your child is in danger, stay with them. ${CRISIS_HELP}` },
    heading('Early development'),
    textareaField('birth', 'Pregnancy and birth: anything unusual?'),
    radioField('walking', 'When did the child begin to walk?', milestones),
    radioField('talking', 'When did the child begin to talk?', milestones),
    heading('Health'),
    textareaField('health', 'Illnesses, injuries, hospital stays and allergies'),
    textareaField('medications', 'Medications, with their dose'),
    heading('School'),
    textField('school', 'School and grade'),
    radioField('support_plan', 'Does the child have an IEP or 504 plan?', yesNoOptions),
    textareaField('school_notes', 'How is school going?'),
    heading('Family'),
    numberField('siblings', 'Number of brothers and sisters'),
    textareaField('household', 'Who lives with the child?'),
    textareaField('changes', 'Recent changes or losses, such as a move, a separation or a death'),
    textareaField('strengths', 'What is the child good at, and what do they enjoy?'),
  ],
})
