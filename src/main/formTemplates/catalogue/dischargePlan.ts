/*
 * Defines the plan that client and clinician write together when treatment ends. It moves from the
 * reason for ending, through progress and warning signs, to the next provider, and closes with a
 * consent and a signature. buildDocument makes the template from this ordered list.
 */
import { buildDocument } from '#main/formTemplates/kit/buildDocument.ts'
import { heading, note } from '#main/formTemplates/kit/content.ts'
import {
  choices,
  consentField,
  dateField,
  nameField,
  OPTIONAL,
  phoneField,
  radioField,
  REQUIRED,
  signatureField,
  textareaField,
  textField,
} from '#main/formTemplates/kit/fields.ts'
import { CRISIS_HELP } from '#shared/calls/crisisHelp.ts'

/**
 * A radio question uses these, so one reason is picked. The labels speak as the client (“My own
 * decision”), like the headings and questions later in the form.
 */
const reasons = choices({
  goals_met: 'Treatment goals met',
  client_choice: 'My own decision',
  moving: 'Moving away',
  referral: 'Going on with another provider',
  other: 'Other',
})

/**
 * The support person is passed OPTIONAL because a client may have nobody to name. The crisis text
 * follows directly as a warning note, so those clients still find help in this section. The next
 * provider and appointment aren’t marked REQUIRED either, since treatment can end without a
 * referral.
 */
export const dischargePlan = buildDocument({
  template_id: 'discharge-plan',
  template_name: 'Discharge Plan',
  category: 'Discharge & Transitions',
  best_for: 'Sums up what was reached and what comes next when treatment ends.',
  title: 'Discharge plan',
  description: 'You and your clinician fill this in together at the end of treatment.',
  submitLabel: 'Submit',
  // oxfmt-ignore
  elements: [
    nameField('client_name', 'Your name'),
    dateField('last_session_on', 'Date of the last session', REQUIRED),
    radioField('reason', 'Why is treatment ending?', reasons, REQUIRED),
    heading('What I take with me'),
    textareaField('progress', 'What has changed for the better?'),
    textareaField('skills', 'Which skills help me most?'),
    heading('Staying well'),
    textareaField('warning_signs', 'Signs that I may need help again'),
    textareaField('coping', 'What I do when I notice these signs in myself'),
    nameField('support_name', 'Someone I can turn to', OPTIONAL),
    phoneField('support_phone', 'Someone I can turn to: their phone'),
    note('warning', CRISIS_HELP),
    heading('Next steps'),
    textField('next_provider', 'Next provider or service (if any)'),
    dateField('next_appointment', 'First appointment with the next provider'),
    textareaField('medication_plan', 'Medications, and who prescribes them from now on'),
    consentField('may_return', 'I know that I can contact the practice again if I need help.'),
    signatureField('signature', 'Signature'),
  ],
})
