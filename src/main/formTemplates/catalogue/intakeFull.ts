/*
 * Defines the long intake form that prepares a new client’s first visit. It goes through
 * buildTemplate in “secure_intake” mode and leads from contact details to the reason for the
 * visit, health, safety and an emergency contact. Background questions may be skipped, while the
 * answers needed to reach or protect the client are marked REQUIRED.
 */
import { buildTemplate } from '#main/formTemplates/kit/buildTemplate.ts'
import { heading } from '#main/formTemplates/kit/content.ts'
import {
  addressField,
  contactMethodOptions,
  dateField,
  emailField,
  nameField,
  phoneField,
  radioField,
  REQUIRED,
  textareaField,
  textField,
  toggleField,
  yesNoOptions,
} from '#main/formTemplates/kit/fields.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * Phone is REQUIRED but email isn’t, so there is a number to call even if the client prefers
 * another way. The voicemail toggle is a separate permission, because giving a number doesn’t mean
 * that a message may be left there. The suicide question sets helper_text after the spread, so the
 * crisis text wins over one from the helper and stands beside the question before it is answered.
 */
export const intakeFull = buildTemplate({
  template_id: 'intake-full',
  template_name: 'New Client Intake (Full)',
  category: 'Intake & Onboarding',
  mode: 'secure_intake',
  best_for: 'Contact details, reason for the visit, health background, safety and an emergency contact.',
  title: 'New client intake',
  description: 'Your answers help us prepare for your first visit. Skip what doesn’t apply to you.',
  submitLabel: 'Submit',
  // oxfmt-ignore
  elements: [
    heading('About you'),
    nameField('client_name', 'Your name'),
    textField('preferred_name', 'What should we call you?'),
    textField('pronouns', 'Pronouns'),
    dateField('birth_date', 'Date of birth', REQUIRED),
    addressField('address', 'Address', REQUIRED),
    phoneField('phone', 'Phone', REQUIRED),
    emailField('email'),
    radioField('contact_method', 'How should we reach you?', contactMethodOptions, REQUIRED),
    toggleField('may_leave_message', 'You may leave a voicemail'),
    heading('Your visit'),
    textareaField('reason', 'What brings you to us?', REQUIRED),
    textareaField('goals', 'What would you like to be different?'),
    textField('referred_by', 'Who referred you?'),
    heading('Your health'),
    textareaField('past_treatment', 'Earlier therapy or mental health treatment'),
    textareaField('medications', 'Medications you take, with their dose'),
    textareaField('medical_conditions', 'Medical conditions and allergies'),
    { ...radioField('suicidal_now', 'Are you having thoughts of suicide or of hurting yourself?', yesNoOptions, REQUIRED), helper_text: CRISIS_HELP },
    heading('Emergency contact'),
    nameField('emergency_name', 'Emergency contact’s name'),
    textField('emergency_relationship', 'Emergency contact’s relationship to you'),
    phoneField('emergency_phone', 'Emergency contact’s phone', REQUIRED),
  ],
})
