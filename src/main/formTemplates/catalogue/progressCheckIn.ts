/*
 * Builds a short form that a client fills in between sessions. It goes from the overall change
 * through open questions to medication and safety, and ends with topics for the next session.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import {
  choices,
  dateField,
  nameField,
  radioField,
  REQUIRED,
  textareaField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * A balanced scale: two steps up, two steps down and "same" in the middle. Keep the order, so that
 * neighbouring choices stay neighbours.
 */
const changes = choices({
  much_better: 'Much better',
  better: 'A little better',
  same: 'About the same',
  worse: 'A little worse',
  much_worse: 'Much worse',
})

/**
 * The open questions are left without REQUIRED to keep the form quick. The question about suicide
 * is REQUIRED, and its helper_text follows the spread so that the crisis help stays beside it.
 */
export const progressCheckIn = buildDocument({
  template_id: 'progress-check-in',
  template_name: 'Progress Check-In',
  category: 'Ongoing Treatment',
  best_for: 'A short check-in that clients fill in before a session.',
  title: 'Progress check-in',
  description: 'Tell us how things have been since your last session.',
  submitLabel: 'Submit',
  // oxfmt-ignore
  elements: [
    nameField('client_name', 'Your name'),
    dateField('checked_in_on', 'Date', REQUIRED),
    radioField('overall', 'Compared with your last session, how do you feel?', changes, REQUIRED),
    textareaField('went_well', 'What went well?'),
    textareaField('was_hard', 'What was hard?'),
    textareaField('goal_progress', 'What have you done toward your goals?'),
    radioField('medication_changed', 'Has your medication changed?', yesNoOptions),
    textareaField('medication_details', 'What changed in your medication?'),
    { ...radioField('suicidal_now', 'Have you had thoughts of suicide or of hurting yourself?', yesNoOptions, REQUIRED), helper_text: CRISIS_HELP },
    textareaField('next_topics', 'What would you like to talk about next?'),
  ],
})
