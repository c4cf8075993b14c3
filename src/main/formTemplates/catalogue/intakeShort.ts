/*
 * Builds the catalogue entry for the shortest intake form, meant for the client in person. Its
 * fields run from identity through contact details to the reason for the visit, and buildTemplate
 * turns them into the exported entry.
 */
import { buildTemplate } from '#main/formTemplates/kit/buildTemplate.ts'
import {
  contactMethodOptions,
  dateField,
  emailField,
  nameField,
  phoneField,
  radioField,
  REQUIRED,
  textareaField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'

/**
 * Asking for a voicemail separately from the contact method matters: someone who prefers calls may
 * still refuse messages.
 */
export const intakeShort = buildTemplate({
  template_id: 'intake-short',
  template_name: 'New Client Intake (Short)',
  category: 'Intake & Onboarding',
  mode: 'secure_intake',
  best_for: 'The essentials before a first visit, in two minutes.',
  title: 'New client intake',
  description: 'A few questions, so that we can prepare for your first visit.',
  submitLabel: 'Submit',
  elements: [
    nameField('client_name', 'Your name'),
    dateField('birth_date', 'Date of birth', REQUIRED),
    phoneField('phone', 'Phone', REQUIRED),
    emailField('email'),
    radioField('contact_method', 'How should we reach you?', contactMethodOptions, REQUIRED),
    radioField('may_leave_message', 'May we leave a voicemail?', yesNoOptions, REQUIRED),
    textareaField('reason', 'What brings you to us?', REQUIRED),
  ],
})
