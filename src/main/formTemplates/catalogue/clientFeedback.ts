/*
 * Defines a feedback form that a client can send without a name. Four required ratings on one
 * scale come first, then open questions and a question about contact, and buildDocument makes the
 * template from them.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { paragraph } from '#main/formTemplates/kit/content.ts'
import {
  nameField,
  OPTIONAL,
  radioField,
  ratingOptions,
  REQUIRED,
  textareaField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'

/**
 * options_layout comes after the spread, so it wins over a layout set by radioField. Without “as
 * const” its type would widen from 'horizontal' to string.
 */
const rating = (id: string, label: string) => ({
  ...radioField(id, label, ratingOptions, REQUIRED),
  options_layout: 'horizontal' as const,
})

/**
 * The paragraph explains the scale as 1 to 5 in plain text, so it has to change together with
 * ratingOptions.
 */
export const clientFeedback = buildDocument({
  template_id: 'client-feedback',
  template_name: 'Client Feedback',
  category: 'Ongoing Treatment',
  best_for: 'Asks clients how they find their care, with or without a name.',
  title: 'Your feedback',
  description: 'Your honest answers help us get better. They don’t affect your care.',
  submitLabel: 'Send feedback',
  elements: [
    paragraph('Please answer from 1 (not at all) to 5 (very much).'),
    rating('feels_heard', 'I feel heard and respected by my clinician.'),
    rating('right_topics', 'We work on what matters to me.'),
    rating('helps', 'The sessions help me.'),
    rating('office', 'Scheduling and billing work well.'),
    textareaField('liked', 'What do you like?'),
    textareaField('improve', 'What should we do better?'),
    nameField('client_name', 'Your name (optional)', OPTIONAL),
    radioField('may_contact', 'May we contact you about this?', yesNoOptions),
  ],
})
